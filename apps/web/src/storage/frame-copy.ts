import { VideoSample } from 'mediabunny';

/** A decoded frame in memory of our own: a decoder stalls when its own frames are held. */
export interface FrameCopy {
  readonly timestamp: number;
  readonly data: ArrayBuffer;
  /** For the caller to close; it doesn't need `data` any more. */
  toSample(): VideoSample;
}

/** Closes the sample. Writing into spare memory is many times faster than into new. */
export async function copyFrame(sample: VideoSample, spare: ArrayBuffer | undefined): Promise<FrameCopy> {
  const frame = sample.toVideoFrame();
  try {
    // Frames on the graphics card may name no format.
    const options = frame.format ? {} : ({ format: 'RGBA' } as const);
    const size = frame.allocationSize(options);
    const data = spare?.byteLength === size ? spare : new ArrayBuffer(size);
    const init: VideoFrameBufferInit = {
      layout: await frame.copyTo(data, options),
      format: frame.format ?? 'RGBA',
      codedWidth: sample.codedWidth,
      codedHeight: sample.codedHeight,
      displayWidth: sample.squarePixelWidth,
      displayHeight: sample.squarePixelHeight,
      timestamp: frame.timestamp,
      colorSpace: frame.format ? frame.colorSpace.toJSON() : undefined,
    };
    const { timestamp, duration, rotation, flip } = sample;
    const toSample = () =>
      new VideoSample(new VideoFrame(data, init), { timestamp, duration, rotation, flip });
    return { timestamp, data, toSample };
  } finally {
    frame.close();
    sample.close();
  }
}
