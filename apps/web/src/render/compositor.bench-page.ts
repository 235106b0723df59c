/*
 * Times the compositor in a browser on a full HD film picture under a title. Each round prepares
 * both textures off the clock, then draws twice: first with another film picture than the round
 * before, then with the very same textures. Each draw ends by reading a pixel back, so its time
 * covers the GPU's work too. The results are milliseconds, one per round.
 */
import type { LayerItem } from '../core/frame.ts';
import { wasmCompositor } from './compositor.ts';
import type { FrameDescriptor, FrameTexture } from './frame-types.ts';
import { gpuRenderer } from './gpu-renderer.ts';

const WIDTH = 1920;
const HEIGHT = 1080;

function filmPicture(index: number): VideoFrame {
  // I420 takes 1.5 bytes a pixel, here 3,110,400 in all. Values wrap at 256, and the index shifts
  // each byte by one, so the two pictures differ.
  const data = new Uint8Array(WIDTH * HEIGHT * 1.5).map((_, at) => at * 7 + index);
  return new VideoFrame(data, { format: 'I420', codedWidth: WIDTH, codedHeight: HEIGHT, timestamp: index });
}

const layer = (textureId: string): LayerItem => ({
  type: 'layer',
  textureId,
  transform: {
    centerX: WIDTH / 2,
    centerY: HEIGHT / 2,
    width: WIDTH,
    height: HEIGHT,
    rotationDegrees: 0,
    flipX: false,
    flipY: false,
  },
  opacity: 1,
  blendMode: 'normal',
  effectPassGroups: [],
  mask: null,
});

const frame: FrameDescriptor = {
  width: WIDTH,
  height: HEIGHT,
  clear: { color: [0, 0, 0, 1] },
  items: [layer('film'), layer('title')],
};

const title: FrameTexture = {
  kind: 'rendered',
  id: 'title',
  contentHash: 'title',
  width: WIDTH,
  height: HEIGHT,
  draw: (context) => {
    context.fillStyle = 'white';
    context.font = '120px sans-serif';
    context.fillText('TAVO LABS', 600, 900);
  },
};

/** From `syncTextures` to the first pixel that can be read. */
export default async function run(): Promise<Record<'changed' | 'unchanged', number[]>> {
  await gpuRenderer.initializeGpuRenderer();
  wasmCompositor.ensureInitialized(frame);
  const gl = wasmCompositor.getCanvas().getContext('webgl2') as WebGL2RenderingContext;
  const pixel = new Uint8Array(4);
  const draw = (textures: readonly FrameTexture[]) => {
    const start = performance.now();
    wasmCompositor.syncTextures(textures);
    wasmCompositor.render(frame);
    gl.bindFramebuffer(gl.FRAMEBUFFER, null);
    // Reading makes the page wait until the GPU has drawn; without it the clock would stop as soon
    // as the commands are queued.
    gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel);
    return performance.now() - start;
  };
  const pictures = [filmPicture(0), filmPicture(1)];
  const changed: number[] = [];
  const unchanged: number[] = [];
  for (let round = 0; round < 40; round++) {
    const source = pictures[round % 2] as VideoFrame;
    const film: FrameTexture = { kind: 'external', id: 'film', source, width: WIDTH, height: HEIGHT };
    await wasmCompositor.prepareTextures([film, title]);
    changed.push(draw([film, title]));
    unchanged.push(draw([film, title]));
  }
  // The first 5 of the 40 rounds are left out, so that starting costs don't count.
  return { changed: changed.slice(5), unchanged: unchanged.slice(5) };
}
