import { type FormEvent, useState } from 'react';
import { doubtOf, messageOf, studioApi } from '../../lib/api/index.ts';
import { ErrorLine } from '../../lib/ui/error-line.tsx';

const focus = (field: HTMLInputElement | null) => field?.focus();

function PasswordForm({ token, onDone }: { token: string; onDone: () => void }) {
  const [password, setPassword] = useState('');
  const [repeated, setRepeated] = useState('');
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');

  async function submit(event: FormEvent) {
    event.preventDefault();
    if (busy) return;
    if (password.length < 8) return setError('비밀번호는 8자 이상이어야 합니다.');
    if (password !== repeated) return setError('비밀번호가 서로 다릅니다.');
    setBusy(true);
    setError('');
    await studioApi
      .confirmPasswordReset(token, password)
      .then(onDone, (failure) => setError(messageOf(failure, '재설정에 실패했습니다') + doubtOf(failure)));
    setBusy(false);
  }

  return (
    <form className="flex flex-col gap-3" onSubmit={submit}>
      <input
        ref={focus}
        className="field"
        type="password"
        autoComplete="new-password"
        placeholder="새 비밀번호 (8자 이상)"
        aria-label="새 비밀번호"
        value={password}
        onChange={(event) => setPassword(event.target.value)}
      />
      <div className="flex gap-2">
        <input
          className="field"
          type="password"
          autoComplete="new-password"
          placeholder="새 비밀번호 확인"
          aria-label="새 비밀번호 확인"
          value={repeated}
          onChange={(event) => setRepeated(event.target.value)}
        />
        <button className="btn-main w-12 shrink-0" type="submit" aria-label="비밀번호 변경" disabled={busy}>
          {busy ? '…' : '→'}
        </button>
      </div>
      <ErrorLine text={error} />
    </form>
  );
}

export function ResetPasswordPage() {
  const token = new URLSearchParams(location.search).get('token');
  const [done, setDone] = useState(false);
  return (
    <main className="flex min-h-full items-center justify-center p-6">
      <div className="flex w-full max-w-80 flex-col gap-3 text-center">
        <img className="mx-auto size-16" src="/tavo-logo.png" alt="" />
        <h1 className="text-2xl font-bold">새 비밀번호 설정</h1>
        {!token && <p className="text-soft">잘못된 접근입니다 — 메일의 재설정 링크로 들어와주세요.</p>}
        {token && !done && <PasswordForm token={token} onDone={() => setDone(true)} />}
        {done && (
          <>
            <output className="text-soft">비밀번호가 변경됐어요. 새 비밀번호로 로그인해주세요.</output>
            <a className="btn-main py-2" href="/">
              로그인하러 가기
            </a>
          </>
        )}
      </div>
    </main>
  );
}
