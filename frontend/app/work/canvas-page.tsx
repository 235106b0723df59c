import { useEffect } from 'react';
import { useEmbedBridge } from '../../lib/host/embed-bridge.ts';
import { NotLoaded } from '../../lib/ui/not-loaded.tsx';
import { Spinner } from '../../lib/ui/spinner.tsx';
import { openFromUrl } from './state/opening.ts';
import { useCanvas } from './state/store.ts';
import { watchCanvas } from './state/watching.ts';
import { Board } from './views/board/board.tsx';
import { MessageLine } from './views/message-line.tsx';
import { SidePanel } from './views/panel/side-panel.tsx';
import { TopBar } from './views/top-bar.tsx';

export function CanvasPage() {
  useEmbedBridge();
  useEffect(() => {
    const endWatching = watchCanvas();
    openFromUrl();
    return endWatching;
  }, []);
  const signedIn = useCanvas((state) => state.user !== undefined);
  const failure = useCanvas((state) => state.failure);

  if (failure) return <NotLoaded reason={failure} />;
  if (!signedIn)
    return (
      <div className="relative h-full">
        <Spinner />
        <MessageLine />
      </div>
    );
  return (
    <div className="flex h-full">
      <main className="flex min-w-0 flex-1 flex-col">
        <TopBar />
        <div className="relative min-h-0 flex-1">
          <Board />
          <MessageLine />
        </div>
      </main>
      <SidePanel />
    </div>
  );
}
