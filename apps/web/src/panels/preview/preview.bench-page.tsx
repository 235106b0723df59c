import { createRoot } from 'react-dom/client';
import { EVERYDAY_GRADE } from '../../../testing/grades.ts';
import { filmFile } from '../../../testing/media.ts';
import { clip, mediaAsset, sceneTracks } from '../../../testing/scenes.ts';
import { EditorCore } from '../../editor/core.ts';
import { TICKS_PER_SECOND } from '../../model/time/media-time.ts';
import { gpuRenderer } from '../../render/gpu-renderer.ts';
import { renderQueue } from '../../render/render-queue.ts';
import { TooltipProvider } from '../../ui/tooltip.tsx';
import { PreviewPanel } from './preview-panel.tsx';
import '../../ui/styles.css';

const CLIPS = 2000;
const SIZE = { width: 1920, height: 1080 };

/** Until the preview has drawn its next frame. */
const nextDraw = () =>
  new Promise<void>((resolve) => {
    const stop = renderQueue.onFinished(() => {
      stop();
      resolve();
    });
  });

async function timeOf(act: () => void): Promise<number> {
  const start = performance.now();
  const drawn = nextDraw();
  act();
  await drawn;
  return performance.now() - start;
}

const rest = () => new Promise((resolve) => setTimeout(resolve, 300));

/** From frame to frame through four seconds of playing. */
async function timeFrames(editor: EditorCore): Promise<number[]> {
  const frames: number[] = [];
  let last = performance.now();
  const stop = renderQueue.onFinished(() => {
    const now = performance.now();
    frames.push(now - last);
    last = now;
  });
  editor.playback.play();
  await new Promise((resolve) => setTimeout(resolve, 4000));
  editor.playback.pause();
  stop();
  await rest();
  return frames.slice(5);
}

export interface PreviewTimes {
  /** Milliseconds. */
  readonly frames: readonly number[];
  readonly seeks: readonly number[];
  readonly moves: readonly number[];
  readonly slides: readonly number[];
  readonly gradedFrames: readonly number[];
}

/** A film of 1080p with a title, and 2,000 further clips behind it on the timeline. */
export default async function run(): Promise<PreviewTimes> {
  await gpuRenderer.initializeGpuRenderer();
  const editor = EditorCore.getInstance();
  await editor.project.createNewProject({ name: 'Bench' });
  const film = await filmFile({ frames: 240, ...SIZE });
  editor.media.setAssets({ assets: [mediaAsset('film', film, SIZE)] });
  const others = Array.from({ length: CLIPS }, (_, index) =>
    clip('video', [8 + index, 9 + index], {}, { id: `${index}`, mediaId: 'film' }),
  );
  const title = clip('text', [0, 8], { content: '안녕하세요', fontFamily: 'Pretendard' });
  editor.timeline.updateTracks(
    sceneTracks([clip('video', [0, 8], {}, { mediaId: 'film' }), ...others], [title]),
  );
  const place = document.createElement('div');
  place.style.height = '600px';
  document.body.append(place);
  createRoot(place).render(
    <TooltipProvider>
      <PreviewPanel overlayControls={[]} overlayInstances={[]} onOverlayVisibilityChange={() => {}} />
    </TooltipProvider>,
  );
  await nextDraw();
  editor.selection.setSelectedElements({ elements: [{ trackId: 'above 0', elementId: title.id }] });
  await rest();

  const frames = await timeFrames(editor);

  const seeks: number[] = [];
  for (const seconds of [3, 7, 1, 5.5, 0.2, 4.4, 6.1]) {
    seeks.push(await timeOf(() => editor.playback.seek({ time: Math.round(seconds * TICKS_PER_SECOND) })));
    await rest();
  }

  const moves: number[] = [];
  for (let x = 1; x <= 30; x++) {
    const updates = { params: { ...title.params, 'transform.positionX': x } };
    moves.push(
      await timeOf(() => editor.timeline.previewElements({ updates: [{ elementId: title.id, updates }] })),
    );
  }

  const look = { ...EVERYDAY_GRADE, 'chroma.enabled': true };
  const slides: number[] = [];
  for (let contrast = 1; contrast <= 30; contrast++) {
    const updates = { params: { ...look, 'color.contrast': contrast } };
    slides.push(
      await timeOf(() => editor.timeline.previewElements({ updates: [{ elementId: 'video 0', updates }] })),
    );
  }
  editor.timeline.commitPreview();
  editor.playback.seek({ time: 0 });
  await rest();
  return { frames, seeks, moves, slides, gradedFrames: await timeFrames(editor) };
}
