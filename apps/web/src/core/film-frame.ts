import type { FrameTime, Size } from './compositor-types.ts';

/**
 * Encoders keep the range that a frame names: left alone, red, green and blue become a film in full range, which many
 * players show wrongly. Named like this they become the usual kind, the one that most cameras write.
 */
const FILM_COLORS = { primaries: 'bt709', transfer: 'bt709', fullRange: false } as const;

export const frameFromBytes = (
  data: Uint8Array<ArrayBuffer> | Uint8ClampedArray<ArrayBuffer>,
  size: Size,
  time: FrameTime,
): VideoFrame =>
  new VideoFrame(data, {
    format: 'RGBX',
    codedWidth: size.width,
    codedHeight: size.height,
    colorSpace: { ...FILM_COLORS, matrix: 'rgb' },
    ...time,
  });

/** Film formats with transparent parts have an "A" in their name; pictures that stay on the GPU have no format. */
export const isOpaque = ({ format }: VideoFrame): boolean => !format?.includes('A');

/** Whether its bytes are at hand and need no alpha. */
export const hasOpaqueBytes = (picture: VideoFrame): boolean => picture.format !== null && isOpaque(picture);

const hasFilmColors = ({ colorSpace }: VideoFrame) =>
  colorSpace.matrix === 'bt709' &&
  colorSpace.primaries === FILM_COLORS.primaries &&
  colorSpace.transfer === FILM_COLORS.transfer &&
  colorSpace.fullRange === FILM_COLORS.fullRange;

/** Whether a decoded picture can stand beside such frames in one film: opaque, and without a jump in its colours. */
export const canJoinFilm = (picture: VideoFrame): boolean => isOpaque(picture) && hasFilmColors(picture);
