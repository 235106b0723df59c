import { useEffect, useState } from 'react';
import { useSearchParams } from 'wouter';
import { SignedIn } from '../../lib/account/signed-in.tsx';
import { messageOf, type User } from '../../lib/api/index.ts';
import { call } from '../../lib/api/request.ts';

interface ReturnProps {
  challenge: string;
  user: User;
  onOtherAccount: () => void;
}

/** Hands the browser's sign-in back to the application that asked for it. */
function Return({ challenge, user, onOtherAccount }: ReturnProps) {
  const [link, setLink] = useState('');
  const [error, setError] = useState('');
  useEffect(() => {
    call<{ code: string }>('POST', '/auth/app-code', { challenge }).then(
      ({ code }) => {
        const address = `tavolabs://auth?code=${encodeURIComponent(code)}`;
        setLink(address);
        location.assign(address);
      },
      (failure) => setError(messageOf(failure, '로그인을 앱에 전하지 못했어요')),
    );
  }, [challenge]);
  return (
    <main className="flex min-h-full flex-col items-center justify-center gap-3 p-6 text-center">
      <h1 className="text-xl font-semibold">{user.nickname || user.user_id}님, 로그인했어요</h1>
      {error ? (
        <p role="alert">{error}</p>
      ) : (
        <p className="text-soft">앱이 열리지 않으면 아래 버튼을 눌러 주세요.</p>
      )}
      {link && (
        <a className="btn-main" href={link}>
          TAVO LABS 앱으로 돌아가기
        </a>
      )}
      <button className="btn text-soft" type="button" onClick={onOtherAccount}>
        다른 계정으로 로그인
      </button>
    </main>
  );
}

/** Opened in the user's own browser by the desktop application. */
export function AppLoginPage() {
  const [query] = useSearchParams();
  return (
    <SignedIn initialMode={query.get('mode') === 'signup' ? 'signup' : 'login'}>
      {(user, setUser) => (
        <Return
          challenge={query.get('challenge') ?? ''}
          user={user}
          onOtherAccount={() => setUser(undefined)}
        />
      )}
    </SignedIn>
  );
}
