import { type ComponentType, useEffect, useState } from 'react';

function NotLoaded() {
  return (
    <main className="flex h-full flex-col items-center justify-center gap-3">
      <p role="alert">페이지를 불러오지 못했어요 — 연결을 확인해 주세요.</p>
      <button className="btn-line" type="button" onClick={() => location.reload()}>
        다시 시도
      </button>
    </main>
  );
}

/** Shows a page once its code is there. React's own `lazy` holds it back for 300 ms more, against flicker. */
export function OnDemand({ load }: { load: () => Promise<ComponentType> }) {
  const [{ Page }, setLoaded] = useState<{ Page?: ComponentType }>({});
  useEffect(() => {
    load().then(
      (Page) => setLoaded({ Page }),
      (error) => {
        reportError(error);
        setLoaded({ Page: NotLoaded });
      },
    );
  }, [load]);
  return Page && <Page />;
}
