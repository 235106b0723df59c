import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { serve } from '../../testing/service.ts';
import { show } from '../../testing/view.tsx';
import { MarketPage } from './market-page.tsx';

const workflow = (name: string, more: object = {}) => ({
  id: 'wf_a',
  name,
  description: '',
  builtin: true,
  category: 'video',
  graph: { nodes: [{ id: 'n1', type: 'video', prompt: 'sunrise' }] },
  ...more,
});

function openMarket(workflows: object[], estimate: object | number = 500) {
  const address = location.href;
  history.replaceState(null, '', '?embed=1');
  const { asked } = serve({
    'GET /workflows': () => workflows,
    'GET /workflows/wf_a/estimate': () => estimate,
  });
  show(<MarketPage />);
  history.replaceState(null, '', address);
  onTestFinished(() => void vi.restoreAllMocks());
  return asked;
}

const button = (name: string) => page.getByRole('button', { name, exact: true });

test('built-in workflows are filtered by kind and searched down to their prompts', async () => {
  openMarket([
    workflow('film', { price: 12 }),
    workflow('own', { builtin: false }),
    workflow('poster', { id: 'wf_b', category: 'image' }),
  ]);
  const names = () =>
    page
      .getByRole('article')
      .elements()
      .map((card) => card.ariaLabel);
  await expect.poll(names).toEqual(['film', 'poster']);
  await button('비디오').click();
  await page.getByRole('searchbox').fill(' SUNRISE ');
  await expect.poll(names).toEqual(['film']);
  await expect.element(page.getByText('12 크레딧')).toBeVisible();
  await page.getByRole('searchbox').fill('sunset');
  await expect.element(page.getByText('검색 결과가 없습니다.')).toBeVisible();
});

const enough = { enough: true, credits: 20, max_credits: 20, exact: true };

test.each([
  [enough, '20 크레딧 노드 1개'],
  [{ ...enough, exact: false }, '20 크레딧 (약)'],
  [{ ...enough, max_credits: 30 }, '20~30 크레딧'],
  [{ ...enough, max_credits: 30, exempt: true }, '차감 면제 (원가 기준 20 크레딧 상당)'],
  [500, '알 수 없음'],
])('the estimate %j is put to the user, who may decline', async (estimate, words) => {
  const asked = openMarket([workflow('film')], estimate);
  await button('실행').click();
  await expect.element(page.getByRole('dialog')).toHaveTextContent(`예상 차감: ${words}`);
  await button('취소').click();
  await expect.element(button('실행')).toBeEnabled();
  expect(asked.filter(([call]) => !call.startsWith('GET'))).toEqual([]);
});

test.each([
  [{}, { ...enough, missing: ['n1'] }, '사용할 수 없는 모델이 있어 실행할 수 없습니다: n1'],
  [{}, { ...enough, enough: false, balance: 3 }, '크레딧이 부족합니다 — 필요 20, 잔여 3'],
  [{ graph: { nodes: [{ id: 'n1', type: 'text', prompt: '{{n2.output}}' }] } }, enough, '먼저 n2 노드를'],
])('%j with %j is refused', async (fields, estimate, words) => {
  openMarket([workflow('film', fields)], estimate);
  await button('실행').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent(words);
});
