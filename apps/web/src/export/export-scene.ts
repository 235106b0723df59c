import { type Mixdown, mixTimeline } from '../audio/mixdown.ts';
import type { FrameRate } from '../model/time/types.ts';
import { renderQueue } from '../render/render-queue.ts';
import { buildScene, type SceneInput } from '../render/scene/build-scene.ts';
import { SceneExporter } from './scene-exporter.ts';
import type { ExportOptions, ExportResult } from './types.ts';

const CANCEL_POLL_MS = 100;
/** How much of the progress the mix counts for. */
const MIX_SHARE = 0.05;

const even = (side: number) => side + (side % 2);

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
    return cancelling.signal.aborted || onCancel?.() ? { success: false, cancelled: true } : result;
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
}): Promise<ExportResult> {
  const { scene, options, signal, report } = input;
  const { format, includeAudio, fps = input.fps } = options;
  const mixShare = includeAudio ? MIX_SHARE : 0;
  if (includeAudio) report(mixShare);
  const mix: Mixdown = includeAudio
    ? await Promise.race([mixTimeline({ ...scene, signal }), failWhenAborted(signal)])
    : { buffer: null, missingSounds: [] };
  const size = {
    width: options.width && options.width > 0 ? options.width : scene.canvasSize.width,
    height: options.height && options.height > 0 ? options.height : scene.canvasSize.height,
  };
  const exporter = new SceneExporter({
    ...options,
    fps,
    // H.264 knows no odd sizes.
    width: format === 'webm' ? size.width : even(size.width),
    height: format === 'webm' ? size.height : even(size.height),
    audioBuffer: mix.buffer,
    signal,
    onProgress: (progress) => report(mixShare + (1 - mixShare) * progress),
  });
  const buildTree = () => buildScene({ ...scene, requester: 'export' });
  const buffer = await renderQueue.run('export', () =>
    exporter.export({ trees: [buildTree(), buildTree()] }),
  );
  const { missingSounds } = mix;
  return { success: true, buffer, ...(missingSounds.length > 0 && { missingSounds }) };
}
