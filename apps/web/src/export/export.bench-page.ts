import {
  ALL_FORMATS,
  BlobSource,
  BufferTarget,
  Input,
  Mp4OutputFormat,
  Output,
  Quality,
  VideoSampleSink,
  VideoSampleSource,
} from 'mediabunny';
import { EVERYDAY_GRADE } from '../../testing/grades.ts';
import { filmFile, toneBuffer } from '../../testing/media.ts';
import { clip, imageFile, mediaAsset, sceneTracks } from '../../testing/scenes.ts';
import { DEFAULTS } from '../model/elements/defaults.ts';
import { mapSceneElements } from '../model/project/scene-tracks.ts';
import { gpuRenderer } from '../render/gpu-renderer.ts';
import { exportScene } from './export-scene.ts';

const SECOND = 120000;
const SIZE = { width: 1920, height: 1080 };
const BITRATE = 8_000_000;
const FPS = { numerator: 30, denominator: 1 };

/** Something of everything: soft shades, hard edges, fine detail, and all of it moves. */
function paint(context: OffscreenCanvasRenderingContext2D, frame: number): void {
  const { width, height } = SIZE;
  const sky = context.createLinearGradient(0, 0, width, height);
  sky.addColorStop(0, `hsl(${frame} 60% 40%)`);
  sky.addColorStop(1, `hsl(${frame + 120} 60% 60%)`);
  context.fillStyle = sky;
  context.fillRect(0, 0, width, height);
  for (let index = 0; index < 60; index++) {
    context.fillStyle = `hsl(${index * 37} 70% 50%)`;
    context.fillRect((index * 211 + frame * 4) % width, (index * 97 + frame * (index % 5)) % height, 40, 24);
  }
}

/** The same frames through decoder and encoder, with nothing in between. */
export async function passThrough(film: File): Promise<void> {
  const input = new Input({ source: new BlobSource(film), formats: ALL_FORMATS });
  const track = await input.getPrimaryVideoTrack();
  if (!track) throw new Error('No picture');
  const output = new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() });
  const video = new VideoSampleSource({ codec: 'avc', quality: new Quality({ bitrate: BITRATE }) });
  output.addVideoTrack(video, { frameRate: 30 });
  await output.start();
  for await (const sample of new VideoSampleSink(track).samples()) {
    await video.add(sample);
    sample.close();
  }
  video.close();
  await output.finalize();
  input.dispose();
}

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/**
 * Ten seconds of film in three clips, the middle one small and turned over a still picture, and a title:
 *
 *     title   |--------------|
 *     above          |- film -|
 *     main    |- film |picture| film -|
 */
export async function prepare() {
  await gpuRenderer.initializeGpuRenderer();
  const sound = toneBuffer({ frequencies: Array.from({ length: 10 }, (_, second) => 200 + 50 * second) });
  const film = await filmFile({ frames: 300, ...SIZE, sound, draw: paint });
  const picture = await imageFile(SIZE.width, SIZE.height, (context) => paint(context, 500));
  const mediaAssets = [mediaAsset('film', film), mediaAsset('picture', picture)];
  const cuts = [0, 100 / 30, 200 / 30, 10] as const;
  const part = (index: 0 | 1 | 2, params = {}) => {
    const [from, to] = [cuts[index], cuts[index + 1] as number];
    return clip('video', [from, to], params, { mediaId: 'film', trimStart: Math.round(from * SECOND) });
  };
  const small = { 'transform.scaleX': 0.5, 'transform.scaleY': 0.5, 'transform.rotate': 10 };
  const tracks = sceneTracks(
    [part(0), clip('image', [cuts[1], cuts[2]], {}, { mediaId: 'picture' }), part(2)],
    [part(1, small)],
    [clip('text', [0, 5], { ...DEFAULTS.text.element.params, content: 'TAVO LABS' })],
  );
  const scene = {
    tracks,
    mediaAssets,
    duration: 10 * SECOND,
    canvasSize: SIZE,
    background: { type: 'color', color: '#000' },
  } as const;
  const options = { format: 'mp4', quality: 'high', videoBitrate: BITRATE, includeAudio: true } as const;
  return { film, scene, options };
}

export type ExportTimes = Record<'bare' | 'composed' | 'graded', number[]>;

export default async function run(): Promise<ExportTimes> {
  const { film, scene, options } = await prepare();
  const tracks = mapSceneElements({
    tracks: scene.tracks,
    update: (element) =>
      element.type === 'video' ? { ...element, params: { ...element.params, ...EVERYDAY_GRADE } } : element,
  });
  const times: ExportTimes = { bare: [], composed: [], graded: [] };
  for (let round = 0; round < 3; round++) {
    times.bare.push(await timeOf(() => passThrough(film)));
    times.composed.push(await timeOf(() => exportScene({ scene, options, fps: FPS })));
    times.graded.push(await timeOf(() => exportScene({ scene: { ...scene, tracks }, options, fps: FPS })));
  }
  return times;
}
