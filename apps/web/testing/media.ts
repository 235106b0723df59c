/** Small real media files for tests: films that count their frames, and tones. */
import {
  ALL_FORMATS,
  AudioBufferSource,
  BlobSource,
  BufferTarget,
  EncodedAudioPacketSource,
  type EncodedPacket,
  EncodedPacketSink,
  EncodedVideoPacketSource,
  Input,
  type InputTrack,
  MkvOutputFormat,
  Mp4OutputFormat,
  Output,
  type OutputFormat,
  Quality,
  type Rotation,
  type VideoCodec,
  VideoSample,
  VideoSampleSource,
  WavOutputFormat,
  WebMOutputFormat,
} from 'mediabunny';
import { frameFromBytes } from '../src/core/film-frame.ts';

const BITS = 12;

/** Draws a number as a row of dark and light fields that survives compression and scaling. */
export function drawNumber(
  context: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D,
  number: number,
): void {
  const { width, height } = context.canvas;
  for (let bit = 0; bit < BITS; bit++) {
    context.fillStyle = (number >> bit) & 1 ? '#fff' : '#000';
    context.fillRect((bit * width) / BITS, 0, Math.ceil(width / BITS), height);
  }
}

/** The number in the upper half of a picture. */
export function readNumber(picture: CanvasImageSource & { width?: unknown }): number {
  const context = new OffscreenCanvas(BITS, 1).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('No 2D context');
  const [width, height] =
    picture instanceof VideoFrame
      ? [picture.displayWidth, picture.displayHeight]
      : [(picture as HTMLCanvasElement).width, (picture as HTMLCanvasElement).height];
  let number = 0;
  for (let bit = 0; bit < BITS; bit++) {
    context.drawImage(picture, ((bit + 0.5) * width) / BITS, height / 4, 1, 1, bit, 0, 1, 1);
    if ((context.getImageData(bit, 0, 1, 1).data[1] as number) > 128) number |= 1 << bit;
  }
  return number;
}

/** One second of each frequency after the other; 0 is silence. */
export function toneBuffer(input: {
  frequencies: readonly number[];
  sampleRate?: number;
  gain?: number;
}): AudioBuffer {
  const { frequencies, sampleRate = 48000, gain = 0.5 } = input;
  const buffer = new AudioBuffer({
    numberOfChannels: 2,
    length: frequencies.length * sampleRate,
    sampleRate,
  });
  for (let channel = 0; channel < 2; channel++) {
    const samples = buffer.getChannelData(channel);
    for (let index = 0; index < samples.length; index++) {
      const frequency = frequencies[Math.floor(index / sampleRate)] as number;
      samples[index] = gain * Math.sin((2 * Math.PI * frequency * (index % sampleRate)) / sampleRate);
    }
  }
  return buffer;
}

const finish = async (output: Output<OutputFormat, BufferTarget>, name: string, type: string) => {
  await output.finalize();
  return new File([output.target.buffer as ArrayBuffer], name, { type });
};

/** Uncompressed, so that every sample can be compared. */
export async function soundFile(buffer: AudioBuffer, name = 'sound.wav'): Promise<File> {
  const output = new Output({ format: new WavOutputFormat(), target: new BufferTarget() });
  const source = new AudioBufferSource({ codec: 'pcm-f32' });
  output.addAudioTrack(source);
  await output.start();
  await source.add(buffer);
  source.close();
  return finish(output, name, 'audio/wav');
}

/** Frame n shows the number n, unless `draw` paints something else. */
export async function filmFile(input: {
  frames: number;
  fps?: number;
  width?: number;
  height?: number;
  codec?: VideoCodec;
  sound?: AudioBuffer;
  keyFrameInterval?: number;
  /** By which it is to be turned, as phones store their films. */
  rotation?: Rotation;
  /** Keeps what is transparent in the drawing. */
  alpha?: boolean;
  /** Seconds at which each frame begins, where they are not evenly spaced. */
  timestamps?: readonly number[];
  draw?: (context: OffscreenCanvasRenderingContext2D, frame: number) => void;
}): Promise<File> {
  const { frames, fps = 30, width = 320, height = 180, codec = 'avc', sound, keyFrameInterval } = input;
  const { timestamps, draw = drawNumber, alpha = false } = input;
  const isMp4 = codec === 'avc';
  const format = isMp4 ? new Mp4OutputFormat() : new WebMOutputFormat();
  const output = new Output({ format, target: new BufferTarget() });
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('No 2D context');
  const picture = new VideoSampleSource({
    codec,
    quality: new Quality('high'),
    keyFrameInterval,
    alpha: alpha ? 'keep' : 'discard',
  });
  output.addVideoTrack(picture, { rotation: input.rotation, frameRate: timestamps ? undefined : fps });
  const audio = sound && new AudioBufferSource({ codec: 'opus', quality: new Quality('high') });
  if (audio) output.addAudioTrack(audio);
  await output.start();
  const sounding = sound && audio?.add(sound).then(() => audio.close());
  for (let frame = 0; frame < frames; frame++) {
    draw(context, frame);
    const start = timestamps?.[frame] ?? frame / fps;
    const end = timestamps?.[frame + 1] ?? start + 1 / fps;
    const time = { timestamp: start * 1e6, duration: (end - start) * 1e6 };
    const { data } = context.getImageData(0, 0, width, height);
    // Straight from a canvas, a film would get a screen's range of colours, unlike those of cameras.
    const drawing = alpha
      ? new VideoFrame(context.canvas, time)
      : frameFromBytes(data, { width, height }, time);
    const sample = new VideoSample(drawing, { timestamp: start, duration: end - start });
    await picture.add(sample);
    sample.close();
  }
  picture.close();
  await sounding;
  return finish(output, isMp4 ? 'film.mp4' : 'film.webm', isMp4 ? 'video/mp4' : 'video/webm');
}

/** The packets of a film in another file, as recorders and other editors leave them. It names no colours. */
export async function repack(
  film: File,
  changes: {
    /** The new time of a packet, in seconds; null leaves it out. */
    retime?: (time: number) => number | null;
    only?: 'audio';
  },
): Promise<File> {
  const { retime = (time) => time, only } = changes;
  const input = new Input({ source: new BlobSource(film), formats: ALL_FORMATS });
  const output = new Output({ format: new MkvOutputFormat(), target: new BufferTarget() });
  const copies: (() => Promise<void>)[] = [];
  const copy = (track: InputTrack, add: (packet: EncodedPacket) => Promise<void>) =>
    copies.push(async () => {
      for await (const packet of new EncodedPacketSink(track).packets()) {
        const timestamp = retime(packet.timestamp);
        if (timestamp !== null) await add(packet.clone({ timestamp }));
      }
    });
  const picture = only ? null : await input.getPrimaryVideoTrack();
  if (picture) {
    const source = new EncodedVideoPacketSource((await picture.getCodec()) as VideoCodec);
    const { colorSpace: _, ...decoderConfig } = (await picture.getDecoderConfig()) as VideoDecoderConfig;
    output.addVideoTrack(source);
    copy(picture, (packet) => source.add(packet, { decoderConfig }));
  }
  const sound = await input.getPrimaryAudioTrack();
  if (sound) {
    const source = new EncodedAudioPacketSource('opus');
    const decoderConfig = (await sound.getDecoderConfig()) as AudioDecoderConfig;
    output.addAudioTrack(source);
    copy(sound, (packet) => source.add(packet, { decoderConfig }));
  }
  await output.start();
  await Promise.all(copies.map((run) => run()));
  return finish(output, 'film.mkv', 'video/x-matroska');
}
