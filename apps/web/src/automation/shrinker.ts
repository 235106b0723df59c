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

/** Makes pictures small, and gives their pixels as red, green, blue and alpha. */
export function createShrinker(size: Size) {
  const { context } = createCanvasSurface({ ...size, willReadFrequently: true });
  context.globalCompositeOperation = 'copy';
  let bytes = new Uint8Array();

  /** Drawing a frame, however small, first turns all its pixels into colours: that takes longer than decoding it. */
  async function thinOut(frame: VideoFrame): Promise<VideoFrame | null> {
    const channels = frame.format && CHANNELS[frame.format];
    if (!channels || !frame.visibleRect) return null;
    if (bytes.length < frame.allocationSize()) bytes = new Uint8Array(frame.allocationSize());
    const { width, height } = frame.visibleRect;
    const planes = await frame.copyTo(bytes);
    const samples = new Uint8Array(3 * size.width * size.height);
    let next = 0;
    for (const [plane, first, step, pixels] of channels) {
      const { offset, stride } = planes[plane] as PlaneLayout;
      for (let y = 0.5; y < size.height; y++) {
        const row = offset + first + stride * Math.floor((y * height) / size.height / pixels);
        for (let x = 0.5; x < size.width; x++) {
          samples[next++] = bytes[row + step * Math.floor((x * width) / size.width / pixels)] as number;
        }
      }
    }
    const colorSpace = frame.colorSpace.toJSON();
    return new VideoFrame(samples, {
      format: 'I444',
      codedWidth: size.width,
      codedHeight: size.height,
      timestamp: 0,
      colorSpace,
    });
  }

  return async (picture: CanvasImageSource): Promise<Uint8ClampedArray> => {
    const small = picture instanceof VideoFrame ? await thinOut(picture) : null;
    context.drawImage(small ?? picture, 0, 0, size.width, size.height);
    small?.close();
    return context.getImageData(0, 0, size.width, size.height).data;
  };
}
