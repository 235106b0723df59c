import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { later, serve } from '../../testing/service.ts';
import { show } from '../../testing/view.tsx';
import { studioApi } from '../api/index.ts';
import { wait } from '../api/request.ts';
import { OWNER_KEY } from './owner.ts';
import { SignedIn } from './signed-in.tsx';

const person = (user_id: string) => ({ user_id, nickname: '', role: 'user' });
const notice = page.getByRole('alertdialog');
const me = vi.fn();

/** The Studio's own page, for "kim". */
async function open() {
  me.mockReturnValue(person('kim'));
  vi.spyOn(window, 'parent', 'get').mockReturnValue(window);
  const { asked } = serve({
    'GET /auth/me': me,
    'POST /auth/logout': () => ({}),
    'POST /auth/reset/request': () => ({ message: '보냈어요' }),
    'GET /credits/balance': () => 401,
  });
  show(<SignedIn>{({ user_id }) => <h1>{user_id}</h1>}</SignedIn>);
  await expect.element(page.getByRole('heading', { name: 'kim' })).toBeVisible();
  return asked;
}

/** What another window puts down, perhaps late: then someone else is `really` signed in. */
function signIn(user_id: string, really = user_id) {
  me.mockReturnValue(really ? person(really) : 401);
  localStorage.setItem(OWNER_KEY, user_id);
  dispatchEvent(new StorageEvent('storage', { key: OWNER_KEY, newValue: user_id }));
}

beforeEach(() => localStorage.clear());
afterEach(() => {
  vi.restoreAllMocks();
  document.querySelector('.dlg-back')?.remove();
});

test('a press in a tool has its page notice another account', async () => {
  await open();
  me.mockReturnValue(person('lee'));
  postMessage({ type: 'qd:focus' }, '*');
  await expect.element(notice).toHaveTextContent('lee 계정으로 로그인했어요');
});

test('a session that the service knows no more has the user sign in at once', async () => {
  await open();
  me.mockReturnValue(401);
  await expect(studioApi.getCreditBalance()).rejects.toThrow();
  await expect.element(page.getByText('여기서 다시 로그인하면')).toBeVisible();
});

test('whoever was signed out in another window can ask for a new password here', async () => {
  await open();
  signIn('');
  expect(await studioApi.requestPasswordReset('kim')).toEqual({ message: '보냈어요' });
});

test('nothing is ordered or changed as whoever has signed in since, and the page says so at once', async () => {
  const asked = await open();
  await navigator.locks.request('qd_session', async () => {
    for (const [user = '', before] of [['', 'kim'], [''], ['lee']]) {
      signIn(user, before);
      await wait(50);
      await expect(studioApi.startGenerationJob({ model_id: 'm', params: {} })).rejects.toThrow(
        '계정이 바뀌',
      );
      await expect(studioApi.logout()).rejects.toThrow('계정이 바뀌');
    }
  });
  await expect.element(notice).toHaveTextContent('lee 계정으로 로그인했어요');
  await expect(studioApi.logout()).rejects.toThrow('계정이 바뀌');
  expect(asked.filter(([name]) => name !== 'GET /auth/me')).toEqual([]);
});

test('nobody signs in before a page knows who is signed in, which it would put down late', async () => {
  await open();
  const answer = later();
  me.mockReturnValue(answer.promise);
  dispatchEvent(new Event('focus'));
  const signingIn = navigator.locks.request('qd_session', () => signIn('lee'));
  await wait(50);
  expect(localStorage.getItem(OWNER_KEY)).toBe('kim');
  answer.resolve(person('kim'));
  await signingIn;
  await expect.element(notice).toHaveTextContent('lee 계정으로 로그인했어요');
  expect(localStorage.getItem(OWNER_KEY)).toBe('lee');
});

test('a page that was opening meanwhile leaves nobody locked out', async () => {
  await open();
  signIn('lee', 'kim');
  await expect.poll(() => studioApi.logout().catch(() => 'refused')).toEqual({});
});
