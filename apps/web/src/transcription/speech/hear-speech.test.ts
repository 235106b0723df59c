import { expect, test } from 'vitest';
import { hearSpeech } from './hear-speech.ts';
import { FRAMES_PER_SECOND } from './voice-detector.ts';

type Span = [start: number, end: number];
type Sentence = [text: string, start: number, end: number];

/** A sound of 200 s in which someone speaks at these seconds, and takes a breath after each ten. */
const speechAt = (...spans: Span[]) =>
  Float32Array.from({ length: 200 * FRAMES_PER_SECOND }, (_, frame) => {
    const time = frame / FRAMES_PER_SECOND;
    if (!spans.some(([start, end]) => time >= start && time < end)) return 0.1;
    return time % 10 < 0.2 ? 0.5 : 1;
  });

/** A word again and again, for as long as it takes to say, unless it is said in a shorter time. */
const say = (text: string, start: number, end: number, seconds = end - start): Sentence => [
  ` ${text}`.repeat((15 * seconds) / (text.length + 1)),
  start,
  end,
];

test.for<{ what: string; speech: Span[]; answers: Sentence[][]; windows: number[]; said: Sentence[] }>([
  {
    what: 'music is not heard, nor the moments in which it sounds like a voice',
    speech: [
      [20, 20.1],
      [70, 70.2],
    ],
    answers: [],
    windows: [],
    said: [],
  },
  {
    what: 'lines far apart are heard at once, and each stands where it was said',
    speech: [
      [20, 24],
      [60, 63],
      [110, 110.4],
    ],
    answers: [[say('A', 0.3, 3.8), say('B', 4.6, 10.2), say('C', 12.2, Infinity, 1)]],
    windows: [13.2],
    said: [
      ['A', 20, 23.5],
      ['B', 59.7, 63.3],
      ['C', 109.7, 110.7],
    ],
  },
  {
    what: 'what is said before and after long pauses stands there, though the model wrote it as one sentence',
    speech: [
      [20, 21],
      [60, 61.4],
      [110, 113],
    ],
    answers: [[['Now we add a little flour and stir it slowly', 0, Infinity]]],
    windows: [11.2],
    said: [
      ['Now we add', 19.7, 21.3],
      ['a little flour', 59.7, 61.7],
      ['and stir it slowly', 109.7, 113.3],
    ],
  },
  {
    what: 'a window ends with a long pause, and a short one parts no sentence',
    speech: [
      [10, 20],
      [21, 30],
      [33, 35],
      [36, 45],
    ],
    answers: [[say('A', 0, 20.7)], [say('B', 0, 12.7)]],
    windows: [20.7, 12.7],
    said: [
      ['A', 9.7, 30.3],
      ['B', 32.7, 45.3],
    ],
  },
  {
    what: 'who speaks without a pause is cut where he takes a breath',
    speech: [[1, 49]],
    answers: [[say('A', 0, 19.4)], [say('B', 0, 29.2)]],
    windows: [19.4, 29.2],
    said: [
      ['A', 0.7, 20.1],
      ['B', 20.1, 49.3],
    ],
  },
  {
    what: 'speech without a caption is heard again by itself',
    speech: [
      [10, 14],
      [15, 18],
      [19, 23],
    ],
    answers: [[say('A', 0, 4.6), say('C', 9.2, 13.8)], [say('B', 0, 3.6)]],
    windows: [13.8, 3.6],
    said: [
      ['A', 9.7, 14.3],
      ['B', 14.7, 18.3],
      ['C', 18.7, 23.3],
    ],
  },
  {
    what: 'what was missed before and after a sentence does not reach over it',
    speech: [
      [10, 13],
      [20, 28],
      [40, 43],
    ],
    answers: [[say('B', 5.6, 14.2)], [['Come in and sit down', 0, 9.2]]],
    windows: [19.8, 9.2],
    said: [
      ['Come in and', 9.7, 13.3],
      ['B', 19.7, 28.3],
      ['sit down', 39.7, 43.3],
    ],
  },
  {
    what: 'a sentence that was given the time of the next one is heard again with it',
    speech: [
      [10, 13],
      [14, 18],
      [30, 38],
      [50, 58],
    ],
    answers: [
      [say('A', 0, 8.7, 3), say('C', 10.7, 19.3), say('D', 21.3, 29.9)],
      [say('A', 0, 3.6), say('B', 4.1, 8.7)],
    ],
    windows: [29.9, 8.7],
    said: [
      ['A', 9.7, 13.3],
      ['B', 13.7, 18.3],
      ['C', 29.7, 38.3],
      ['D', 49.7, 58.3],
    ],
  },
  {
    what: 'a sentence that was said slowly stays',
    speech: [
      [10, 18],
      [30, 38],
      [50, 58],
    ],
    answers: [[say('A', 0, 8.6, 3), say('B', 10.6, 19.2), say('C', 21.2, 29.8)], [say('Ah', 0, 2)]],
    windows: [29.8, 8.6],
    said: [
      ['A', 9.7, 18.3],
      ['B', 29.7, 38.3],
      ['C', 49.7, 58.3],
    ],
  },
])('$what', async ({ speech, answers, windows, said }) => {
  const asked: number[] = [];
  const round = (seconds: number) => Number(seconds.toFixed(1));
  const heard = await hearSpeech({
    audio: new Float32Array(200 * 16000),
    odds: speechAt(...speech),
    onProgress: () => {},
    hear: async ({ length }) => {
      const answer = answers[asked.push(round(length / 16000)) - 1] ?? [];
      return answer.map(([text, start, end]) => ({ text, start, end }));
    },
  });
  expect(asked).toEqual(windows);
  const wordsOf = (text: string) => [...new Set(text.trim().split(' '))].join(' ');
  expect(heard.map(({ text, start, end }) => [wordsOf(text), round(start), round(end)])).toEqual(said);
});
