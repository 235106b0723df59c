import { type FormEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { doubtOf, isUnanswered, messageOf, studioApi, type User } from '../api/index.ts';
import { insideDesktop, signInByBrowser } from '../host/desktop.ts';
import { Spinner } from '../ui/spinner.tsx';
import { drawGoogleButton, useGoogleSignIn } from './google-sign-in.ts';
import { changeOwner } from './owner.ts';

export type LoginMode = 'login' | 'signup' | 'bootstrap' | 'forgot';

const SUB_LINES: Readonly<Record<LoginMode, string>> = {
  login: '',
  signup: '받은 가입 코드로 계정을 만드세요',
  bootstrap: '첫 관리자 계정을 만드세요',
  forgot: '계정에 등록된 이메일로 재설정 링크를 보내드려요',
};
const SUBMIT_LABELS: Readonly<Record<LoginMode, string>> = {
  login: '로그인',
  signup: '계정 만들기',
  bootstrap: '관리자 만들기',
  forgot: '재설정 메일 보내기',
};
const HINTS: Readonly<Record<LoginMode, string>> = {
  login: 'Enter 키로 로그인',
  signup: '비밀번호는 8자 이상 · 만들면 바로 로그인됩니다',
  bootstrap: '생성 즉시 로그인됩니다',
  forgot: '',
};

interface FieldProps {
  label: string;
  value: string;
  onChange: (value: string) => void;
  placeholder?: string;
  type?: 'text' | 'password';
  autoComplete?: string;
  first?: boolean;
}

function Field({
  label,
  value,
  onChange,
  placeholder = label,
  type = 'text',
  autoComplete,
  first,
}: FieldProps) {
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (first) input.current?.focus();
  }, [first]);
  return (
    <input
      ref={input}
      className="field"
      type={type}
      aria-label={label}
      placeholder={placeholder}
      autoComplete={autoComplete}
      value={value}
      onChange={(event) => onChange(event.target.value)}
    />
  );
}

function Submit({ label, busy }: { label: string; busy: boolean }) {
  return (
    <button className="btn-main w-12 shrink-0" type="submit" aria-label={label} disabled={busy}>
      {busy ? '…' : '→'}
    </button>
  );
}

function LinkButton({ onClick, children }: { onClick: () => void; children: ReactNode }) {
  return (
    <button className="btn text-soft" type="button" onClick={onClick}>
      {children}
    </button>
  );
}

/** The account may be there though nobody answered: then it signs in. */
const orSignIn = (making: Promise<User>, signIn: () => Promise<User>) =>
  making.catch((failure) => {
    if (!isUnanswered(failure)) throw failure;
    return signIn().catch((refusal) => {
      throw isUnanswered(refusal) ? failure : new Error('가입하지 못했어요 — 다시 시도해주세요.');
    });
  });

/** The Studio's one place to sign in, sign up, make the first account and ask for a new password. */
export function LoginPanel({
  onLogin,
  initialMode,
  hasEnded,
}: {
  onLogin: (user: User) => void;
  initialMode?: LoginMode;
  /** The user was signed in here, and their work is still there. */
  hasEnded?: boolean;
}) {
  const [mode, setMode] = useState<LoginMode>();
  const [signupOpen, setSignupOpen] = useState(false);
  const [account, setAccount] = useState('');
  const [password, setPassword] = useState('');
  const [nickname, setNickname] = useState('');
  const [code, setCode] = useState('');
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');
  const [hint, setHint] = useState('');
  const googlePlace = useRef<HTMLDivElement>(null);
  const inBrowser = useRef<AbortController>(undefined);
  useEffect(() => () => inBrowser.current?.abort(), []);

  useEffect(() => {
    let gone = false;
    studioApi.needsBootstrap().then(
      ({ needs_bootstrap }) => !gone && setMode(needs_bootstrap ? 'bootstrap' : (initialMode ?? 'login')),
      () => !gone && setMode(initialMode ?? 'login'),
    );
    studioApi.signupOpen().then(
      ({ open }) => !gone && setSignupOpen(open === true),
      () => {},
    );
    return () => {
      gone = true;
    };
  }, [initialMode]);

  const enterBy = async (signIn: () => Promise<User>) => onLogin(await changeOwner(signIn));

  const googleReady = useGoogleSignIn(async (credential) => {
    if (mode === 'signup' && !code.trim()) return setError('가입 코드를 먼저 입력해주세요.');
    const signIn = () => studioApi.loginWithGoogle(credential);
    try {
      await enterBy(() =>
        mode === 'signup'
          ? orSignIn(studioApi.signupWithGoogle(credential, code.trim(), nickname.trim()), signIn)
          : signIn(),
      );
    } catch (failure) {
      setError(messageOf(failure, 'Google 로그인에 실패했습니다'));
    }
  });
  const showGoogle = googleReady && (mode === 'login' || mode === 'signup');
  useEffect(() => {
    if (showGoogle && googlePlace.current)
      drawGoogleButton(googlePlace.current, mode === 'signup' ? 'signup_with' : 'signin_with');
  }, [showGoogle, mode]);

  if (!mode) return <Spinner />;

  const go = (next: LoginMode) => {
    setMode(next);
    setError('');
    setHint('');
  };

  async function signIn() {
    if (!account || !password) return;
    setBusy(true);
    setError('');
    const name = account.trim();
    const enter = () => studioApi.login(name, password);
    try {
      await enterBy(() => {
        if (mode === 'login') return enter();
        return orSignIn(
          mode === 'bootstrap'
            ? studioApi.bootstrapAdmin(name, password, nickname.trim())
            : studioApi.signup(name, password, nickname.trim(), code.trim()),
          enter,
        );
      });
    } catch (failure) {
      setError(messageOf(failure, '실패했습니다') + (mode === 'login' ? '' : doubtOf(failure)));
      setBusy(false);
    }
  }

  async function goToBrowser(from: LoginMode) {
    inBrowser.current?.abort();
    inBrowser.current = new AbortController();
    const { signal } = inBrowser.current;
    setError('');
    setHint('브라우저에서 로그인을 마치면 여기로 돌아와요.');
    try {
      const takeSession = await signInByBrowser(from, signal);
      if (takeSession) await enterBy(() => takeSession().then(studioApi.me));
    } catch (failure) {
      if (signal.aborted) return;
      setHint('');
      setError(messageOf(failure, '브라우저를 열지 못했어요'));
    }
  }

  async function requestReset() {
    if (!account.trim()) return;
    setBusy(true);
    setError('');
    try {
      const { message } = await studioApi.requestPasswordReset(account.trim());
      setHint(message || '메일을 확인해주세요.');
    } catch (failure) {
      setError(messageOf(failure, '요청에 실패했습니다'));
    }
    setBusy(false);
  }

  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (busy) return;
    void (mode === 'forgot' ? requestReset() : signIn());
  };

  return (
    <main className="flex min-h-full items-center justify-center p-6">
      <form key={mode} className="flex w-full max-w-80 flex-col gap-3 text-center" onSubmit={submit}>
        <img className="mx-auto size-16" src="/tavo-logo.png" alt="" />
        <h1 className="text-2xl font-bold">{mode === 'forgot' ? '비밀번호 재설정' : 'TAVO LABS'}</h1>
        {SUB_LINES[mode] && <p className="text-soft">{SUB_LINES[mode]}</p>}
        {hasEnded && (
          <p className="text-soft">로그인이 풀렸어요 — 여기서 다시 로그인하면 하던 일이 그대로 있어요</p>
        )}
        {mode === 'forgot' ? (
          <div className="flex gap-2">
            <Field label="아이디 또는 이메일" value={account} onChange={setAccount} first />
            <Submit label={SUBMIT_LABELS.forgot} busy={busy} />
          </div>
        ) : (
          <>
            <Field label="아이디" value={account} onChange={setAccount} autoComplete="username" first />
            {mode !== 'login' && (
              <Field label="닉네임" placeholder="닉네임 (선택)" value={nickname} onChange={setNickname} />
            )}
            {mode === 'signup' && <Field label="가입 코드" value={code} onChange={setCode} />}
            <div className="flex gap-2">
              <Field
                label="비밀번호"
                type="password"
                value={password}
                onChange={setPassword}
                autoComplete={mode === 'login' ? 'current-password' : 'new-password'}
              />
              <Submit label={SUBMIT_LABELS[mode]} busy={busy} />
            </div>
          </>
        )}
        {hint && <output className="text-soft">{hint}</output>}
        {error && (
          <p className="text-danger" role="alert">
            {error}
          </p>
        )}
        {showGoogle && <div ref={googlePlace} className="mx-auto min-h-10" />}
        {showGoogle && mode === 'signup' && (
          <p className="text-soft">Google 가입은 아이디·비밀번호 없이 코드만 입력하면 돼요</p>
        )}
        {insideDesktop && (mode === 'login' || mode === 'signup') && (
          <button className="btn border border-line" type="button" onClick={() => goToBrowser(mode)}>
            브라우저에서 로그인
          </button>
        )}
        {mode === 'login' && signupOpen && <LinkButton onClick={() => go('signup')}>계정 만들기</LinkButton>}
        {(mode === 'signup' || mode === 'forgot') && (
          <LinkButton onClick={() => go('login')}>← 로그인으로 돌아가기</LinkButton>
        )}
        {mode === 'login' && <LinkButton onClick={() => go('forgot')}>비밀번호를 잊으셨나요?</LinkButton>}
        {HINTS[mode] && <p className="text-xs text-soft">{HINTS[mode]}</p>}
      </form>
    </main>
  );
}
