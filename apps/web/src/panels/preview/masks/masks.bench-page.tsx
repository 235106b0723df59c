/*
 * Gives a browser two things to measure: the time for frames of a generated film with and without
 * a mask, and a mounted preview with a drawn mask of many points. Both share the film made while
 * the module loads. timeFrames builds and renders scenes itself without the editor, while
 * showPenMask fills the editor and mounts the panels.
 */
import { createRoot } from 'react-dom/client';
import { filmFile } from '../../../../testing/media.ts';
import { clip, mediaAsset, sceneTracks } from '../../../../testing/scenes.ts';
import { EditorCore } from '../../../editor/core.ts';
import { turn } from '../../../lib/points.ts';
import { registerDefaultMasks } from '../../../model/masks/default-masks.ts';
import type { MaskInstance } from '../../../model/masks/types.ts';
import { TICKS_PER_SECOND } from '../../../model/time/media-time.ts';
import { CanvasRenderer } from '../../../render/canvas-renderer.ts';
import { gpuRenderer } from '../../../render/gpu-renderer.ts';
import { buildScene } from '../../../render/scene/build-scene.ts';
import { TooltipProvider } from '../../../ui/tooltip.tsx';
import { PropertiesPanel } from '../../properties/properties-panel.tsx';
import { usePropertiesStore } from '../../properties/properties-store.ts';
import { PreviewPanel } from '../preview-panel.tsx';
import '../../../ui/styles.css';

const SIZE = { width: 1920, height: 1080 };
const FPS = 30;
const FRAMES = 160;
const TURN_FRAMES = 8;
const PEN_POINTS = 200;

// These awaits hold up the import itself, so the exported functions run only once the renderer,
// the masks and the film are ready.
await gpuRenderer.initializeGpuRenderer();
registerDefaultMasks();
const film = mediaAsset('film', await filmFile({ frames: FRAMES, fps: FPS, ...SIZE }), SIZE);

const filmTracks = (masks: readonly MaskInstance[], x = 0) =>
  sceneTracks([
    clip('video', [0, FRAMES / FPS], { 'transform.positionX': x }, { id: 'film', mediaId: 'film', masks }),
  ]);

export type FrameTimes = Record<'plain' | 'masked' | 'plainMoving' | 'maskedMoving', number[]>;

/** Milliseconds from asking for each frame of a film until a pixel of it can be read. */
export default async function timeFrames(): Promise<FrameTimes> {
  const renderer = new CanvasRenderer({ ...SIZE, fps: { numerator: FPS, denominator: 1 } });
  const gl = renderer.getOutputCanvas().getContext('webgl2') as WebGL2RenderingContext;
  const timeFrame = async (frame: number, masks: readonly MaskInstance[], x: number) => {
    const start = performance.now();
    const scene = { canvasSize: SIZE, tracks: filmTracks(masks, x), mediaAssets: [film], duration: 0 };
    const node = buildScene({ ...scene, background: { type: 'color', color: '#000000' } });
    // A frame number becomes media time in ticks: at 30 frames a second, frame 15 lies at half of
    // TICKS_PER_SECOND.
    await renderer.render({ node, time: (frame * TICKS_PER_SECOND) / FPS });
    // readPixels reads from the bound framebuffer, so the canvas's own is bound first. Reading
    // even one pixel waits until the GPU has finished; without it the clock would stop when the
    // commands are merely handed over.
    gl.bindFramebuffer(gl.FRAMEBUFFER, null);
    gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
    return performance.now() - start;
  };
  const soft = [{ id: 'mask', type: 'ellipse', params: { width: 0.3375, feather: 200 } }];
  const times: FrameTimes = { plain: [], masked: [], plainMoving: [], maskedMoving: [] };
  // In short turns, so that all four meet the same load of the machine.
  const turns = [
    ['plain', [], 0],
    ['masked', soft, 0],
    ['plainMoving', [], 1.3],
    ['maskedMoving', soft, 1.3],
  ] as const;
  // The inner loop moves the frame on, so no two samples share a picture. One round takes 4 × 8 =
  // 32 frames, and 160 frames make 5 rounds with 40 samples for each case. FRAMES has to stay a
  // multiple of 32, or the last round runs past the film's end.
  for (let frame = 0; frame < FRAMES; ) {
    for (const [name, masks, step] of turns) {
      for (const end = frame + TURN_FRAMES; frame < end; frame++)
        times[name].push(await timeFrame(frame, masks, frame * step));
    }
  }
  return times;
}

/** The preview and the masks tab of a film under a drawn circle. */
export async function showPenMask(): Promise<void> {
  // 200 points on a circle of radius 0.4 lie 360 / 200 = 1.8 degrees apart. Their in and out
  // values are 0, so the segments between them are straight.
  const path = Array.from({ length: PEN_POINTS }, (_, index) => ({
    ...turn(0.4, 0, (360 * index) / PEN_POINTS),
    ...{ id: `${index}`, inX: 0, inY: 0, outX: 0, outY: 0 },
  }));
  const editor = EditorCore.getInstance();
  await editor.project.createNewProject({ name: 'Bench' });
  editor.media.setAssets({ assets: [film] });
  editor.timeline.updateTracks(
    filmTracks([{ id: 'mask', type: 'freeform', params: { path, closed: true } }]),
  );
  // The pointer belongs to the mask only while exactly one clip is selected and its type has the
  // masks tab active, so both are set before mounting.
  editor.selection.setSelectedElements({ elements: [{ trackId: 'main', elementId: 'film' }] });
  usePropertiesStore.getState().setActiveTab({ elementType: 'video', tabId: 'masks' });
  createRoot(document.body.appendChild(document.createElement('div'))).render(
    <TooltipProvider>
      <div style={{ display: 'grid', gridTemplate: '600px / 900px 300px' }}>
        <PreviewPanel overlayControls={[]} overlayInstances={[]} onOverlayVisibilityChange={() => {}} />
        <PropertiesPanel />
      </div>
    </TooltipProvider>,
  );
}
