import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { serve } from '../../testing/service.ts';
import { show } from '../../testing/view.tsx';
import { LandingPage } from './landing-page.tsx';

afterEach(() => vi.restoreAllMocks());

const button = (name: string) => page.getByRole('button', { name, exact: true });

test('on the web a user gets no way into the Studio, and stays signed in when signing out fails', async () => {
  serve({
    'GET /auth/me': () => ({ user_id: 'kim', role: 'user' }),
    'POST /auth/logout': vi.fn().mockReturnValueOnce(500).mockReturnValue({}),
  });
  show(<LandingPage />);
  await button('로그아웃').click();
  await button('확인').click();
  await expect.element(page.getByRole('banner')).toHaveTextContent(/요금kim로그아웃$/);
  await button('로그아웃').click();
  await expect.element(button('로그인')).toBeVisible();
});

test('the page fits a phone, and says so when there is no installer', async () => {
  await page.viewport(390, 800);
  serve({ 'GET /auth/me': () => ({ user_id: 'a-rather-long-name-of-a-boss', role: 'admin' }) });
  show(<LandingPage />);
  await expect.element(page.getByRole('link', { name: 'Studio 열기' })).toBeVisible();
  expect(document.documentElement.scrollWidth).toBeLessThanOrEqual(390);
  await page.getByRole('link', { name: 'Windows용 다운로드' }).click();
  await expect.element(page.getByRole('alertdialog', { name: '잠시만요' })).toBeVisible();
});
