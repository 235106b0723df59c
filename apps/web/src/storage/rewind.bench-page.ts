import { filmFile } from '../../testing/media.ts';
import { VideoCache } from './video-cache.ts';

const FRAMES = 125;
const FPS = 25;

/** Much that moves, so that decoding is work. */
function draw(context: OffscreenCanvasRenderingContext2D, frame: number): void {
  for (let tile = 0; tile < 2304; tile++) {
    context.fillStyle = `hsl(${(tile * 47 + frame * 5) % 360} 60% ${30 + ((tile * 13 + frame) % 40)}%)`;
    context.fillRect(((tile % 64) * 30 + frame * 3) % 1920, (tile >> 6) * 30, 30, 30);
  }
}

export default async function run() {
  const file = await filmFile({
    frames: FRAMES,
    fps: FPS,
    width: 1920,
    height: 1080,
    keyFrameInterval: 10,
    draw,
  });
  let bytes = 0;
  const read = async (isBackwards: boolean) => {
    const cache = new VideoCache();
    const start = performance.now();
    for (let step = 0; step < FRAMES; step++) {
      const time = (isBackwards ? FRAMES - 1 - step : step) / FPS;
      await cache.getFrameAt({ mediaId: 'film', file, time, isBackwards });
      bytes = Math.max(bytes, cache.getRewindBytes());
    }
    cache.clearAll();
    return performance.now() - start;
  };
  const [forwards, backwards] = [[] as number[], [] as number[]];
  for (let round = 0; round < 3; round++) {
    forwards.push(await read(false));
    backwards.push(await read(true));
  }
  return { forwards, backwards, megabytes: bytes / 1e6 };
}
