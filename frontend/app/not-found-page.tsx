import { useEmbedBridge } from '../lib/host/embed-bridge.ts';

export function NotFoundPage() {
  useEmbedBridge();
  return (
    <main className="flex min-h-full flex-col items-center justify-center gap-2 p-6 text-center">
      <h1 className="text-xl font-semibold">페이지를 찾을 수 없어요</h1>
      <p className="text-soft">주소를 다시 확인해 주세요.</p>
      <a className="btn-line" href="/studio/" target="_top">
        Studio 열기
      </a>
    </main>
  );
}
