import type { MediaAsset, MediaType } from './types.ts';

const MEDIA_TYPES: readonly MediaType[] = ['image', 'video', 'audio'];

/** Null for a file that the editor has no use for. */
export const getMediaTypeFromFile = ({ file }: { file: Pick<File, 'type'> }): MediaType | null =>
  MEDIA_TYPES.find((type) => file.type.startsWith(`${type}/`)) ?? null;

export const mediaSupportsAudio = ({ media }: { media?: Pick<MediaAsset, 'type'> | null }): boolean =>
  media?.type === 'audio' || media?.type === 'video';
