import { useEffect } from 'react';
import { tellUnseen } from '../host/sending.ts';

/** In the place of a page that lacks what it can't be used without. */
export function NotLoaded({ reason = '연결을 확인해 주세요.' }: { reason?: string }) {
  const text = `페이지를 불러오지 못했어요 — ${reason}`;
  useEffect(() => tellUnseen(text), [text]);
  return (
    <main className="flex h-full flex-col items-center justify-center gap-3" data-failed>
      <p role="alert">{text}</p>
      <button className="btn-line" type="button" onClick={() => location.reload()}>
        다시 시도
      </button>
    </main>
  );
}
