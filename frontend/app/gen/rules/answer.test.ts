import { expect, test } from 'vitest';
import { type Block, type Inline, parseAnswer } from './answer.ts';

const words = (inlines: Inline[]) =>
  inlines.map((inline) => (inline.kind === 'text' ? inline.text : `${inline.kind}(${inline.text})`)).join('');

/** A block in one line. */
function sketch(block: Block): string {
  if (block.kind === 'line') return words(block.inlines);
  if (block.kind === 'heading') return `h${block.level}(${words(block.inlines)})`;
  if (block.kind === 'list') return `list${block.start ?? ''}(${block.items.map(sketch)})`;
  if (block.kind === 'quote') return `quote(${block.lines.map(sketch)})`;
  if (block.kind === 'table')
    return `table(${block.head?.map(words) ?? ''} / ${block.rows.map((row) => row.map(words)).join(';')})`;
  return block.kind === 'rule' ? 'rule' : `${block.kind}(${block.text})`;
}

const passage = '가'.repeat(20);

test.each([
  ['```js\nlet a\n```', ['code(let a)']],
  ['```two words\nb```', ['code(two words\nb)']],
  ['앞\n```\n# 끝까지', ['앞', 'code(# 끝까지)']],
  ['    a\n      b\n    - c', ['code(a\n  b)', 'list(c)']],
  ['| a | **b** |\n|:--|--:|\n| 1 | 2 |', ['table(a,bold(b) / 1,2)']],
  ['| a | b |', ['table( / a,b)']],
  ['3) 셋\n4. 넷\n• 점\n\n0. 영', ['list3(셋,넷)', 'list(점)', '', 'list1(영)']],
  ['---\n## 제목\n##### 글', ['rule', 'h2(제목)', '##### 글']],
  [`> 인용\n>"${passage}"`, [`quote(인용,prompt(${passage}))`]],
  [` "${passage}".`, [`prompt(${passage})`]],
  [`예: "${passage.slice(1)}"`, [`예: "${passage.slice(1)}"`]],
  [`예: "**굵게** ${passage}" 끝`, [`예: "bold(굵게) ${passage}"copy(**굵게** ${passage}) 끝`]],
  ['[집](https://a.kr) (http://b.kr/x) `c`', ['link(집) (link(http://b.kr/x)) code(c)']],
  ['[눌러](javascript:alert`1`) <img src=x>', ['눌러 <img src=x>']],
])('the answer %j is read', (text, blocks) => {
  expect(parseAnswer(text).map(sketch)).toEqual(blocks);
});
