import { useEffect, useState } from 'react';
import { useSearchParams } from 'wouter';
import { SignedIn } from '../../lib/account/signed-in.tsx';
import { messageOf, type User } from '../../lib/api/index.ts';
import { call } from '../../lib/api/request.ts';

const nameOf = ({ nickname, user_id }: User) => nickname || user_id;

/** Hands the browser's sign-in back to the application that asked for it. */
function Return({ challenge, user }: { challenge: string; user: User }) {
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
    <>
      <h1 className="text-xl font-semibold">{nameOf(user)}님, 로그인했어요</h1>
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
    </>
  );
}

/** Opened in the user's own browser by the desktop application. */
export function AppLoginPage() {
  const [query] = useSearchParams();
  const [isMeant, setMeant] = useState(false);
  return (
    <SignedIn
      initialMode={query.get('mode') === 'signup' ? 'signup' : 'login'}
      onLogin={() => setMeant(true)}
    >
      {(user, setUser) => (
        <main className="flex min-h-full flex-col items-center justify-center gap-3 p-6 text-center">
          {isMeant ? (
            <Return challenge={query.get('challenge') ?? ''} user={user} />
          ) : (
            <>
              {/* Whoever was signed in here before may be someone else. */}
              <h1 className="text-xl font-semibold">TAVO LABS 앱에 로그인</h1>
              <button className="btn-main" type="button" onClick={() => setMeant(true)}>
                {nameOf(user)}님으로 계속
              </button>
            </>
          )}
          <button className="btn text-soft" type="button" onClick={() => setUser(undefined)}>
            다른 계정으로 로그인
          </button>
        </main>
      )}
    </SignedIn>
  );
}
