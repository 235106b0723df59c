import { expect, test } from 'vitest';
import { type Answer, hearInWindows } from './windows.ts';

const RATE = 16000;
type Span = [start: number, end: number];
type Sentence = [text: string, start: number, end?: number];

/** A quiet room in which someone speaks softly at these seconds. */
function room(seconds: number, ...speech: Span[]): Float32Array {
  const audio = new Float32Array(seconds * RATE).fill(0.001);
  for (const [start, end] of speech)
    for (let at = start * RATE; at < end * RATE; at++) audio[at] = at % 3200 < 1600 ? 0.003 : 0.009;
  return audio;
}

/** The same with a fan. */
const hum = (audio: Float32Array) => audio.map((sample) => Math.hypot(sample, 0.0025));

/** Blanks make the texts as long as their sentences. */
const answer = (sentences: Sentence[], more: Partial<Answer> = {}): Answer => ({
  sentences: sentences.map(([text, start, end]) => ({
    text: more.words ? text : text.padEnd(300),
    start,
    end,
  })),
  isComplete: true,
  words: [],
  ...more,
});

/** What comes of a model's answers, and the windows that it was given for them. */
async function hear(audio: Float32Array, answers: Answer[]) {
  const windows: Span[] = [];
  const progress: number[] = [];
  const round = (seconds: number) => Number(seconds.toFixed(2));
  const { sentences, words } = await hearInWindows({
    audio,
    onProgress: (percent) => progress.push(percent),
    hear: async ({ byteOffset, length }) => {
      const start = byteOffset / audio.BYTES_PER_ELEMENT;
      windows.push([round(start / RATE), round((start + length) / RATE)]);
      return answers[windows.length - 1] ?? answer([]);
    },
  });
  const said = sentences.map(({ text, start, end }): Sentence => [text.trim(), round(start), round(end)]);
  return { windows, said, words: words.map(({ text }) => text), progress };
}

test.for<{ what: string; audio: Float32Array; answers?: Answer[]; windows: Span[]; said?: Sentence[] }>([
  { what: 'a quiet room is not heard', audio: room(40), windows: [] },
  {
    what: 'quiet before and between speech is skipped',
    audio: room(60, [8, 12], [50, 58]),
    answers: [answer([['A', 0.2, 4.4]]), answer([['B', 0.2, 8.6]])],
    windows: [
      [7.8, 37.8],
      [49.8, 60],
    ],
    said: [
      ['A', 8, 12.2],
      ['B', 50, 58.4],
    ],
  },
  {
    what: 'a window begins where the last whole sentence ended',
    audio: room(50, [0, 50]),
    answers: [
      answer([
        ['A', 0, 12],
        ['B', 12, 24],
        ['C…', 24],
      ]),
      answer([
        ['C', 0, 9],
        ['D', 9, 26],
      ]),
    ],
    windows: [
      [0, 30],
      [24, 50],
    ],
    said: [
      ['A', 0, 12],
      ['B', 12, 24],
      ['C', 24, 33],
      ['D', 33, 50],
    ],
  },
  {
    what: 'a sentence that ends with the window is heard again, unless it is the only one',
    audio: room(70, [0, 70]),
    answers: [
      answer([
        ['A', 0, 20],
        ['B…', 20, 29.5],
      ]),
      answer([['B', 0, 29.8]]),
      answer([['C', 0, 20.2]]),
    ],
    windows: [
      [0, 30],
      [20, 50],
      [49.8, 70],
    ],
    said: [
      ['A', 0, 20],
      ['B', 20, 49.8],
      ['C', 49.8, 70],
    ],
  },
  {
    what: 'a sentence without length is no reason to hear the long one behind it again',
    audio: room(40, [0, 40]),
    answers: [
      answer([
        ['A', 0, 0],
        ['B', 0, 29.5],
      ]),
      answer([['C', 0, 10.5]]),
    ],
    windows: [
      [0, 30],
      [29.5, 40],
    ],
    said: [
      ['A', 0, 0],
      ['B', 0, 29.5],
      ['C', 29.5, 40],
    ],
  },
  {
    what: 'where the model stops early it is asked again',
    audio: room(30, [0, 30]),
    answers: [answer([['A', 0, 8]]), answer([['B', 1, 22]])],
    windows: [
      [0, 30],
      [8, 30],
    ],
    said: [
      ['A', 0, 8],
      ['B', 9, 30],
    ],
  },
  {
    what: 'nothing is said after the end of the sound',
    audio: room(10, [0, 10]),
    answers: [
      answer([
        ['A', 0, 9.5],
        ['B', 10, 12],
        ['C', 12, 14],
      ]),
    ],
    windows: [[0, 10]],
    said: [['A', 0, 9.5]],
  },
  {
    what: 'the last sentence may break off with the sound',
    audio: room(10, [0, 10]),
    answers: [
      answer([
        ['A', 0, 6],
        ['B', 6],
      ]),
    ],
    windows: [[0, 10]],
    said: [
      ['A', 0, 6],
      ['B', 6, 10],
    ],
  },
  {
    what: 'of a model that repeats itself until it is stopped, nothing is kept',
    audio: room(12, [0, 12]),
    answers: [
      answer(
        [
          ['A', 0, 0],
          ['A', 0, 0],
          ['A', 0],
        ],
        { isComplete: false },
      ),
      answer([['B', 1, 7]]),
    ],
    windows: [
      [0, 12],
      [5, 12],
    ],
    said: [['B', 6, 12]],
  },
  {
    what: 'a sentence that comes again and again is none, and what follows is heard',
    audio: room(36, [0, 36]),
    answers: [
      answer([['A', 0, 4], ...[4, 10, 16, 22].map((start): Sentence => ['I see.', start, start + 6])]),
      answer([['B', 0, 32]]),
    ],
    windows: [
      [0, 30],
      [4, 34],
    ],
    said: [
      ['A', 0, 4],
      ['B', 4, 36],
    ],
  },
  {
    what: 'a sentence that people repeat is heard',
    audio: room(60, [0, 18], [40, 52]),
    answers: [
      answer([...[0, 3, 6, 9].map((start): Sentence => ['We can!', start, start + 3]), ['B', 12, 18]]),
      answer([0.2, 3.2, 6.2, 9.2].map((start): Sentence => ['We can!', start, start + 3])),
    ],
    windows: [
      [0, 30],
      [39.8, 60],
    ],
    said: [
      ...[0, 3, 6, 9].map((start): Sentence => ['We can!', start, start + 3]),
      ['B', 12, 18],
      ...[40, 43, 46, 49].map((start): Sentence => ['We can!', start, start + 3]),
    ],
  },
  {
    what: 'music, of which the model hears little, takes no more windows than it must',
    audio: room(70, [0, 70]),
    answers: [2, 2, 2, 2, 8].map((end) => answer([['♪', 0, end]])),
    windows: [
      [0, 30],
      [2, 32],
      [22, 52],
      [42, 70],
      [62, 70],
    ],
    said: [
      ['♪', 0, 2],
      ['♪', 2, 4],
      ['♪', 22, 24],
      ['♪', 42, 44],
      ['♪', 62, 70],
    ],
  },
  {
    what: 'single words far apart are all heard, even if the model stops at each pause',
    audio: room(32, [0, 1], [10, 11], [20, 21], [30, 31]),
    answers: ['A', 'B', 'C', 'D'].map((word) => answer([[word, 0, 1.2]])),
    windows: [
      [0, 30],
      [9.8, 32],
      [19.8, 32],
      [29.8, 32],
    ],
    said: [
      ['A', 0, 1.2],
      ['B', 9.8, 11],
      ['C', 19.8, 21],
      ['D', 29.8, 31],
    ],
  },
  {
    what: 'the rest of a word behind its sentence is not heard once more',
    audio: room(20, [0, 4.3]),
    answers: [answer([['A', 0, 4]])],
    windows: [[0, 20]],
    said: [['A', 0, 4]],
  },
  {
    what: 'a word before a pause is heard once more if its sentence was cut',
    audio: room(40, [0, 24.4], [25, 40]),
    answers: [
      answer([
        ['A', 0, 24],
        ['Yes, …', 24],
      ]),
      answer([['Yes, B', 0, 16]]),
    ],
    windows: [
      [0, 30],
      [24, 40],
    ],
    said: [
      ['A', 0, 24],
      ['Yes, B', 24, 40],
    ],
  },
  {
    what: 'a fan is not heard, but the voice over it',
    audio: hum(room(60, [10, 20], [50, 54])),
    answers: [answer([['A', 0.1, 10.1]]), answer([['B', 0.1, 4.1]])],
    windows: [
      [9.9, 39.9],
      [49.9, 60],
    ],
    said: [
      ['A', 10, 20],
      ['B', 50, 54],
    ],
  },
  { what: 'a single word is heard', audio: room(1, [0.5, 0.9]), windows: [[0.3, 1]] },
])('$what', async ({ audio, answers = [], windows, said = [] }) => {
  expect(await hear(audio, answers)).toMatchObject({ windows, said });
});

test('words go with their sentences', async () => {
  const words = [' Yes.', ' I', ' do.', ' And'].map((text, index) => ({
    text,
    start: index,
    end: index + 1,
  }));
  const first = answer(
    [
      [' Yes.', 0, 1],
      [' I do.', 1, 9],
      [' And', 9],
    ],
    { words },
  );
  expect(await hear(room(35, [0, 35]), [first])).toMatchObject({ words: [' Yes.', ' I', ' do.'] });
});

test('a sentence behind music begins when it is said, one before a pause with its window', async () => {
  const answers = ['Behind the music', 'Before the pause', 'Half understood'].map((text) => ({
    ...answer([]),
    sentences: [{ text, start: 0, end: 20 }],
  }));
  const audio = room(80, [0, 20], [30, 32], [50, 80]).fill(0, 54 * RATE, 54.5 * RATE);
  const { said } = await hear(audio, answers);
  expect(said).toEqual([
    ['Behind the music', 17.4, 20],
    ['Before the pause', 29.8, 49.8],
    ['Half understood', 49.8, 69.8],
  ]);
});
