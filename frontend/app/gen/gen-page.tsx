import { useEffect, useState } from 'react';
import { SignedIn } from '../../lib/account/signed-in.tsx';
import { useEmbedBridge } from '../../lib/host/embed-bridge.ts';
import { NotLoaded } from '../../lib/ui/not-loaded.tsx';
import { Spinner } from '../../lib/ui/spinner.tsx';
import { type PageRequest, readRequest } from './rules/request.ts';
import { takeFiles } from './state/attach.ts';
import { followDeletions } from './state/deletions.ts';
import { followPrice } from './state/estimate.ts';
import { followSession } from './state/following.ts';
import { talkToHost } from './state/host.ts';
import { startWorkspace } from './state/start.ts';
import { useWorkspace } from './state/workspace.ts';
import { ChatView } from './views/chat/chat-view.tsx';
import { LibraryPanel } from './views/library/library-panel.tsx';
import { MediaView } from './views/media/media-view.tsx';
import { StepBar } from './views/step-bar.tsx';

function TabView() {
  const tab = useWorkspace((state) => state.tab);
  const ready = useWorkspace((state) => state.ready);
  const failure = useWorkspace((state) => state.failure);
  if (failure) return <NotLoaded reason={failure} />;
  if (!ready) return <Spinner />;
  if (tab === 'library') return <LibraryPanel />;
  return tab === 'text' ? <ChatView /> : <MediaView />;
}

function Workspace({ request }: { request: PageRequest }) {
  useEffect(followPrice, []);
  useEffect(takeFiles, []);
  useEffect(followDeletions, []);
  useEffect(followSession, []);
  useEffect(() => {
    void startWorkspace(request);
  }, [request]);
  return (
    <main className="flex h-full flex-col">
      <StepBar />
      <TabView />
    </main>
  );
}

/** Chat, pictures, video, sound or the library: the one of them that the address names. */
export function GenerationWorkspace() {
  useEmbedBridge();
  const [request] = useState(() => readRequest(new URLSearchParams(location.search)));
  useEffect(() => {
    if (!request) return location.replace('/');
    return talkToHost();
  }, [request]);
  return request && <SignedIn>{() => <Workspace request={request} />}</SignedIn>;
}
