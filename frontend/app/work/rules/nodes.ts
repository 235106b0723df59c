/** The kinds of nodes: what they are called, how they look, what they take and what they can feed. */
import type { NodeType, Workflow, WorkflowNode } from '../../../lib/api/index.ts';
import { isNodeType, kindLabel } from '../../../lib/runs/labels.ts';

export interface Point {
  x: number;
  y: number;
}

/** A card's top left corner; its size only once it was resized. */
export interface Place extends Point {
  w?: number;
  h?: number;
}

export type CanvasNode = WorkflowNode & Place;

type ByType<Value> = Readonly<Record<NodeType, Value>>;

export const NODE_TYPES: readonly NodeType[] = ['text', 'image', 'video', 'audio'];
export const DEFAULT_NAME = '새 워크플로우';
export const NAME_LIMIT = 60;
export const IMPORT_TEXT_LIMIT = 4000;
export const COLLECTOR_LIMIT = 500;

export const SLOT_LABELS = {
  init_image: '바탕 이미지',
  ref_images: '참고 이미지',
  start_frame: '시작 프레임',
  end_frame: '끝 프레임',
  images: '첨부 이미지',
} as const;

export type ImageSlot = keyof typeof SLOT_LABELS;
export type Slot = ImageSlot | 'prompt';

export const IMAGE_SLOTS = Object.keys(SLOT_LABELS) as ImageSlot[];
export const LIST_SLOTS: readonly Slot[] = ['ref_images', 'images'];

const SOURCE_FEEDS: ByType<readonly Slot[]> = {
  text: ['prompt'],
  image: IMAGE_SLOTS,
  video: [],
  audio: [],
};

const INPUT_SLOTS: ByType<readonly ImageSlot[]> = {
  text: ['images'],
  image: ['init_image', 'ref_images'],
  video: ['start_frame', 'end_frame', 'ref_images'],
  audio: [],
};

export const IMPORT_LABELS: ByType<string> = { text: '글', image: '사진', video: '영상', audio: '소리' };
export const IMPORT_EMOJIS: ByType<string> = { text: '📄', image: '📷', video: '📹', audio: '🔊' };
export const NODE_EMOJIS: ByType<string> = { text: '💬', image: '🖼', video: '🎬', audio: '🎵' };
const NODE_COLORS: ByType<string> = {
  text: '#2563eb',
  image: '#16a34a',
  video: '#7c3aed',
  audio: '#ea580c',
};

export const PLACEHOLDERS: ByType<string> = {
  text: '무엇을 물어볼지 적어주세요',
  image: '어떤 이미지를 만들지 적어주세요',
  video: '어떤 영상을 만들지 적어주세요',
  audio: '어떤 소리를 만들지 적어주세요',
};

/** What a table has for a type. A workflow may hold types that came after this page. */
const entryOf = <Value>(table: ByType<Value>, type: NodeType) => (isNodeType(type) ? table[type] : undefined);

export const feedsOf = (type: NodeType) => entryOf(SOURCE_FEEDS, type) ?? [];
export const imageSlotsOf = (type: NodeType) => entryOf(INPUT_SLOTS, type) ?? [];
export const colorOf = (type: NodeType) => entryOf(NODE_COLORS, type) ?? NODE_COLORS.text;
export const importLabel = (type: NodeType) => entryOf(IMPORT_LABELS, type) ?? type;

type Kind = Pick<WorkflowNode, 'type' | 'source'>;

export const isImport = (node: Kind) => node.source === 'asset';

export function nodeLabel({ type, source }: Kind): string {
  if (source === 'youtube') return '유튜브 반응';
  return source ? importLabel(type) : kindLabel(type);
}

export function nodeEmoji({ type, source }: Kind): string | undefined {
  if (source === 'youtube') return '📈';
  return entryOf(source ? IMPORT_EMOJIS : NODE_EMOJIS, type);
}

export const nodeNumber = (id: string) => /^n(\d+)$/.exec(id)?.[1] ?? id;

export const isBlank = (text: string | undefined) => !text?.trim();

export const isUrl = (value: string) => /^(https?:\/\/|data:)/i.test(value);

export const isPictureUrl = (value: string) => isUrl(value) && /\.(png|jpe?g|webp|gif)(\?.*)?$/i.test(value);

export const idsOf = (nodes: readonly Pick<WorkflowNode, 'id'>[]) => nodes.map(({ id }) => id);

export function freeId(taken: readonly string[]): string {
  let number = 1;
  while (taken.includes(`n${number}`)) number++;
  return `n${number}`;
}

/** What the import nodes bring to a run. */
export const importValues = (nodes: readonly WorkflowNode[]): Record<string, string> =>
  Object.fromEntries(
    nodes.filter((node) => isImport(node) && !isBlank(node.value)).map(({ id, value = '' }) => [id, value]),
  );

export const unsavedWorkflow = (name = DEFAULT_NAME, emoji = '', nodes: WorkflowNode[] = []): Workflow => ({
  id: '',
  name: name.slice(0, NAME_LIMIT),
  description: '',
  emoji: emoji || '🧩',
  builtin: false,
  graph: { inputs: [], nodes },
});
