import { createCanvasSurface } from '../lib/canvas-surface.ts';

interface Size {
  readonly width: number;
  readonly height: number;
}

/** Where a decoder keeps brightness and the two colour differences: plane, first byte, bytes a sample, pixels a sample. */
const PLANAR = [
  [0, 0, 1, 1],
  [1, 0, 1, 2],
  [2, 0, 1, 2],
] as const;
const INTERLEAVED = [
  [0, 0, 1, 1],
  [1, 0, 2, 2],
  [1, 1, 2, 2],
] as const;
const CHANNELS: Partial<Record<VideoPixelFormat, typeof PLANAR | typeof INTERLEAVED>> = {
  I420: PLANAR,
  NV12: INTERLEAVED,
};

/** Makes pictures small. With a `fineness` of 2, each pixel is the mean of two by two places of the picture. */
export function createShrinker(result: Size, fineness = 1) {
  const grid = { width: result.width * fineness, height: result.height * fineness };
  const { context } = createCanvasSurface({ ...result, willReadFrequently: true });
  if (fineness > 1) context.imageSmoothingQuality = 'medium';
  context.globalCompositeOperation = 'copy';
  let bytes = new Uint8Array();

  /** Drawing a frame, however small, first turns all its pixels into colours: that takes longer than decoding it. */
  async function thinOut(frame: VideoFrame): Promise<VideoFrame | null> {
    const channels = frame.format && CHANNELS[frame.format];
    if (!channels || !frame.visibleRect) return null;
    if (bytes.length < frame.allocationSize()) bytes = new Uint8Array(frame.allocationSize());
    const { width, height } = frame.visibleRect;
    const planes = await frame.copyTo(bytes);
    const samples = new Uint8Array(3 * grid.width * grid.height);
    let next = 0;
    for (const [plane, first, step, pixels] of channels) {
      const { offset, stride } = planes[plane] as PlaneLayout;
      for (let y = 0.5; y < grid.height; y++) {
        const row = offset + first + stride * Math.floor((y * height) / grid.height / pixels);
        for (let x = 0.5; x < grid.width; x++) {
          samples[next++] = bytes[row + step * Math.floor((x * width) / grid.width / pixels)] as number;
        }
      }
    }
    const colorSpace = frame.colorSpace.toJSON();
    return new VideoFrame(samples, {
      format: 'I444',
      codedWidth: grid.width,
      codedHeight: grid.height,
      timestamp: 0,
      colorSpace,
    });
  }

  return async (picture: CanvasImageSource): Promise<ImageData> => {
    const thinned = picture instanceof VideoFrame ? await thinOut(picture) : null;
    context.drawImage(thinned ?? picture, 0, 0, result.width, result.height);
    thinned?.close();
    return context.getImageData(0, 0, result.width, result.height);
  };
}
