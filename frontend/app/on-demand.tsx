import { type ComponentType, useEffect, useState } from 'react';
import { NotLoaded } from '../lib/ui/not-loaded.tsx';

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
