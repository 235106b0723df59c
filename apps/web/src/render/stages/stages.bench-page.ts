/*
 * Times colour grades inside a browser page and draws a graded film frame by frame, so that a
 * caller can watch memory. Importing the module first readies the GPU renderer and builds one
 * scene from a generated film, and the import settles when both are done. The grade timings need
 * neither: they work on a synthetic frame held in memory. Drawing reads the shared scene and makes
 * a new renderer at each call.
 */
import { EVERYDAY_GRADE } from '../../../testing/grades.ts';
import { cubeText } from '../../../testing/luts.ts';
import { filmFile } from '../../../testing/media.ts';
import { clip, mediaAsset, sceneTracks } from '../../../testing/scenes.ts';
import { type CorvelaValues, readCorvelaValues } from '../../model/color/grade.ts';
import { parseLut } from '../../model/color/lut/parse.ts';
import { TICKS_PER_SECOND } from '../../model/time/media-time.ts';
import { CanvasRenderer } from '../canvas-renderer.ts';
import { gpuRenderer } from '../gpu-renderer.ts';
import { buildScene } from '../scene/build-scene.ts';
import { applyCorvela } from './grade/apply-corvela.ts';

const SIZE = { width: 1920, height: 1080 };
const FILM_FRAMES = 100;

/** Milliseconds for one frame on one thread: the best of some rounds. */
export function timeGrades() {
  // A byte array keeps the low eight bits, so large values wrap round instead of stopping at 255.
  const frame = Uint8Array.from(
    { length: 4 * SIZE.width * SIZE.height },
    (_, at) => (at * ((at % 4) + 1)) >> 7,
  );
  const luts = { look: parseLut(cubeText(33, ([red, green, blue]) => [green, blue * red, red])) };
  const time = (values: CorvelaValues) => {
    const times = Array.from({ length: 9 }, () => {
      // Grading changes the bytes in place, so a round needs its own copy, made before the clock
      // starts.
      const data = frame.slice();
      const start = performance.now();
      applyCorvela({ data, ...SIZE, values, luts: values.lookLut ? luts : {} });
      return performance.now() - start;
    });
    return Math.min(...times);
  };
  const neutral = readCorvelaValues({});
  return {
    everyday: time(readCorvelaValues(EVERYDAY_GRADE)),
    cube: time({ ...neutral, lookLut: 'cube' }),
    sharpen: time({ ...neutral, sharpen: 50 }),
    secondary: time({ ...neutral, hslOn: true, hslDenoise: 100, hslBlur: 100 }),
  };
}

await gpuRenderer.initializeGpuRenderer();
const node = buildScene({
  canvasSize: SIZE,
  tracks: sceneTracks([clip('video', [0, FILM_FRAMES / 30], EVERYDAY_GRADE, { mediaId: 'film' })]),
  mediaAssets: [mediaAsset('film', await filmFile({ frames: FILM_FRAMES, ...SIZE }))],
  duration: 0,
  background: { type: 'color', color: '#000' },
});

/** Draws a graded film for an encoder, from its start again and again. */
export async function drawFrames(count: number): Promise<void> {
  const renderer = new CanvasRenderer({ ...SIZE, fps: { numerator: 30, denominator: 1 } });
  // Frame 100 asks for time 0 again; a count of 500 goes through the film five times.
  for (let frame = 0; frame < count; frame++) {
    const draw = await renderer.prepareCapture({
      node,
      time: ((frame % FILM_FRAMES) * TICKS_PER_SECOND) / 30,
    });
    // Closing frees the captured frame at once; otherwise unclosed frames would swell the measured
    // memory.
    draw({ timestamp: 0, duration: 0 })().close();
  }
}
