import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { serve } from '../../testing/service.ts';
import { show } from '../../testing/view.tsx';
import { SignedIn } from './signed-in.tsx';

afterEach(() => vi.restoreAllMocks());

const dialog = page.getByRole('alertdialog');

test('who is signed in is asked until the service answers, and again when the user comes back', async () => {
  const person = (user_id: string) => ({ user_id, nickname: '', role: 'user' });
  const me = vi.fn().mockReturnValueOnce(502).mockReturnValueOnce(502).mockReturnValue(person('kim'));
  serve({ 'GET /auth/me': me });
  // Tests run in a frame.
  vi.spyOn(window, 'parent', 'get').mockReturnValue(window);
  show(<SignedIn>{({ user_id }) => <h1>{user_id}</h1>}</SignedIn>);
  await expect.element(dialog).toHaveTextContent('페이지를 불러오지 못했어요 — Status 502');
  await page.getByRole('button', { name: '다시 시도' }).click();
  await expect.element(page.getByRole('heading', { name: 'kim' })).toBeVisible();

  dispatchEvent(new Event('focus'));
  await expect.poll(() => me.mock.calls.length).toBe(4);
  await expect.element(dialog).not.toBeInTheDocument();
  me.mockReturnValue(person('lee'));
  document.dispatchEvent(new Event('visibilitychange'));
  await expect.element(dialog).toHaveTextContent('lee 계정으로 로그인했어요');
});
