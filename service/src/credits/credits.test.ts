/*
 * Checks prices, grants, reports and the generation switch through the service's own routes. At
 * the margin of 1.5 a dollar makes 1400 × 1.5 / 14 = 150 credits, which most expected numbers rest
 * on. An image costs 0.04 dollars, so 6 credits, and accounts begin with 1000.
 */
import { expect, test } from 'vitest';
import { withPrograms } from '../../testing/media.ts';
import { school } from '../../testing/service.ts';

withPrograms('prices follow cost and margin, rounded half up once', async () => {
  const { boss, kim } = await school();
  const estimate = async (query: string) =>
    (await kim.does(`GET /models/estimate?model_id=${query}`)).credits;
  const put = (key: string, value: string) => boss.status('PUT /settings', { key, value });
  for (const [query, credits] of [
    ['sample-image&count=4', 24],
    ['sample-video&count=1&duration=5', 38],
    ['sample-tune&count=1', 5],
    ['sample-chat&count=3', 1],
    ['sample-beeps&chars=2', 1],
    ['sample-beeps&chars=1500', 23],
  ] as const)
    expect([query, await estimate(query)]).toEqual([query, credits]);

  // A margin below 1, values that are not numbers, a negative cost and a key that this route does
  // not take are each refused.
  for (const [key, value] of [
    ['credit_margin', '0.9'],
    ['credit_margin', 'x'],
    ['api_unit_cost.upscale', ''],
    ['api_unit_cost.upscale', '-1'],
    ['alert_usd', '1'],
  ] as const)
    expect([key, value, await put(key, value)]).toEqual([key, value, 400]);
  await put('credit_margin', '1.43');
  await put('api_unit_cost.sample-chat', '0');
  // Four images cost 0.16 dollars, which at 1.43 makes 22.88 and so 23; rounding each image first
  // would give 24. A cost of 0 makes the price 0, not the least charge of 1.
  expect([await estimate('sample-image&count=4'), await estimate('sample-chat')]).toEqual([23, 0]);
  expect((await kim.generate('sample-image', { prompt: '넷', count: 4 })).credits).toBe(23);
  expect(await boss.does('GET /credits/pricing')).toMatchObject({
    margin: 1.43,
    features: { 'sample-chat': { api_usd: 0 } },
  });
});

test('grants reach all who pay, and no balance falls below nothing', async () => {
  const { boss, kim, enrol } = await school();
  const [viewer, teacher] = [
    await enrol('viewer', { role: 'viewer' }),
    await enrol('teacher', { role: 'teacher' }),
  ];
  // Takes the 1000 that are there and leaves 0, not -4000.
  await boss.does('POST /credits/adjust', { user_id: 'kim', amount: -5000 });
  await boss.does('POST /credits/bulk-adjust', { amount: 5 });
  expect(await boss.status('POST /credits/adjust', { user_id: 'kim', amount: 1.5 })).toBe(400);
  // An image needs 6 credits and kim has 5.
  expect(
    await kim.status('POST /generate/jobs', { model_id: 'sample-image', params: { prompt: '비싸요' } }),
  ).toBe(402);
  // The teacher is exempt from paying, so the bulk grant passes by that account.
  expect(await Promise.all([kim, viewer, teacher].map((one) => one.balance()))).toEqual([5, 1005, 1000]);
});

test('the reports agree with what was charged, refunded and spent', async () => {
  const { boss, kim } = await school();
  await kim.generate('sample-image', { prompt: '성공' });
  // This job fails: its credits are refunded, but its 0.02 dollars stay spent.
  await kim.generate('sample-vision', { prompt: '실패', images: ['https://other.test/a.png'] });
  await boss.generate('sample-image', { prompt: '면제' });
  // The charge and refund for the failed job cancel out, so it has no tab. The admin's image was
  // not charged.
  expect(await boss.does('GET /credits/report/raw?days=7')).toEqual([
    { user_id: 'boss', role: 'admin', remaining: 1000, used_by_tab: {} },
    { user_id: 'kim', role: 'user', remaining: 994, used_by_tab: { image: 6 } },
  ]);
  const { total, models } = await boss.does('GET /credits/cost-report?days=7');
  // Kim's 6 credits bring 84 won, and 0.1 dollars cost 140, hence -56. The failure accounts for 28
  // won and the admin's image for 56.
  expect(total).toEqual({
    calls: 3,
    fails: 1,
    cost_usd: 0.1,
    rate: 1400,
    credits: 6,
    loss_won: 28,
    exempt_won: 56,
    profit_won: -56,
  });
  expect(models).toMatchObject([
    { model_id: 'sample-image', profit_won: -28 },
    { model_id: 'sample-vision', profit_won: -28 },
  ]);
  // Newest first, so the admin's image stands before the failed call.
  expect(await boss.does('GET /credits/api-calls?limit=2')).toMatchObject([
    { user_id: 'boss', credits: 0, ok: true },
    { ok: false },
  ]);
  expect(await boss.does('GET /credits/cost-failures')).toMatchObject([
    { user_id: 'kim', credits: 0, cost_usd: 0.02, error: expect.any(String) },
  ]);
});

test('only the switch stops generation, and a refused job costs nothing', async () => {
  const { boss, kim } = await school();
  const start = () =>
    kim.status('POST /generate/jobs', { model_id: 'sample-chat', params: { prompt: '안녕' } });
  await kim.generate('sample-chat', { prompt: '안녕' });
  // One chat costs 0.005 dollars, 125 percent of the line, and generation stays on all the same.
  expect(await boss.does('PUT /credits/cost-guard', { alert_usd: 0.004 })).toMatchObject({
    percent: 125,
    generation_enabled: true,
  });
  // A change that names one field leaves the other as it was.
  expect(await boss.does('PUT /credits/cost-guard', { generation_enabled: false })).toMatchObject({
    alert_usd: 0.004,
    generation_enabled: false,
  });
  // 999 is what the first chat left; the refused one took nothing.
  expect([await start(), await kim.balance()]).toEqual([503, 999]);
  await boss.does('PUT /credits/cost-guard', { generation_enabled: true });
  expect(await start()).toBe(200);
});
