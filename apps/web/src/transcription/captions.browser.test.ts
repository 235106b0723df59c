import { expect, test } from 'vitest';
import { editorWith, seconds } from '../../testing/editor.ts';
import { buildCaptionChunks, type CaptionChunk } from './caption-chunks.ts';
import { insertCaptionChunksAsTextTrack } from './insert-captions.ts';
import { buildSubtitleTextElement } from './subtitle-element.ts';

const canvasSize = { width: 1920, height: 1080 };
const build = (caption: Partial<CaptionChunk>) =>
  buildSubtitleTextElement({
    index: 0,
    caption: { text: 'x', startTime: 0, duration: 1, ...caption },
    canvasSize,
  });

test.for([
  {
    it: 'shares a segment among its words',
    segments: [{ text: ' a b c  d e ', start: 0, end: 5 }],
    expected: [
      ['a b c', 0, 3],
      ['d e', 3, 2],
    ],
  },
  {
    it: 'leaves short words long enough to read, and puts the next one off',
    segments: [
      { text: 'a b', start: 0, end: 0.5 },
      { text: '  ', start: 0.5, end: 0.6 },
      { text: 'c', start: 0.6, end: 2.6 },
    ],
    expected: [
      ['a b', 0, 0.8],
      ['c', 0.8, 2],
    ],
  },
  {
    it: 'knows segments without a length',
    segments: [{ text: 'a b c d', start: 1, end: 1 }],
    expected: [
      ['a b c', 1, 0.8],
      ['d', 1.8, 0.8],
    ],
  },
])('speech as captions: $it', ({ segments, expected }) => {
  const captions = buildCaptionChunks({ segments });
  expect(captions.map(({ text, startTime, duration }) => [text, startTime, duration])).toEqual(expected);
});

test('a caption stands in the middle of the lower edge and breaks between words', () => {
  const { params } = build({ text: 'word '.repeat(30) });
  const lines = String(params.content).split('\n');
  expect(lines.length).toBeGreaterThan(1);
  expect(lines.join(' ')).toBe('word '.repeat(30).trim());
  expect(params).toMatchObject({ fontSize: 5, fontWeight: 'bold', 'transform.positionX': 0 });
  // The size of a line is 5 ÷ 90 of the height × 1.2; the margin is 5 %.
  expect(params['transform.positionY']).toBeCloseTo(540 - 54 - (lines.length * 72) / 2);
  const long = 'w'.repeat(200);
  expect(build({ text: `a\r\n\n${long} b` }).params.content).toBe(`a\n\n${long}\nb`);
});

test('Japanese, which has no blanks, breaks between its characters; Korean words stay whole', () => {
  const text = '今日は、「コーヒー」を飲んだ。'.repeat(9);
  const lines = String(build({ text }).params.content).split('\n');
  expect(lines.length).toBeGreaterThan(2);
  expect(lines.join('')).toBe(text);
  expect(lines.filter((line) => /^[、。」ー]|「$/.test(line))).toEqual([]);
  expect(build({ text: '가'.repeat(99) }).params.content).toBe('가'.repeat(99));
});

test('a caption of a subtitle file keeps its look and margins', () => {
  const { params } = build({
    style: {
      fontSizeRatioOfPlayHeight: 0.05,
      textAlign: 'left',
      placement: { verticalAlign: 'top', marginLeftRatio: 0.1, marginVerticalRatio: 0 },
    },
  });
  expect(params).toMatchObject({ fontSize: 4.5, textAlign: 'left' });
  expect(params['transform.positionX']).toBeCloseTo(192 - 960);
  expect(params['transform.positionY']).toBeCloseTo(-540 + (54 * 1.2) / 2);
});

test('captions that touch do so to the tick', () => {
  const seventh = 1 / 7;
  const [first, second] = [3, 4].map((count) => build({ startTime: count * seventh, duration: seventh }));
  expect((first?.startTime ?? 0) + (first?.duration ?? 0)).toBe(second?.startTime);
});

test('captions come as one track on top, and go with one undo', async () => {
  const { editor } = await editorWith();
  const getOverlay = () => editor.scenes.getActiveScene().tracks.overlay;
  const captions = ['a', 'b', 'c'].map((text, index) => ({ text, startTime: index, duration: 1 }));
  expect(insertCaptionChunksAsTextTrack({ editor, captions: [] })).toBeNull();
  const trackId = insertCaptionChunksAsTextTrack({ editor, captions });
  expect(getOverlay()[0]?.id).toBe(trackId);
  expect(getOverlay()[0]?.elements.map(({ name, startTime }) => [name, startTime])).toEqual([
    ['Caption 1', 0],
    ['Caption 2', seconds(1)],
    ['Caption 3', seconds(2)],
  ]);
  editor.command.undo();
  expect(getOverlay()).toEqual([]);
});
