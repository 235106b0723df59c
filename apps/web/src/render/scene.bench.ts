import { it } from 'vitest';
import { median, printFigure } from '../../testing/bench.ts';
import { clip, sceneTracks } from '../../testing/scenes.ts';
import type { MediaAsset } from '../model/project/types.ts';
import { resolveRenderTree } from './resolve/resolve.ts';
import { buildScene } from './scene/build-scene.ts';

const CLIPS = 5000;

it(`a timeline of ${CLIPS} clips, none of them on screen`, async () => {
  const mediaAssets = [{ id: 'film', name: '', type: 'video', file: {}, url: 'blob:film' } as MediaAsset];
  const row = (type: 'video' | 'text', more: Record<string, unknown>) =>
    Array.from({ length: CLIPS / 2 }, (_, index) => clip(type, [2 * index, 2 * index + 2], {}, more));
  const tracks = sceneTracks(row('video', { mediaId: 'film' }), row('text', {}));
  const canvasSize = { width: 1920, height: 1080 };
  const build = () =>
    buildScene({
      canvasSize,
      tracks,
      mediaAssets,
      duration: 0,
      background: { type: 'color', color: '#000' },
    });
  const node = build();
  const [building, resolving]: number[][] = [[], []];
  for (let round = 0; round < 100; round++) {
    const start = performance.now();
    build();
    building?.push(performance.now() - start);
    const begin = performance.now();
    await resolveRenderTree({ node, renderer: canvasSize, time: -1e9 });
    resolving?.push(performance.now() - begin);
  }
  printFigure('Build its render tree, as every step of a drag does', median(building ?? []), 8);
  printFigure('Resolve it for one frame', median(resolving ?? []), 1);
});
