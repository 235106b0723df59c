import { expect, test } from 'vitest';
import type { Model } from '../../../lib/api/index.ts';
import { textAttachment } from './attachments.ts';
import { continuePrompt, insertMention, mentionQuery, newPart, resolveMentions } from './prompt.ts';

const model: Model = { id: 'm', name: 'M', capabilities: ['prompt'] };
const draft = { controls: [], model, mediaText: undefined, lastPrompt: '고양이 한 마리' };
const long = '나'.repeat(3992);

test.each([
  ['carries the prompt before', { prompt: ' 밤으로 ' }, '고양이 한 마리\n\n밤으로'],
  ['is alone at first', { prompt: '밤으로', lastPrompt: '' }, '밤으로'],
  ['that begins with the one before is kept', { prompt: '고양이 한 마리 더' }, '고양이 한 마리 더'],
  ['that ends the one before adds nothing', { prompt: '한 마리' }, '고양이 한 마리'],
  ['keeps the new words when room is short', { prompt: long }, `고양이 한 \n\n${long}`],
  [
    'priced by letters carries nothing',
    { prompt: '안녕', model: { ...model, cost_unit: 'char' as const } },
    '안녕',
  ],
  ['that mentions a picture carries nothing', { prompt: '(@이미지1) 처럼' }, '(@이미지1) 처럼'],
  ['that mentions another name carries on', { prompt: '@철수' }, '고양이 한 마리\n\n@철수'],
  [
    'ends with its document',
    { prompt: '읽어', lastPrompt: '', mediaText: textAttachment('본문', 'a') },
    '읽어\n\n본문',
  ],
  [
    "is cut to the model's own limit",
    {
      prompt: '가나다라',
      controls: [{ key: 'prompt', type: 'text', label: '', max: 100 }],
      model: { ...model, ctl: { prompt: { max: 3 } } },
    },
    '가나다',
  ],
])('a prompt %s', (_, changes, sent) => {
  expect(continuePrompt({ ...draft, ...changes }, ['이미지1'])).toBe(sent);
});

test('mentions become positions in the list as it is now', () => {
  expect(resolveMentions('@이미지3 에 「@이미지2」, a@이미지2 @이미지1', ['이미지2', '이미지3'])).toBe(
    '참고 이미지 2번 에 「참고 이미지 1번」, a@이미지2 @이미지1',
  );
});

test('a mention is offered after a boundary only, and replaces what was typed of it', () => {
  const queries = ['@', '보고 (@이미', 'a@', '@이미지1 '].map((text) => mentionQuery(text, text.length));
  expect(queries).toEqual(['', '이미', undefined, undefined]);
  expect(insertMention('앞 @이뒤', 4, '이미지2')).toEqual({ text: '앞 @이미지2 뒤', caret: 8 });
  expect(insertMention('@a 앞', 4, '이미지2').text).toBe('@a 앞@이미지2 ');
});

test('a record shows only what its prompt adds', () => {
  expect([newPart('가\n\n나', '가'), newPart('가', '가'), newPart('나', '가')]).toEqual(['나', '가', '나']);
});
