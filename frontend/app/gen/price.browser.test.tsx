import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { wait } from '../../lib/api/request.ts';
import { doneJob, libraryItem, openWorkspace, pageOf, queryOf } from '../../testing/workspace.tsx';

test('the price is that of all pictures', async () => {
  const controls = [{ key: 'count', type: 'int', label: '장수' }];
  const models = [{ id: 'paint', name: '그림', capabilities: ['prompt', 'count'] }];
  openWorkspace('embed=image&mdl=paint&prompt=x', {
    'GET /models': () => ({ controls, models }),
    'GET /models/estimate': ({ path }) => ({ credits: 6 * Number(queryOf(path).count ?? 1), exact: true }),
  });
  await page.getByRole('button', { name: '+', exact: true }).click();
  await expect.element(page.getByText('12 크레딧').first()).toBeVisible();
});

test('the price of a question is shown with that of the summary before it, also when other windows made that due', async () => {
  const prices = { seeing: 3, cheap: 1 };
  const models = Object.entries(prices).map(([id, credits]) => ({
    ...{ id, name: id, capabilities: ['prompt'], credits },
  }));
  const turn = (id: number, length: number) =>
    libraryItem(id, {
      modality: 'text',
      model_id: 'seeing',
      session_id: 's_a',
      prompt: `사용자: ${'가'.repeat(length)}\n\n어시스턴트:`,
      outputs: ['답'],
    });
  const items = [turn(1, 4000)];
  const { jobs } = openWorkspace('embed=text&rsid=s_a', {
    'GET /models': () => ({ models }),
    'GET /models/estimate': ({ path }) => ({
      credits: prices[queryOf(path).model_id as 'cheap'],
      exact: true,
    }),
    'GET /generations': ({ path }) => pageOf(items, path),
    'POST /generate/jobs': () => doneJob('답'),
  });
  const box = page.getByRole('textbox', { name: '프롬프트' });
  const price = page.getByTitle('차감됩니다');
  await expect.element(price).toHaveTextContent('3 크레딧');
  await box.fill('나'.repeat(4000));
  await expect.element(price).toHaveTextContent('4 크레딧');
  await box.fill('짧은 질문');
  await expect.element(price).toHaveTextContent('3 크레딧');

  items.push(turn(2, 7490));
  await userEvent.keyboard('{Enter}');
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('가격이 3 크레딧에서 4 크레딧으로 올랐어요');
  await expect.element(price).toHaveTextContent('4 크레딧');
  expect(jobs()).toEqual([]);
  await wait(500); // a hurried press agrees to nothing
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => jobs().map(({ model_id }) => model_id)).toEqual(['cheap', 'seeing']);
});
