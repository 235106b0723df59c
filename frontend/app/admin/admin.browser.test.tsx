import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { type Answers, later, serve } from '../../testing/service.ts';
import { show } from '../../testing/view.tsx';
import { AdminConsole } from './admin-console.tsx';

afterEach(() => vi.restoreAllMocks());

const button = (name: string) => page.getByRole('button', { name, exact: true });
const main = page.getByRole('main');

async function open(tab: string, answers: Answers = {}) {
  await page.viewport(1280, 900);
  const { asked } = serve({ 'GET /auth/me': () => ({ user_id: 'boss', role: 'admin' }), ...answers });
  show(<AdminConsole />);
  await button(tab).click();
  return () => asked.filter(([call]) => !call.startsWith('GET'));
}

const report = (calls: number) => ({
  total: { calls, fails: 0, cost_usd: 0, rate: 1400, credits: 0, loss_won: 0, exempt_won: 0, profit_won: 0 },
  models: [],
});

test('only the operator sees the console, and finds again what they were typing', async () => {
  const operator = { user_id: 'boss', role: 'admin' };
  const me = vi.fn<() => unknown>(() => operator);
  // Tests run in a frame.
  vi.spyOn(window, 'parent', 'get').mockReturnValue(window);
  await open('알림/점검', { 'GET /auth/me': me, 'GET /notices': () => [] });
  const notice = page.getByPlaceholder('사용자에게 보여줄 메시지를 입력하세요');
  await notice.fill('내일');
  const isShown = () => {
    const { x, y } = notice.element().getBoundingClientRect();
    return document.elementFromPoint(x + 5, y + 5) === notice.element();
  };
  for (const [answer, shown] of [
    [401, false],
    [operator, true],
    [502, true],
    [{ user_id: 'kim', role: 'user' }, false],
  ] as const) {
    me.mockClear().mockReturnValue(answer);
    dispatchEvent(new Event('focus'));
    await expect.poll(() => me.mock.calls.length).toBe(answer === 502 ? 2 : 1);
    await expect.poll(isShown).toBe(shown);
    await expect.element(notice).toHaveValue('내일');
  }
  document.querySelector('.dlg-back')?.remove(); // its answer would load the page anew
});

test('a failed load is said in its place, and passes neither for waiting nor for an empty list', async () => {
  await open('계정 관리', {
    'GET /credits/cost-report': () => report(0),
    'GET /credits/cost-guard': () => new Response('<html>', { status: 502 }),
  });
  const alerts = () =>
    page
      .getByRole('alert')
      .elements()
      .map((alert) => alert.textContent);
  await expect.poll(alerts).toEqual(['목록 실패: Status 404', 'Status 404']);
  await expect.element(main).not.toHaveTextContent(/불러오는 중|계정이 없습니다/);
  await button('API 지출·손익').click();
  await expect.poll(alerts).toEqual(['HTTP 502', 'Status 404', 'Status 404']);
  await expect.element(main).not.toHaveTextContent(/실패한 호출이 없습니다|호출 기록이 없습니다|실패율/);
});

test('the report of an older period never replaces a newer one, and calls are loaded up to 500', async () => {
  const slow = later();
  await open('API 지출·손익', {
    'GET /credits/cost-report': ({ path }) =>
      path.endsWith('=7') ? slow.promise : report(Number(path.split('=')[1])),
    'GET /credits/api-calls': ({ path }) => Array(Number(path.split('=')[2])).fill({ ok: true }),
  });
  await page.getByLabelText('기간').selectOptions('7');
  await page.getByLabelText('기간').selectOptions('90');
  await expect.element(main).toHaveTextContent('90건 (실패 0건)');
  slow.resolve(report(7));
  for (const limit of [250, 500]) {
    await button('더 보기 (최대 500건)').click();
    await expect.element(main).toHaveTextContent(`최근 ${limit}건`);
  }
  await expect.element(button('더 보기 (최대 500건)')).not.toBeInTheDocument();
  await expect.element(main).toHaveTextContent('90건 (실패 0건)');
});

test('a percentage is typed key by key, and only what has changed is saved', async () => {
  const features = {
    a: { label: '가', unit: '장', api_usd: 0.04 },
    b: { label: '나', unit: '초', api_usd: 0.1 },
  };
  const sent = await open('크레딧 단가', {
    'GET /credits/pricing': () => ({ margin: 1.5, exchange_rate: 1400, features }),
    'PUT /settings': () => 503,
  });
  const [margin, percent] = [page.getByLabelText('마진 배율'), page.getByLabelText('마진 (%)')];
  const save = button('원가·마진 저장 (단가 재계산)');
  await margin.fill('0.5');
  await save.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('마진 배율은 1 이상이어야 합니다.');
  await percent.clear();
  await userEvent.type(percent, '30');
  await page.getByLabelText('나 원가').fill('0');
  await expect.element(percent).toHaveValue(30.1);
  await save.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Status 503');
  await expect.element(margin).toHaveValue(1.43);
  expect(sent().map(([, body]) => body)).toEqual([
    { key: 'credit_margin', value: '1.43' },
    { key: 'api_unit_cost.b', value: '0' },
  ]);
});

test('one active window of maintenance can be ended, not started', async () => {
  const sent = await open('🔧 서버 점검', {
    'GET /maintenance/upcoming': () => ({ id: 3, scheduled_at: '', message: '점검', status: 'active' }),
  });
  await button('점검 종료').click();
  await expect.element(button('지금 시작')).not.toBeInTheDocument();
  await button('확인').click();
  await expect.poll(sent).toEqual([['PUT /maintenance/3/status', undefined]]);
});

test('a change of all balances is sent with its sign, once it is confirmed', async () => {
  const sent = await open('크레딧 관리', {
    'GET /credits/report/raw': () => [],
    'POST /credits/bulk-adjust': () => ({}),
  });
  for (const [amount, answer] of [
    ['50', '취소'],
    ['-30', '확인'],
    ['20', '확인'],
  ] as const) {
    await page.getByTitle('전체 지급/차감 수량').fill(amount);
    await button('전체 지급/차감').click();
    await button(answer).click();
  }
  await expect.poll(sent).toEqual([-30, 20].map((amount) => ['POST /credits/bulk-adjust', { amount }]));
});

test('maintenance is booked for the hour of the clock on the wall', async () => {
  const moveTo = async (timezoneId: string) => {
    await cdp().send('Emulation.setTimezoneOverride', { timezoneId });
  };
  await moveTo('Asia/Seoul');
  onTestFinished(() => moveTo(''));
  const sent = await open('🔧 서버 점검', { 'POST /maintenance': () => ({}) });
  await page.getByLabelText('점검 시각').fill('2027-03-07T09:30');
  await button('예약').click();
  await expect
    .poll(sent)
    .toEqual([['POST /maintenance', { scheduled_at: '2027-03-07T00:30:00.000Z', message: null }]]);
});

test('an answered ticket opens with its reply', async () => {
  const ticket = {
    ticket_id: 1,
    user_id: 'kim',
    subject: '질문',
    message: '<b>왜</b>',
    reply: '답',
    status: 'answered',
    created_at: '2026-03-07T14:05:00',
  };
  const sent = await open('문의 관리', {
    'GET /chat/support/admin/tickets': () => [ticket],
    'POST /chat/support/admin/tickets/1/reply': () => ({}),
  });
  await button('✅ [kim] 질문 03-07 14:05 ▼').click();
  await expect.element(main).toHaveTextContent('<b>왜</b>');
  await button('답변 수정').click();
  await expect.element(page.getByRole('textbox')).not.toBeInTheDocument();
  expect(sent()).toEqual([['POST /chat/support/admin/tickets/1/reply', { reply: '답' }]]);
});

test('a grant that nobody confirmed can be repeated only once the balance is known', async () => {
  const gateway = () => new Response('<html>', { status: 502 });
  const balance = (remaining: number) => [{ user_id: 'kim', role: 'user', remaining }];
  const report = vi
    .fn()
    .mockReturnValue(balance(2000))
    .mockReturnValueOnce(balance(1000))
    .mockImplementationOnce(gateway)
    .mockImplementationOnce(gateway);
  const sent = await open('크레딧 관리', {
    'GET /credits/report/raw': report,
    'POST /credits/adjust': gateway,
  });
  const grant = button('지급/차감');
  await grant.click();
  await userEvent.keyboard('1,000{Enter}');
  await expect.element(main).toHaveTextContent('이미 처리됐을 수 있으니');
  expect(sent()).toEqual([['POST /credits/adjust', { user_id: 'kim', amount: 1000 }]]);
  await button('다시 불러오기').click({ trial: true });
  await expect.element(grant).toBeDisabled();
  await button('다시 불러오기').click();
  await expect.element(main).toHaveTextContent('2000');
  await expect.element(grant).toBeEnabled();
});

test('what is typed while the text before it is sent stays', async () => {
  const reply = later();
  await open('알림/점검', { 'GET /notices': () => [], 'POST /notices': () => reply.promise });
  const field = page.getByPlaceholder('사용자에게 보여줄 메시지를 입력하세요');
  for (const [text, left] of [
    ['내일 점검합니다', '내일 점검합니다. 9시부터'],
    ['9시부터', ''],
  ] as const) {
    await field.fill(text);
    await button('알림 보내기').click();
    if (left) await field.fill(left);
    reply.resolve({});
    await expect.element(button('알림 보내기')).toHaveProperty('disabled', !left);
    await expect.element(field).toHaveValue(left);
  }
});
