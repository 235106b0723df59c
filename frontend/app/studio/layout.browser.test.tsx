import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { owner } from '../../lib/account/owner.ts';
import { wait } from '../../lib/api/request.ts';
import { forgetOrder, keepOrder } from '../../lib/runs/orders.ts';
import { serve } from '../../testing/service.ts';
import { show } from '../../testing/view.tsx';
import { StudioLayout } from './layout.tsx';

afterEach(() => vi.restoreAllMocks());

beforeEach(() => page.viewport(1280, 800));

/** The host at an address, for a user whom the service knows. */
function open(path: string, answers: Parameters<typeof serve>[0] = {}) {
  const { asked } = serve({
    'GET /auth/me': () => ({ user_id: 'kim', nickname: '', role: 'user' }),
    'GET /credits/balance': () => ({ balance: 1234.5 }),
    ...answers,
  });
  const { href } = location;
  history.replaceState(null, '', path);
  onTestFinished(() => history.replaceState(null, '', href));
  show(<StudioLayout />);
  return asked;
}

const profile = page.getByRole('button', { name: /크레딧/ });

test('the profile is changed by keyboard alone', async () => {
  const asked = open('/studio/edit', { 'PUT /users/me/nickname': () => ({}) });
  await expect.element(profile).toHaveTextContent('kim1,234.5 크레딧');
  (profile.element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}{Shift>}{Tab}{Tab}{/Shift} 하늘 {Enter}');
  await expect.element(page.getByText('저장했어요')).toBeVisible();
  expect(asked.at(-1)).toEqual(['PUT /users/me/nickname', { nickname: '하늘' }]);
  await userEvent.keyboard('{Escape}');
  await expect.element(profile).toHaveFocus();
  await expect.element(profile).toHaveTextContent('하늘');
});

test('nobody is shown as signed out whom the service still knows', async () => {
  const logout = vi.fn<() => unknown>(() => 500);
  open('/studio/canvas', {
    'GET /workflows': () => [{ id: 'wf_a', name: '', builtin: false }],
    'POST /auth/logout': logout,
  });
  await expect.element(page.getByRole('link', { name: '(이름 없음)' })).toBeVisible();

  const signOut = page.getByRole('button', { name: '로그아웃' });
  await signOut.click();
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('로그아웃하지 못했어요 — Status 500');
  await userEvent.keyboard('{Enter}');
  logout.mockReturnValue(401);
  await signOut.click();
  await expect.element(page.getByRole('textbox', { name: '아이디' })).toHaveFocus();
  expect(owner()).toBe(''); // which all other windows hear of
});

const shown = () => document.querySelector<HTMLIFrameElement>('iframe:not([inert])')?.contentDocument;

test.each([
  ['says so', (failed: Document) => failed.documentElement.toggleAttribute('data-failed')],
  ["is a gateway's", ({ body }: Document) => body.replaceChildren('', document.createElement('h1'))],
])('a press on the highlighted row loads its page again only when that %s', async (_, fail) => {
  open('/studio/image', { 'GET /generations': () => [{ id: 1, session_id: 's_a', prompt: '고양이' }] });
  const row = page.getByRole('link', { name: '고양이' });
  await row.click();
  await expect.element(row).toHaveAttribute('aria-current', 'true');
  await expect.poll(() => shown()?.URL).toContain('rsid=s_a');
  const first = shown();
  await row.click();
  await wait(300);
  expect(shown()).toBe(first);
  if (first) fail(first);
  await row.click();
  await expect.poll(shown).not.toBe(first);
  await expect.poll(() => shown()?.URL).toBe(first?.URL);
});

test('a step that could not be opened does not begin by itself when its tool is chosen later', async () => {
  sessionStorage.setItem('st_run_keys', 'a');
  open('/studio/text?prompt=x&run=1&rk=a');
  await expect.poll(() => `${shown()?.URL} ${shown()?.readyState}`).toMatch(/&run=1&rk=a complete$/);
  shown()?.documentElement.toggleAttribute('data-failed');
  await page.getByRole('link', { name: '메시지' }).click();
  await expect.poll(() => shown()?.URL).toContain('/mail');
  await page.getByRole('link', { name: '채팅' }).click();
  await expect.poll(() => shown()?.URL).toMatch(/prompt=x$/);
});

async function sayFromPage(data: object): Promise<void> {
  await expect.poll(shown).toBeTruthy();
  const { origin } = location;
  dispatchEvent(new MessageEvent('message', { source: shown()?.defaultView, origin, data }));
}

test('files that were chosen for a conversion are a press away when another one was handed over', async () => {
  open('/studio/tools');
  await sayFromPage({ type: 'qd:dirty', dirty: true, words: '가.pdf' });
  await sayFromPage({ type: 'qd:open', app: 'tools', src: `${location.origin}/files/a.png` });
  await expect.poll(() => shown()?.URL).toContain('src=');
  await page.getByRole('button', { name: '✏️ 가.pdf' }).click();
  await expect.poll(() => shown()?.URL).not.toContain('src=');
  await expect.element(page.getByRole('button', { name: '✏️' })).not.toBeInTheDocument();
});

test('a job of another window has a row of its own only while the list lacks its session', async () => {
  for (const [session_id, prompt] of [['s_a', '바다'] as const, ['s_b', '산'] as const]) {
    const job = { model_id: 'paint', params: { prompt }, session_id, workflow_id: '', tool: 'image' };
    const order = { ...job, idempotency_key: session_id, owner: 'kim', at: Date.now(), job_id: 'j' };
    keepOrder(order);
    onTestFinished(() => forgetOrder(order));
  }
  open('/studio/image', {
    'GET /generations': () => [{ id: 1, session_id: 's_a', prompt: '바다' }],
    'GET /generate/jobs/j': () => ({ job_id: 'j', state: 'running' }),
  });
  await expect.element(page.getByRole('link', { name: '바다' })).toBeVisible();
  await expect.element(page.getByRole('button', { name: '⏳ 산' })).toBeVisible();
  await expect.element(page.getByRole('button', { name: '⏳ 바다' })).not.toBeInTheDocument();
});

test('a balance that could not be asked for is asked for again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const balance = vi.fn<() => unknown>(() => 503);
  open('/studio/mail', { 'GET /credits/balance': balance });
  await expect.element(page.getByText('…')).toBeVisible();
  await vi.advanceTimersByTimeAsync(60_000);
  balance.mockReturnValue({ balance: 7 });
  await vi.advanceTimersByTimeAsync(15_000);
  await expect.element(profile).toHaveTextContent('7 크레딧');
  const asked = balance.mock.calls.length;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(balance).toHaveBeenCalledTimes(asked);
});

test('a library that has become another tool is named after it', async () => {
  open('/studio/library', { 'GET /generations': () => [] });
  await sayFromPage({ type: 'qd:place', app: 'image', rsid: 's_a' });
  await expect.poll(() => shown()?.defaultView?.frameElement?.getAttribute('title')).toBe('이미지');
});

test('a rail keeps its rows when it fails to load them again, and can be asked to try', async () => {
  const list = vi.fn<() => unknown>(() => [{ id: 'u1', name: '광고', builtin: false }]);
  open('/studio/canvas', { 'GET /workflows': list });
  const row = page.getByRole('link', { name: '광고' });
  await expect.element(row).toBeVisible();
  list.mockReturnValue(403);
  dispatchEvent(new Event('st:credit'));
  const failure = page.getByText('불러오지 못했어요 — Status 403');
  await expect.element(failure).toBeVisible();
  await expect.element(row).toBeVisible();
  list.mockReturnValue([]);
  await page.getByRole('button', { name: '다시 시도' }).click();
  await expect.element(page.getByText('저장한 워크플로우가 없어요')).toBeVisible();
  await expect.element(failure).not.toBeInTheDocument();
});

test('unfinished work in the editor is given up only when the user says so', async () => {
  open('/studio/edit', { 'POST /auth/logout': () => ({}) });
  const finished = Promise.withResolvers<void>();
  void navigator.locks.request('tavo-unfinished', () => finished.promise);
  const editor = page.getByRole('link', { name: '편집기' });
  const dialog = page.getByRole('dialog', { name: '확인' });
  await page.getByRole('link', { name: '메시지' }).click();
  await expect.element(editor).not.toHaveAttribute('aria-current');
  const signOut = page.getByRole('button', { name: '로그아웃' });
  await signOut.click();
  await expect.element(dialog).toHaveTextContent('아직 끝나지 않았거나');
  await dialog.getByRole('button', { name: '머무르기' }).click();
  finished.resolve();
  await signOut.click();
  await expect.element(page.getByRole('textbox', { name: '아이디' })).toBeVisible();
});
