import { expect, test } from 'vitest';
import type { NodeChat } from '../../../lib/api/index.ts';
import type { CanvasNode } from './nodes.ts';
import { mergeStored, withEarlierTurns } from './results.ts';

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

type Side = [value: string, node?: Partial<CanvasNode>];

test.each<[string, Side, Side, string]>([
  ['what another window told the node later is taken', ['산', { told: 1 }], ['강', { told: 2 }], '강'],
  ['what it told it before is not', ['산', { told: 3 }], ['강', { told: 2 }], '산'],
  ['an empty node takes what is there', [''], ['강'], '강'],
  ['one that was edited here stays empty', ['', { since: 'b' }], ['강', { told: 2 }], ''],
  ['other words there bring no result', ['산'], ['강', { told: 2, prompt: '들', since: 'b' }], '산'],
  ['an import there comes with its mark', ['산'], ['강', { told: 2, since: 'b' }], '강'],
  ['what was cleared there stays here', ['산'], ['', { since: 'b' }], '산'],
])('%s', (_, [own, here], [theirs, there], wanted) => {
  const node: CanvasNode = { id: 'n1', type: 'image', prompt: '', x: 0, y: 0 };
  const page = { nodes: [{ ...node, ...here }], outputs: { n1: own }, chats: {}, states: {} };
  const stored = { graph: { nodes: [{ ...node, ...there }] }, outputs: { n1: theirs } };
  expect(mergeStored([node], page, stored).outputs.n1).toBe(wanted);
});
