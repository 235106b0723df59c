import { join } from 'node:path';
import { test } from 'vitest';
import { printFigure } from '../apps/web/testing/bench.ts';
import { stamp } from '../service/src/base/time.ts';
import { VIDEO_ARGUMENTS } from '../service/src/media/video.ts';
import { Database } from '../service/src/store/database.ts';
import { film, formOf, madeBy } from '../service/testing/media.ts';
import { builtSchool, medianOf, pageOf, scriptPerKey, timeOf } from './studio-bench.ts';

function fillRecords(dataFolder: string): void {
  const db = new Database(join(dataFolder, 'records.db'));
  db.transaction(() => {
    for (let index = 0; index < 100_000; index++) {
      const call = {
        user_id: 'kim',
        role: 'user',
        model_id: `model-${index % 8}`,
        credits: 6,
        cost_usd: 0.04,
      };
      db.insert('calls', {
        ...call,
        error: index % 50 ? null : '실패',
        created_at: stamp((index - 100_000) * 20_000),
      });
    }
    for (let index = 0; index < 2000; index++)
      db.insert('messages', {
        room: 1,
        sender_id: index % 3 ? 'kim' : 'boss',
        body: `내일 수업 자료 ${index}번이에요`,
        created_at: stamp(),
      });
  });
  db.close();
}

test('converting, messages and reports', async () => {
  const { boss, dataFolder, origin } = await builtSchool();
  const files = { 'in.mov': film('in.mov', { size: '1280x720', seconds: 5 }) };
  const bare = await timeOf(3, () =>
    madeBy(`ffmpeg -v error -i in.mov ${VIDEO_ARGUMENTS.mp4}`, 'out.mp4', files),
  );
  const converted = await timeOf(3, () => boss.does('POST /tools/video/convert', formOf(files, 'mp4')));
  printFigure(`A film to MP4 (the bare program: ${Math.round(bare)} ms)`, converted, 1.2 * bare + 200);

  await boss.does('POST /messages/rooms', { user_ids: ['kim'] });
  fillRecords(dataFolder);
  printFigure(
    'The cost report over 100,000 calls',
    await timeOf(5, () => boss.does('GET /credits/cost-report')),
    300,
  );

  const page = await pageOf(boss);
  const opening = await medianOf(5, async () => {
    await page.goto(`${origin}/mail?embed=1`);
    return page.locator('nav button').evaluate(async (room: HTMLElement) => {
      const start = performance.now();
      room.click();
      while (!document.querySelector('li')) await new Promise(requestAnimationFrame);
      await new Promise(requestAnimationFrame);
      return performance.now() - start;
    });
  });
  printFigure('A room of 2,000 messages opens', opening, 500);
  printFigure('Script for a key there', await scriptPerKey(page), 8);
});
