import { useLocation } from 'wouter';
import { useEmbedBridge } from '../lib/host/embed-bridge.ts';

const COMING: Readonly<Record<string, string>> = {
  '/work': 'Canvas',
  '/market': '워크플로우 마켓',
  '/tools': '파일 도구',
  '/mail': '메시지',
  '/admin': '관리자 화면',
  '/reset': '비밀번호 재설정',
};

/** Says plainly that a page isn't there: one that follows later, or none at all. */
export function NotYetPage() {
  useEmbedBridge();
  const [path] = useLocation();
  const name = COMING[path.replace(/\/+$/, '')];
  return (
    <main className="flex min-h-full flex-col items-center justify-center gap-2 p-6 text-center">
      <h1 className="text-xl font-semibold">{name ? `${name} — 준비 중` : '페이지를 찾을 수 없어요'}</h1>
      <p className="text-soft">
        {name ? '아직 쓸 수 없어요. 지금은 편집기를 쓸 수 있어요.' : '주소를 다시 확인해 주세요.'}
      </p>
      <a className="btn border border-line" href="/studio/edit" target="_top">
        편집기 열기
      </a>
    </main>
  );
}
