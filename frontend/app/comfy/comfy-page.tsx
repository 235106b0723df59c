import { useEffect } from 'react';
import { SignedIn } from '../../lib/account/signed-in.tsx';

/** Address of the node-graph service; empty until one is connected. */
const ADDRESS: string = import.meta.env.TAVO_PUBLIC_COMFY_URL ?? '';

function Content() {
  if (ADDRESS)
    return <iframe className="unzoomed block h-full w-full border-0" src={ADDRESS} title="Comfy" />;
  return (
    <main className="flex min-h-full flex-col items-center justify-center gap-3 p-6 text-center">
      <span className="text-5xl">🕸️</span>
      <h1 className="text-xl font-semibold">Comfy — 준비 중</h1>
      <p className="text-soft">
        노드 기반 고급 생성 파이프라인을 연결하고 있습니다.
        <br />
        열리면 메인 페이지에서 바로 들어올 수 있어요.
      </p>
      <a className="btn border border-line" href="/">
        메인으로
      </a>
    </main>
  );
}

export function ComfyPage() {
  useEffect(() => {
    document.title = 'TAVO LABS Comfy';
  }, []);
  return <SignedIn>{() => <Content />}</SignedIn>;
}
