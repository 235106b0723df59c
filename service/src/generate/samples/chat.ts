/*
 * Answers a chat with Markdown that quotes the last question and lists the sizes of what arrived.
 */
import { abridged } from '../../base/text.ts';
import { type Order, SAMPLE_MARK, type SampleModel } from '../model.ts';

/** Quotes the last question of a transcript, or a plain prompt, and says what was sent. */
function describe({ prompt, pictures }: Order): string {
  // The closing label must go first: trimmed, it has no space after it, so the split would leave
  // it inside the last question. The lookahead keeps labels on their turns, by which questions are
  // found.
  const turns = prompt
    .trimEnd()
    .replace(/어시스턴트:$/, '')
    .split(/(?:^|\n\n)(?=(?:사용자|어시스턴트): )/);
  const questions = turns.filter((turn) => turn.startsWith('사용자: '));
  // A prompt without labels has no questions, so the whole of it is quoted and counted as one.
  const question = (questions.at(-1) ?? prompt).replace(/^사용자: /, '').trim();
  return [
    ...abridged(question, 400)
      .split('\n')
      .map((line) => `> ${line}`),
    '',
    `**${SAMPLE_MARK}** — 실제 모델이 연결되면 여기에 답변이 나와요. 지금은 받은 내용만 알려 드려요.`,
    '',
    `- 지금까지의 질문: ${Math.max(1, questions.length)}개`,
    `- 이전 대화 요약: ${prompt.startsWith('[이전 대화 요약]') ? '있음' : '없음'}`,
    '',
    '| 받은 것 | 크기 |',
    '|---|---|',
    `| 마지막 질문 | ${question.length}자 |`,
    `| 프롬프트 전체 | ${prompt.length}자 |`,
    ...pictures('images').map(({ width, height }, index) => `| 이미지 ${index + 1} | ${width}×${height} |`),
  ].join('\n');
}

export const chat: SampleModel = {
  id: 'sample-chat',
  name: '샘플 · 채팅',
  modality: 'text',
  takes: ['prompt'],
  unit: '회',
  usd: 0.005,
  make: async (order) => describe(order),
};
