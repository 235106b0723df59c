import { expect, test } from 'vitest';
import type { Model } from '../../../lib/api/index.ts';
import type { ChatMessage } from '../../../lib/chat/transcript.ts';
import { cheapestModel, withoutPair } from './chat.ts';

const messages = [...'QaRbS'].map(
  (content, index): ChatMessage => ({ role: index % 2 ? 'assistant' : 'user', content }),
);

test.each([
  [0, 2, 'RbS', 0],
  [1, 3, 'RbS', 1],
  [2, 3, 'QaS', 2],
  [3, 2, 'QaS', 2],
  [4, 2, 'QaRb', 2],
])('deleting message %i with %i folded leaves %s with %i folded', (index, upto, left, folded) => {
  const chat = withoutPair({ messages, summary: { text: '요약', upto } }, index);
  expect([chat.messages.map(({ content }) => content).join(''), chat.summary?.upto]).toEqual([left, folded]);
});

test('the cheapest model summarises', () => {
  const cheapest = (...prices: Partial<Model>[]) =>
    cheapestModel(prices.map((price, index) => ({ id: `${index}`, name: '', capabilities: [], ...price })))
      ?.id;
  expect(cheapest({}, { credits: 2 }, { credits: 2 })).toBe('1');
  expect(cheapest({ unit_cost_usd: 2 }, {}, { unit_cost_usd: 1 })).toBe('2');
});
