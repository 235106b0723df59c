import { expect, test } from 'vitest';
import type { NodeChat } from '../../../lib/api/index.ts';
import { withEarlierTurns } from './results.ts';

const chat = (...contents: string[]): NodeChat =>
  contents.map((content, index) => ({ role: index % 2 === 0 ? 'user' : 'assistant', content }));
const known = chat('산', '산이에요', '강', '강이에요');

test.each([
  ['the newest turns go on from what is known', chat('강', '강이에요', '들', '들이에요'), 6],
  ['what is known already is not said twice', known.slice(1), 4],
  ['a transcript that holds all is taken as it is', [...known, ...chat('들', '들이에요')], 6],
  ['a chat begun anew replaces the old one', chat('강', '강이에요'), 2],
  ['so does another chat', chat('바다', '바다예요', '섬', '섬이에요'), 4],
])('%s', (_, transcript, length) => {
  const whole = withEarlierTurns(known, transcript);
  expect(whole).toHaveLength(length);
  expect(whole.slice(-transcript.length)).toEqual(transcript);
});
