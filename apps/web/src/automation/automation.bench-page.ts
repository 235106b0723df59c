import { ALL_FORMATS, BlobSource, Input, VideoSampleSink } from 'mediabunny';
import { asset, clip, editorWith, randomNumbers, seconds } from '../../testing/editor.ts';
import { key } from '../../testing/keyframes.ts';
import { drawNumber, filmFile } from '../../testing/media.ts';
import { insertCaptionChunksAsTextTrack } from '../transcription/insert-captions.ts';
import { RemoveSilenceCommand } from './cut-clip.ts';
import { findShortSegments } from './shorts/find-short-segments.ts';
import { runSceneSplit } from './shots/run-scene-split.ts';

export type Figures = Record<
  'highlights' | 'pauses' | 'captions' | 'decode' | 'split' | 'longestTask',
  number
>;

const many = <Item>(length: number, make: (index: number) => Item) =>
  Array.from({ length }, (_, index) => make(index));
const random = randomNumbers(1);
const word = () => String.fromCharCode(...many(3, () => 0xac00 + Math.floor(random() * 400)));
const lines = many(3000, (index) => ({
  text: many(5, word).join(' '),
  start: index * 2.4,
  end: index * 2.4 + 2,
}));

async function timeOf(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

async function measureEdits() {
  const animations = { opacity: { keys: many(500, (index) => key(seconds(index * 6), index % 2)) } };
  const { editor } = await editorWith(clip('talk', { from: 0, to: 3000 }, { animations }));
  const trackId = editor.scenes.getActiveScene().tracks.main.id;
  const keptRanges = many(1000, (index) => ({ start: index * 3, end: index * 3 + 2.2 }));
  const command = new RemoveSilenceCommand({ trackId, elementId: 'talk', keptRanges });
  const captions = lines.map(({ text, start }) => ({ text, startTime: start, duration: 2 }));
  return {
    pauses: await timeOf(() => editor.command.execute({ command })),
    captions: await timeOf(() => insertCaptionChunksAsTextTrack({ editor, captions })),
  };
}

async function measureSplit() {
  const draw: typeof drawNumber = (context, frame) => drawNumber(context, frame % 90 < 45 ? frame : ~frame);
  const mediaFile = await filmFile({ frames: 600, width: 1920, height: 1080, draw });
  const element = clip('film', { from: 0, to: 20 });
  const { editor } = await editorWith(element);
  editor.media.setAssets({ assets: [asset({ file: mediaFile })] });
  const decode = await timeOf(async () => {
    const track = await new Input({
      source: new BlobSource(mediaFile),
      formats: ALL_FORMATS,
    }).getPrimaryVideoTrack();
    for await (const sample of track ? new VideoSampleSink(track).samples() : []) sample.close();
  });
  // The development server would answer for the missing model with a page.
  window.fetch = async () => new Response(null, { status: 404 });
  let longestTask = 0;
  new PerformanceObserver((tasks) => {
    longestTask = Math.max(longestTask, ...tasks.getEntries().map(({ duration }) => duration));
  }).observe({ type: 'longtask' });
  const split = await timeOf(() => runSceneSplit({ editor, element, mediaFile }));
  if (!editor.command.canUndo()) throw new Error('The film was not split');
  await new Promise(requestAnimationFrame);
  return { decode, split, longestTask };
}

export default async function run(): Promise<Figures> {
  const energy = many(14_400, (index) => ({ time: index / 2, level: random() }));
  const highlights = await timeOf(() => findShortSegments({ cues: lines, totalSeconds: 7200, energy }));
  return { highlights, ...(await measureEdits()), ...(await measureSplit()) };
}
