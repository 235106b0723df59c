import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { waitFor } from '../../../tests/patience.ts';
import { serve } from '../../testing/service.ts';
import { show } from '../../testing/view.tsx';
import { signInByBrowser } from '../host/desktop.ts';
import { type LoginMode, LoginPanel } from './login-panel.tsx';
import { OWNER_KEY } from './owner.ts';

const USER = { user_id: 'kim', nickname: '', role: 'user' };
const onLogin = vi.fn();

afterEach(() => {
  vi.restoreAllMocks();
  onLogin.mockClear();
  delete window.google;
});

const field = (name: string) => page.getByRole('textbox', { name, exact: true });
const button = (name: string) => page.getByRole('button', { name, exact: true });

/** The panel before a service with these answers, which has an account unless they say otherwise. */
async function open(answers: Parameters<typeof serve>[0], initialMode?: LoginMode) {
  const { asked } = serve({
    'GET /auth/needs-bootstrap': () => ({ needs_bootstrap: false }),
    'GET /auth/signup-open': () => ({ open: true }),
    'GET /auth/google-client-id': () => ({ client_id: 'tavo' }),
    ...answers,
  });
  show(<LoginPanel onLogin={onLogin} {...(initialMode && { initialMode })} />);
  await expect.element(page.getByRole('textbox').first()).toHaveFocus();
  return asked;
}

/** Google's sign-in as the page finds it; `press` is a click on its button. */
function stubGoogle() {
  const renderButton = vi.fn();
  let press = (_answer: { credential: string }) => {};
  window.google = {
    accounts: {
      id: {
        initialize: ({ callback }) => {
          press = callback;
        },
        renderButton,
      },
    },
  };
  return {
    press: () => press({ credential: 'token' }),
    getTexts: () => renderButton.mock.calls.map(([, { text }]) => text),
  };
}

test('the very first account is made by keyboard alone, and offers no way around it', async () => {
  stubGoogle();
  const asked = await open(
    {
      'GET /auth/needs-bootstrap': () => ({ needs_bootstrap: true }),
      'POST /auth/bootstrap': () => USER,
    },
    'signup',
  );
  expect(page.getByRole('button').elements()).toHaveLength(1);
  await userEvent.keyboard(' kim {Tab}김{Tab} secret {Enter}');
  await waitFor(() => expect(onLogin).toHaveBeenCalledWith(USER));
  expect(asked.at(-1)).toEqual([
    'POST /auth/bootstrap',
    { user_id: 'kim', password: ' secret ', nickname: '김' },
  ]);
});

test('a refused sign-in says why and keeps what was typed; the account goes along to a new password', async () => {
  const asked = await open({ 'POST /auth/login': () => 401, 'POST /auth/reset/request': () => ({}) });
  await userEvent.keyboard('{Enter}kim{Tab}wrong{Enter}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Status 401');
  await expect.element(button('로그인')).toBeEnabled();
  expect(asked.filter(([name]) => name === 'POST /auth/login')).toHaveLength(1);

  await button('비밀번호를 잊으셨나요?').click();
  await expect.element(field('아이디 또는 이메일')).toHaveValue('kim');
  await expect.element(field('아이디 또는 이메일')).toHaveFocus();
  expect(page.getByRole('alert').elements()).toHaveLength(0);
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('메일을 확인해주세요.')).toBeVisible();
});

test('while someone signs in, nobody may change anything; a refusal gives whoever was signed in back, no answer nobody', async () => {
  localStorage.setItem(OWNER_KEY, 'lee');
  const owners: unknown[] = [];
  const answers = [401, 502, USER];
  await open({
    'POST /auth/login': () => {
      owners.push(localStorage.getItem(OWNER_KEY));
      return answers.shift();
    },
  });
  await userEvent.keyboard('kim{Tab}wrong');
  for (const failure of ['401', '502']) {
    await userEvent.keyboard('{Enter}');
    await expect.element(page.getByRole('alert')).toHaveTextContent(failure);
    owners.push(localStorage.getItem(OWNER_KEY));
  }
  await userEvent.keyboard('{Enter}');
  await waitFor(() => expect(onLogin).toHaveBeenCalledWith(USER));
  expect([...owners, localStorage.getItem(OWNER_KEY)]).toEqual(['', 'lee', '', '', '', 'kim']);
});

test("Google's button follows the panel, and joining needs the code first", async () => {
  const google = stubGoogle();
  const asked = await open({ 'POST /auth/google-signup': () => USER });
  await button('계정 만들기').click();
  await waitFor(() => expect(google.getTexts()).toEqual(['signin_with', 'signup_with']));
  google.press();
  await expect.element(page.getByRole('alert')).toHaveTextContent('가입 코드를 먼저 입력해주세요.');
  await field('가입 코드').fill(' 봄학기 ');
  google.press();
  await waitFor(() => expect(onLogin).toHaveBeenCalledWith(USER));
  expect(asked.at(-1)).toEqual([
    'POST /auth/google-signup',
    { credential: 'token', code: '봄학기', nickname: '' },
  ]);
});

test.each([
  ['made', 200, ''],
  ['not made', 401, '가입하지 못했어요 — 다시 시도해주세요.'],
  ['in doubt', 502, 'Status 502 — 이미 처리됐을 수 있으니, 다시 하기 전에 확인해주세요.'],
])('after a sign-up that nobody confirmed, an account that was %s', async (_, status, words) => {
  const asked = await open(
    { 'POST /auth/signup': () => 502, 'POST /auth/login': () => (status === 200 ? USER : status) },
    'signup',
  );
  await userEvent.keyboard('kim{Tab}{Tab}봄학기{Tab}12345678{Enter}');
  if (words) await expect.element(page.getByRole('alert')).toHaveTextContent(words);
  else await waitFor(() => expect(onLogin).toHaveBeenCalledWith(USER));
  expect(asked.at(-1)).toEqual(['POST /auth/login', { user_id: 'kim', password: '12345678' }]);
});

test('an older application gives no way back from the browser; where one fails, it says why', async () => {
  const signIn = () => signInByBrowser('login', new AbortController().signal);
  const start = { 'POST /desktop/auth/start': () => ({ ok: true }) };
  serve(start);
  expect(await signIn()).toBeUndefined();
  serve({
    ...start,
    'GET /desktop/auth/return': () => ({ path: '/desktop/auth/finish?code=c' }),
    'GET /desktop/auth/finish': () => new Response('<p>로그인 요청이 만료됐어요</p>'),
  });
  await expect((await signIn())?.()).rejects.toThrow('만료됐어요');
});
