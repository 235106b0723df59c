import { type ComponentType, useEffect, useState } from 'react';

/** A page whose code comes when it is first shown. React's `lazy` would leave the window empty for 300 ms at least. */
export function loadPage(load: () => Promise<ComponentType>): ComponentType {
  let loaded: ComponentType | null = null;
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each page, when the module loads
  return function LoadedPage() {
    const [Page, setPage] = useState(() => loaded);
    const [failure, setFailure] = useState<{ readonly error: unknown } | null>(null);
    useEffect(() => {
      if (loaded) return;
      load().then(
        (page) => {
          loaded = page;
          setPage(() => page);
        },
        (error: unknown) => setFailure({ error }),
      );
    }, []);
    if (failure) throw failure.error;
    return Page && <Page />;
  };
}
