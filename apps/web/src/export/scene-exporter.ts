import {
  AudioSampleSource,
  canEncodeAudio,
  Mp4OutputFormat,
  Output,
  Quality,
  StreamTarget,
  type StreamTargetChunk,
  VideoSample,
  VideoSampleSource,
  WebMOutputFormat,
} from 'mediabunny';
import { watchDrawing } from '../core/index.ts';
import { frameRateToFloat } from '../model/time/frame-rate.ts';
import { TICKS_PER_SECOND } from '../model/time/media-time.ts';
import type { FrameRate, MediaTime } from '../model/time/types.ts';
import { CanvasRenderer } from '../render/canvas-renderer.ts';
import type { RootNode } from '../render/scene/nodes.ts';
import { isStorageQuotaExceededError } from '../storage/quota.ts';
import { ExtraKeyFrames, leavesSpecks } from './extra-key-frames.ts';
import { FilmReaders } from './film-readers.ts';
import { VIDEO_CODECS } from './film-size.ts';
import { SoundTrack } from './sound-track.ts';
import type { ExportFormat, ExportQuality } from './types.ts';

const QUALITY_LEVELS = { low: 'low', medium: 'medium', high: 'high', very_high: 'very-high' } as const;
/** What the AAC encoder must offer to be used. */
const AAC_PROBE_BITRATE = 192000;
/** Sound goes to its encoder this far ahead of the picture, so that both lie side by side in the file. */
const SOUND_AHEAD_SECONDS = 1;

const DISK_IS_FULL =
  '디스크 공간이 부족해 영상을 끝까지 저장하지 못했어요. 공간을 비우고 다시 시도해 주세요.';

interface SceneExporterOptions {
  readonly width: number;
  readonly height: number;
  readonly fps: FrameRate;
  readonly format: ExportFormat;
  readonly quality: ExportQuality;
  /** Bits per second; the quality decides when missing. */
  readonly videoBitrate?: number;
  readonly audioBitrate?: number;
  readonly audioBuffer?: AudioBuffer | null;
  /** From 0 to 1. */
  readonly onProgress?: (progress: number) => void;
  /** Ends the export; its promise then fails with the signal's reason. */
  readonly signal?: AbortSignal;
}

/** Turns a render tree into a film file. */
export class SceneExporter {
  readonly #options: SceneExporterOptions;

  constructor(options: SceneExporterOptions) {
    this.#options = options;
  }

  /**
   * Each tree is resolved by one frame at a time. Two of the same scene, used in turn, let the next frame be decoded
   * while this one is composited and the one before it encoded.
   */
  async export({
    trees,
    writable,
  }: {
    trees: readonly [RootNode, RootNode];
    /** Takes the film's pieces, of which the first comes last, and is closed in the end. */
    writable: WritableStream<StreamTargetChunk>;
  }): Promise<void> {
    const { format, onProgress, signal } = this.#options;
    const over = new AbortController();
    const drawing = watchDrawing(over.signal);
    const output = new Output({
      format: format === 'webm' ? new WebMOutputFormat() : new Mp4OutputFormat({ fastStart: 'reserve' }),
      target: new StreamTarget(writable, { chunked: true }),
    });
    try {
      const signals = [over.signal, ...(signal ? [signal] : [])];
      // An encoder may wait for a lost GPU for good.
      await Promise.race([this.#write(output, trees, AbortSignal.any(signals)), drawing.lost]).finally(() =>
        over.abort(),
      );
    } catch (error) {
      await output.cancel();
      // Decoders and encoders that were lost with it only say that they failed.
      drawing.check();
      throw isStorageQuotaExceededError({ error }) ? new Error(DISK_IS_FULL, { cause: error }) : error;
    }
    drawing.check();
    onProgress?.(1);
  }

  async #write(output: Output, trees: readonly [RootNode, RootNode], signal: AbortSignal): Promise<void> {
    const { fps, format, quality, videoBitrate, audioBuffer, onProgress } = this.#options;
    const frameCount = countFrames(trees[0].duration, fps);
    const extraKeyFrames =
      format === 'mp4' && videoBitrate && (await leavesSpecks(this.#options))
        ? new ExtraKeyFrames(videoBitrate)
        : null;
    const video = new VideoSampleSource({
      codec: VIDEO_CODECS[format],
      quality: new Quality(videoBitrate ? { bitrate: videoBitrate } : QUALITY_LEVELS[quality]),
      onEncodedPacket: extraKeyFrames?.note,
    });
    output.addVideoTrack(video, { frameRate: frameRateToFloat(fps), maximumPacketCount: frameCount });
    const sound = audioBuffer ? await this.#addSound(output, audioBuffer) : null;
    await output.start();
    for await (const { sample, index } of this.#frames(trees, frameCount, signal)) {
      await sound?.encodeUntil(sample.timestamp + SOUND_AHEAD_SECONDS);
      await video.add(sample, extraKeyFrames?.isDue(sample.timestamp) ? { keyFrame: true } : {});
      onProgress?.(index / frameCount);
    }
    video.close();
    await sound?.encodeUntil(Number.POSITIVE_INFINITY);
    await output.finalize();
  }

  async *#frames(
    trees: readonly [RootNode, RootNode],
    frameCount: number,
    signal: AbortSignal,
  ): AsyncGenerator<{ sample: VideoSample; index: number }> {
    const { fps } = this.#options;
    const renderer = new CanvasRenderer(this.#options);
    const prepare = (index: number) =>
      renderer.prepareCapture({ node: trees[index % 2] as RootNode, time: frameTime(index, fps) });
    const duration = 1 / frameRateToFloat(fps);
    const films = new FilmReaders(trees[0]);
    try {
      let draw = await prepare(0);
      for (let index = 0; index < frameCount; index++) {
        await letThePageBreathe();
        signal.throwIfAborted();
        const timestamp = index * duration;
        const capture = draw({ timestamp: timestamp * 1e6, duration: duration * 1e6 });
        // While the GPU draws this frame, the next one is decoded and put together.
        if (index + 1 < frameCount) draw = await prepare(index + 1);
        const sample = new VideoSample(capture(), { timestamp, duration });
        try {
          yield { sample, index };
        } finally {
          sample.close();
        }
        films.closeUntil(frameTime(index, fps));
      }
    } finally {
      films.closeUntil(Number.POSITIVE_INFINITY);
    }
  }

  async #addSound(output: Output, buffer: AudioBuffer): Promise<SoundTrack> {
    const { format, quality, audioBitrate } = this.#options;
    const { sampleRate, numberOfChannels } = buffer;
    const isAac =
      format !== 'webm' &&
      (await canEncodeAudio('aac', { sampleRate, numberOfChannels, bitrate: AAC_PROBE_BITRATE }));
    const source = new AudioSampleSource({
      codec: isAac ? 'aac' : 'opus',
      quality: new Quality(audioBitrate ? { bitrate: audioBitrate } : QUALITY_LEVELS[quality]),
    });
    // No encoder makes more than one packet of 10 ms; a few come before and after the sound.
    output.addAudioTrack(source, { maximumPacketCount: Math.ceil(buffer.duration * 100) + 100 });
    return new SoundTrack(source, buffer);
  }
}

/** Whole frames only, but never none. */
const countFrames = (duration: MediaTime, { numerator, denominator }: FrameRate): number =>
  Math.max(1, Math.floor((duration * numerator) / (denominator * TICKS_PER_SECOND)));

/** Counted from the start: a frame's length in whole ticks, added up, would drift away from the sound. */
const frameTime = (index: number, { numerator, denominator }: FrameRate): MediaTime =>
  Math.round((index * denominator * TICKS_PER_SECOND) / numerator);

const channel = new MessageChannel();

/** Gives clicks and drawing a turn. Unlike timers and display frames, messages also arrive in a hidden window. */
const letThePageBreathe = () =>
  new Promise((resolve) => {
    channel.port1.onmessage = resolve;
    channel.port2.postMessage(null);
  });
