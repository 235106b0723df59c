import { expect, test } from 'vitest';
import { type ChatMessage, foldEnd, formatTurn, parseTranscript, transcriptPrompt } from './transcript.ts';

const user = (content: string, more = {}): ChatMessage => ({ role: 'user', content, ...more });
const assistant = (content: string): ChatMessage => ({ role: 'assistant', content });

/** A question whose whole turn has that length. */
const turnOf = (length: number) => user('가'.repeat(length - '사용자: \n'.length));

test.each([
  [user('질문'), '사용자: 질문\n'],
  [user('요약해', { fileName: 'a.txt', fileText: '본문' }), '사용자: [첨부 파일: a.txt]\n본문\n\n요약해\n'],
  [
    user('봐', { attach: ['https://x/1', 'https://x/2'] }),
    '사용자: [이미지 2장 첨부: https://x/1 https://x/2]\n봐\n',
  ],
  [user('봐', { attach: ['https://x/1', 'data:image/png,'] }), '사용자: [이미지 2장 첨부]\n봐\n'],
])('a turn is written with its attachments first: %j', (message, turn) => {
  expect(formatTurn(message)).toBe(turn);
});

test('the prompt is the summary, the unfolded turns and the cue', () => {
  const messages = [user('하나'), assistant('둘'), user('셋'), assistant('넷'), user('다섯')];
  expect(transcriptPrompt(messages, { text: '요약', upto: 2 })).toBe(
    '[이전 대화 요약]\n요약\n\n사용자: 셋\n\n어시스턴트: 넷\n\n사용자: 다섯\n\n어시스턴트:',
  );
});

test('the newest message is sent however long it is, and all before it are folded', () => {
  const messages = [user('하나'), assistant('둘'), turnOf(9000)];
  expect(transcriptPrompt(messages)).toBe(`${formatTurn(turnOf(9000))}\n어시스턴트:`);
  expect(foldEnd(messages)).toBe(2);
});

test('the fold counts the line between turns, the prompt does not', () => {
  const full = [turnOf(3750), turnOf(3750)];
  expect(transcriptPrompt(full).match(/사용자/g)).toHaveLength(2);
  expect(foldEnd(full)).toBe(1);
  expect(foldEnd([turnOf(3749), turnOf(3749)])).toBe(0);
  expect(transcriptPrompt([turnOf(3751), turnOf(3750)]).match(/사용자/g)).toHaveLength(1);
});

test('a stored chat comes back with its summary, its paragraphs and its pictures', () => {
  const messages = [user('이건?', { attach: ['https://x/1'] }), assistant('첫째\n\n둘째'), user('고마워')];
  const summary = { text: '앞\n\n뒤', upto: 0 };
  expect(parseTranscript({ prompt: transcriptPrompt(messages, summary), outputs: ['천만에요'] })).toEqual({
    messages: [...messages, assistant('천만에요')],
    summary,
  });
});

test.each([
  ['그냥 글', '답', [user('그냥 글'), assistant('답')]],
  ['저장한 글', '저장한 글', [user('저장한 글')]],
  ['사용자: [이미지 1장 첨부]\n봐\n\n어시스턴트:', '', [user('[이미지 1장 첨부]\n봐')]],
])('the stored prompt %j is read', (prompt, output, messages) => {
  expect(parseTranscript({ prompt, outputs: [output] })).toEqual({ messages, summary: undefined });
});
