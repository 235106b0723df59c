import { type Mixdown, mixTimeline } from '../audio/mixdown.ts';
import type { CanvasSize } from '../model/project/types.ts';
import type { FrameRate } from '../model/time/types.ts';
import { renderQueue } from '../render/render-queue.ts';
import { buildScene, type SceneInput } from '../render/scene/build-scene.ts';
import { createFilmFile } from '../storage/film-file.ts';
import { findEncodableSize } from './film-size.ts';
import { SceneExporter } from './scene-exporter.ts';
import type { ExportOptions, ExportResult } from './types.ts';

const CANCEL_POLL_MS = 100;
/** How much of the progress the mix counts for. */
const MIX_SHARE = 0.05;

async function chooseSize(
  { format, width = 0, height = 0 }: ExportOptions,
  canvas: CanvasSize,
): Promise<CanvasSize> {
  const choose = (wanted: number, otherwise: number) => {
    const side = wanted > 0 ? wanted : otherwise;
    return format === 'webm' ? side : side + (side % 2); // H.264 knows no odd sizes
  };
  const wanted = { width: choose(width, canvas.width), height: choose(height, canvas.height) };
  const size = await findEncodableSize(wanted, format);
  if (!size) throw new Error('이 크기와 형식으로는 영상을 만들 수 없어요. 해상도나 형식을 바꿔 주세요.');
  return size;
}

/** Mixes the sound, then renders and encodes the picture; fails with the reason that stopped it. */
export async function exportScene(input: {
  scene: SceneInput;
  /** The project's rate, unless the options name another. */
  fps: FrameRate;
  options: ExportOptions;
  onProgress?: (state: { progress: number }) => void;
  onCancel?: () => boolean;
}): Promise<ExportResult> {
  const { onProgress, onCancel } = input;
  const cancelling = new AbortController();
  const poll = setInterval(() => onCancel?.() && cancelling.abort(), CANCEL_POLL_MS);
  try {
    const result = await run({
      ...input,
      signal: cancelling.signal,
      report: (progress) => onProgress?.({ progress }),
    });
    if (!cancelling.signal.aborted && !onCancel?.()) return result;
    await result.removeFile();
    return { success: false, cancelled: true };
  } catch (error) {
    if (cancelling.signal.aborted) return { success: false, cancelled: true };
    throw error;
  } finally {
    clearInterval(poll);
  }
}

/** For work that can't be stopped, such as the limiter's: nobody waits for its end any more. */
const failWhenAborted = (signal: AbortSignal) =>
  new Promise<never>((_resolve, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason));
  });

async function run(input: {
  scene: SceneInput;
  fps: FrameRate;
  options: ExportOptions;
  signal: AbortSignal;
  report: (progress: number) => void;
}): Promise<Extract<ExportResult, { success: true }>> {
  const { scene, options, signal, report } = input;
  const { includeAudio, fps = input.fps } = options;
  const size = await chooseSize(options, scene.canvasSize);
  signal.throwIfAborted();
  const mixShare = includeAudio ? MIX_SHARE : 0;
  if (includeAudio) report(mixShare);
  const mix: Mixdown = includeAudio
    ? await Promise.race([mixTimeline({ ...scene, signal }), failWhenAborted(signal)])
    : { buffer: null, missingSounds: [] };
  const exporter = new SceneExporter({
    ...options,
    fps,
    ...size,
    audioBuffer: mix.buffer,
    signal,
    onProgress: (progress) => report(mixShare + (1 - mixShare) * progress),
  });
  const buildTree = () => buildScene({ ...scene, requester: 'export' });
  const { writable, read, remove } = await createFilmFile(options.format);
  try {
    await renderQueue.run('export', () => exporter.export({ trees: [buildTree(), buildTree()], writable }));
    const { missingSounds } = mix;
    return {
      success: true,
      file: await read(),
      removeFile: remove,
      ...(missingSounds.length > 0 && { missingSounds }),
    };
  } catch (error) {
    await remove();
    throw error;
  }
}
