import { LoginPanel } from '../../lib/account/login-panel.tsx';

export function SignupPage() {
  return (
    <>
      <LoginPanel initialMode="signup" onLogin={() => location.assign('/studio')} />
      <a className="btn fixed bottom-6 left-1/2 -translate-x-1/2 text-soft" href="/">
        ← 처음 화면으로
      </a>
    </>
  );
}
