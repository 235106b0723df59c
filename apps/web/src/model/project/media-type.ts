import type { MediaAsset, MediaType } from './types.ts';

export const MEDIA_TYPES: readonly MediaType[] = ['image', 'video', 'audio'];

/** Some systems know no type for names in capitals, as telephones and cameras give them: IMG_0042.MOV. */
const FILM_NAME = /\.(mov|mkv)$/i;

/** Null for a file that the editor has no use for. */
export const getMediaTypeFromFile = ({ file }: { file: Pick<File, 'name' | 'type'> }): MediaType | null =>
  (!file.type && FILM_NAME.test(file.name)
    ? 'video'
    : MEDIA_TYPES.find((type) => file.type.startsWith(`${type}/`))) ?? null;

export const mediaSupportsAudio = ({ media }: { media?: Pick<MediaAsset, 'type'> | null }): boolean =>
  media?.type === 'audio' || media?.type === 'video';
