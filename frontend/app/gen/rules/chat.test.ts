import { expect, test } from 'vitest';
import type { Generation, Model } from '../../../lib/api/index.ts';
import { type Chat, type ChatMessage, transcriptPrompt } from '../../../lib/chat/transcript.ts';
import { chatAfter, cheapestModel, turnsToFold, withoutItems, withoutPair } from './chat.ts';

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

/** A page's chat, and what the library keeps of it. Each letter is a long question; "-a" takes out "a" and its answer. */
function talk(...steps: string[]) {
  const items: Generation[] = [];
  let chat: Chat = { messages: [], summary: undefined };
  for (const step of steps) {
    if (step.startsWith('-')) {
      const index = chat.messages.findIndex(({ content }) => content.startsWith(step.slice(1)));
      chat = withoutPair(chat, index);
      continue;
    }
    const question: ChatMessage = { role: 'user', content: step.padEnd(1000, '.') };
    const folded = turnsToFold(chat, question).length;
    if (folded > 0) chat.summary = { text: `~${step}`, upto: (chat.summary?.upto ?? 0) + folded };
    const prompt = transcriptPrompt([...chat.messages, question], chat.summary);
    items.push({ id: items.length + 1, prompt, outputs: [`${step}!`] } as Generation);
    chat.messages = [...chat.messages, question, { role: 'assistant', content: `${step}!` }];
  }
  return { chat, items };
}
const wordsOf = ({ messages }: Chat) => messages.map(({ content }) => content.replace(/\.+$/, '')).join(' ');
const reopened = (items: Generation[]) => items.reduce(chatAfter, { messages: [], summary: undefined });

test('a long chat comes back whole, without what was taken out, and goes on as it would have', () => {
  const { chat, items } = talk(...'abcdefghij', '-a', '-i', 'k', 'l');
  const back = withoutItems(reopened(items), (item) => item === 1);
  expect(wordsOf(back)).toBe('b b! c c! d d! e e! f f! g g! h h! j j! k k! l l!');
  expect(wordsOf(back)).toBe(wordsOf(chat));
  expect(back.summary).toEqual(chat.summary);
});

test("a workflow's node that is run anew begins a new chat", () => {
  const items = [talk(...'abcdefghij'), talk('k')].flatMap((one) => one.items);
  expect(wordsOf(reopened(items))).toBe('k k!');
});

test('of two equal questions, the one that was not taken out stays', () => {
  const asked = ['계속', '계속 a 계속', '계속 b 끝'].map((texts, index) => ({
    id: index + 1,
    prompt: transcriptPrompt(
      texts.split(' ').map((content, place) => ({ role: place % 2 ? 'assistant' : 'user', content })),
    ),
    outputs: ['abc'[index]],
  }));
  const back = withoutItems(reopened(asked as Generation[]), (item) => item === 1);
  expect(wordsOf(back)).toBe('계속 b 끝 c');
});
