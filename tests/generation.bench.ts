import { join } from 'node:path';
import { test } from 'vitest';
import { printFigure } from '../apps/web/testing/bench.ts';
import { type ChatMessage, formatTurn } from '../frontend/lib/chat/transcript.ts';
import { Database } from '../service/src/store/database.ts';
import { builtSchool, medianOf, openBy, pageOf, scriptPerKey, timeOf } from './studio-bench.ts';

const ANSWER =
  '## 광합성\n식물은 **빛**으로 양분을 만들어요.\n- 물\n- 이산화탄소\n\n| 재료 | 어디서 |\n|---|---|\n| 물 | 뿌리 |';

/** Copies the one item there is to 10,000, and adds a chat of 200 answers. */
function fillLibrary(dataFolder: string): void {
  const db = new Database(join(dataFolder, 'records.db'));
  const { id: _, ...item } = db.get<Record<string, string>>('SELECT * FROM items') ?? {};
  const pair: ChatMessage[] = [
    { role: 'user', content: '광합성이 뭐예요?' },
    { role: 'assistant', content: ANSWER },
  ];
  const prompt = Array(200).fill(pair).flat().map(formatTurn).join('\n');
  db.transaction(() => {
    db.insert('items', {
      ...item,
      modality: 'text',
      session_id: 's_chat',
      prompt,
      outputs: JSON.stringify([ANSWER]),
    });
    for (let index = 0; index < 10_000; index++) db.insert('items', { ...item, session_id: `s_${index}` });
  });
  db.close();
}

test('generating, and the library', async () => {
  const { boss, dataFolder, origin } = await builtSchool();
  const generate = (model: string, params: object) => () =>
    boss.generate(model, { prompt: '고양이 한 마리', ...params });
  printFigure('A sample picture', await timeOf(5, generate('sample-image', {})), 300);
  printFigure('5 s of sample video', await timeOf(3, generate('sample-video', { duration: 5 })), 3000);
  fillLibrary(dataFolder);
  printFigure('The service lists a page of 10,000 items', await timeOf(21, () => boss.items('limit=24')), 20);

  const page = await pageOf(boss);
  await page.goto(`${origin}/studio/audio`);
  await page.frameLocator('iframe:visible').getByRole('textbox').waitFor();
  for (const [name, tool, sight] of [
    ['A tool is usable after its button', 'text', 'textarea'],
    ["The library's first page, of 10,000 items", 'library', 'article'],
  ] as const) {
    const figure = await medianOf(7, async () => {
      const time = await openBy(page, `nav a[href="/studio/${tool}"]`, sight);
      await openBy(page, 'nav a[href="/studio/audio"]', 'textarea');
      return time;
    });
    printFigure(name, figure, 300);
  }

  await page.goto(`${origin}/studio/text?rsid=s_chat`);
  await page.frameLocator('iframe:visible').getByRole('table').nth(199).waitFor();
  await page.frameLocator('iframe:visible').getByRole('textbox').click();
  printFigure('Script for a key in a chat of 200 answers', await scriptPerKey(page), 8);
});
