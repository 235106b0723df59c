/*
 * Times the compositor in a browser on a full HD film picture under a title, for the page and for
 * an encoder. Each round draws one film picture, draws it again unchanged, reads a pixel with
 * nothing new to draw, and then captures a second film picture. That last step leaves the second
 * picture on the GPU, so the first one counts as changed again in the next round.
 */
import { layer } from '../../../testing/layers.ts';
import type { FrameDescriptor } from '../../core/frame.ts';
import { gpuRenderer } from '../gpu-renderer.ts';
import { wasmCompositor } from './compositor.ts';
import type { FrameTexture } from './frame-types.ts';

const WIDTH = 1920;
const HEIGHT = 1080;

function filmPicture(index: number): VideoFrame {
  const data = new Uint8Array(WIDTH * HEIGHT * 1.5).map((_, at) => at * 7 + index);
  return new VideoFrame(data, { format: 'I420', codedWidth: WIDTH, codedHeight: HEIGHT, timestamp: index });
}

const frame: FrameDescriptor = {
  width: WIDTH,
  height: HEIGHT,
  clear: { color: [0, 0, 0, 1] },
  items: ['film', 'title'].map((id) => layer(id, { width: WIDTH, height: HEIGHT })),
};

const title: FrameTexture = {
  kind: 'rendered',
  id: 'title',
  contentHash: 'title',
  width: WIDTH,
  height: HEIGHT,
  box: { x: 590, y: 790, width: 760, height: 150 },
  // Positions are those of the whole frame, not of the box: the text starts at 600, 900, inside a
  // box that spans 590 to 1350 across and 790 to 940 down.
  draw: (context) => {
    context.fillStyle = 'white';
    context.font = '120px sans-serif';
    context.fillText('TAVO LABS', 600, 900);
  },
};

type Figures = Record<'changed' | 'unchanged' | 'read' | 'captured', number[]>;

/** From `syncTextures` to the first pixel that can be read, or to the frame that an encoder gets. */
export default async function run(): Promise<Figures> {
  await gpuRenderer.initializeGpuRenderer();
  wasmCompositor.ensureInitialized(frame);
  const gl = wasmCompositor.getCanvas().getContext('webgl2') as WebGL2RenderingContext;
  const pixel = new Uint8Array(4);
  // Without an argument the clock starts at the call, which gives the cost of the readback alone.
  const read = (start = performance.now()) => {
    gl.bindFramebuffer(gl.FRAMEBUFFER, null);
    gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel);
    return performance.now() - start;
  };
  const draw = (textures: readonly FrameTexture[]) => {
    const start = performance.now();
    wasmCompositor.syncTextures(textures);
    wasmCompositor.render(frame);
    return read(start);
  };
  const pictures = [filmPicture(0), filmPicture(1)];
  const prepare = async (index: number) => {
    const source = pictures[index] as VideoFrame;
    const textures: FrameTexture[] = [
      { kind: 'external', id: 'film', source, width: WIDTH, height: HEIGHT },
      title,
    ];
    // An upload uses up the prepared bytes, so they are fetched anew before each change, outside
    // the measured time.
    await wasmCompositor.prepareTextures(textures);
    return textures;
  };
  const figures: Figures = { changed: [], unchanged: [], read: [], captured: [] };
  for (let round = 0; round < 40; round++) {
    const textures = await prepare(0);
    figures.changed.push(draw(textures));
    figures.unchanged.push(draw(textures));
    figures.read.push(read());
    const next = await prepare(1);
    const start = performance.now();
    wasmCompositor.syncTextures(next);
    // The first call draws, the second hands over the frame. Closing it at once frees its memory
    // before the next round.
    wasmCompositor.capture(frame, { timestamp: round, duration: 1 })().close();
    figures.captured.push(performance.now() - start);
  }
  return figures;
}
