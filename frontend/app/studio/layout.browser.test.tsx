import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Router } from 'wouter';
import { memoryLocation } from 'wouter/memory-location';
import { serve } from '../../testing/service.ts';
import { show } from '../../testing/view.tsx';
import { StudioLayout } from './layout.tsx';

afterEach(() => vi.restoreAllMocks());

test('nobody is shown as signed out whom the service still knows', async () => {
  await page.viewport(1280, 800);
  const logout = vi.fn<() => unknown>(() => 500);
  serve({
    'GET /auth/me': () => ({ user_id: 'kim', nickname: '', role: 'user' }),
    'GET /credits/balance': () => ({ balance: 1234.5 }),
    'GET /workflows': () => [{ id: 'wf_a', name: '', builtin: false }],
    'POST /auth/logout': logout,
  });
  show(
    <Router hook={memoryLocation({ path: '/studio/canvas' }).hook}>
      <StudioLayout />
    </Router>,
  );
  await expect.element(page.getByRole('button', { name: /^kim/ })).toHaveTextContent('1,234.5 크레딧');
  await expect.element(page.getByRole('link', { name: '(이름 없음)' })).toBeVisible();

  const signOut = page.getByRole('button', { name: '로그아웃' });
  await signOut.click();
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('로그아웃하지 못했어요 — Status 500');
  await userEvent.keyboard('{Enter}');
  logout.mockReturnValue(401);
  await signOut.click();
  await expect.element(page.getByRole('textbox', { name: '아이디' })).toHaveFocus();
});
