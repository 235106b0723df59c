import { useEffect, useState } from 'react';
import { LoginPanel } from '../../lib/account/login-panel.tsx';
import { signOut } from '../../lib/account/sign-out.ts';
import { studioApi, type User } from '../../lib/api/index.ts';
import { insideDesktop } from '../../lib/host/desktop.ts';
import { Modal } from '../../lib/ui/modal.tsx';

function SignIn({ onLogin }: { onLogin: (user: User) => void }) {
  const [open, setOpen] = useState(false);
  const close = () => setOpen(false);
  return (
    <>
      <a className="btn" href="/signup">
        회원가입
      </a>
      <button className="btn-main" type="button" onClick={() => setOpen(true)}>
        로그인
      </button>
      {open && (
        <Modal label="로그인" onClose={close} className="w-full max-w-sm overflow-y-auto py-4">
          <LoginPanel onLogin={onLogin} />
          <button className="btn absolute top-3 right-3" type="button" aria-label="닫기" onClick={close}>
            ✕
          </button>
        </Modal>
      )}
    </>
  );
}

export function Header() {
  const [user, setUser] = useState<User>();
  useEffect(() => {
    // A failure means signed out.
    studioApi.me().then(setUser, () => {});
  }, []);
  const isOperator = user?.role === 'admin';
  return (
    <header className="sticky top-0 z-10 border-b border-line bg-panel/85 backdrop-blur">
      <div className="mx-auto flex max-w-6xl flex-wrap items-center gap-x-3 gap-y-1 px-4 py-2.5 whitespace-nowrap">
        <span className="flex items-center gap-2 text-lg font-bold">
          <img className="size-8" src="/tavo-logo.png" alt="" draggable={false} />
          <span>
            TAVO<span className="font-normal text-soft"> LABS</span>
          </span>
        </span>
        <nav className="flex max-sm:order-last max-sm:w-full max-sm:justify-center">
          <a className="btn" href="#products">
            다운로드
          </a>
          <a className="btn" href="#pricing">
            요금
          </a>
        </nav>
        <div className="ml-auto flex flex-wrap items-center justify-end gap-1">
          {user ? (
            <>
              <span className="max-w-32 truncate px-2 text-soft">{user.nickname || user.user_id}</span>
              {isOperator && (
                <a className="btn" href="/admin">
                  관리자
                </a>
              )}
              {/* The desktop window has no address bar: without this link there would be no way back. */}
              {(isOperator || insideDesktop) && (
                <a className="btn-main" href="/studio">
                  Studio 열기
                </a>
              )}
              <button className="btn" type="button" onClick={() => signOut(() => setUser(undefined))}>
                로그아웃
              </button>
            </>
          ) : (
            <SignIn onLogin={setUser} />
          )}
        </div>
      </div>
    </header>
  );
}
