import type { NodeType } from '../api/index.ts';

export const NODE_LABELS: Readonly<Record<NodeType, string>> = {
  text: '채팅',
  image: '이미지',
  video: '비디오',
  audio: '오디오',
};

export const isNodeType = (kind: unknown): kind is NodeType =>
  typeof kind === 'string' && Object.hasOwn(NODE_LABELS, kind);

/** An unknown kind is shown as it is. */
export const kindLabel = (kind = '') => (isNodeType(kind) ? NODE_LABELS[kind] : kind);
