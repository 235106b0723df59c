import { useEffect, useReducer, useRef } from 'react';
import { Redirect, useLocation, useRouter } from 'wouter';
import { useHistoryState } from 'wouter/use-browser-location';
import { buildOpenUrl } from '../../lib/host/open-request.ts';
import { findTool } from '../../lib/host/tools.ts';
import { raiseCreditEvent } from './credits.ts';
import { type Entry, type OpenPage, openPages, showPage } from './frames.ts';
import { followOrders } from './orders.ts';
import { UnfinishedPages } from './rail.tsx';
import { SessionRail } from './session-rail.tsx';
import { UnseenNotes } from './unseen-notes.tsx';
import { WorkflowRail } from './workflow-rail.tsx';

const WITH_SESSIONS = ['text', 'image', 'video', 'audio'];

/** One tool as a full page in a frame; it speaks to us only by window messages. */
export function ToolPage({ id, userId }: { id: string; userId: string }) {
  const [, navigate] = useLocation();
  const router = useRouter();
  // Not `useSearch`: it decodes the query, and parsing that again would turn an escaped "+" into a space.
  const named = router.searchHook(router);
  const entry = useHistoryState<Entry | null>();
  // What an address names, such as a prompt, is for whoever was there first: the next user may go back to it.
  const isAnothers = entry !== null && entry.user !== userId;
  const [search, page] = isAnothers ? ['', ''] : [named, entry?.page];
  const room = useRef<HTMLDivElement>(null);
  const [, redraw] = useReducer((count: number) => count + 1, 0);

  const tool = findTool(id);
  const query = new URLSearchParams(search);
  useEffect(() => {
    if (!room.current || !tool) return;
    const here = `/studio/${id}${search}`;
    const shown = showPage(room.current, here, tool, page);
    shown.frame.title = tool.label; // the library becomes the tool that its user goes on with
    const { place } = shown; // it may have come to another one since
    if (shown.id !== page || place !== here)
      history.replaceState({ user: userId, page: shown.id } satisfies Entry, '', place);
    redraw();
  }, [id, search, page, tool, userId]);
  useEffect(followOrders, []);

  useEffect(() => {
    const onMessage = ({ source, origin, data }: MessageEvent) => {
      const sender = openPages().find(({ frame }) => frame.contentWindow === source);
      if (!sender || origin !== location.origin) return;
      const isShown = !sender.frame.inert;
      if (!isShown) redraw(); // the rail and the notes show what it says
      if (data?.type === 'qd:credit') raiseCreditEvent();
      if (data?.type === 'qd:dirty') {
        sender.isDirty = data.dirty === true;
        sender.words = String(data.words ?? '');
      }
      if (data?.type === 'qd:passed') sender.isPassed = true;
      if (data?.type === 'qd:unseen' && !isShown) sender.note = String(data.text);
      if (data?.type === 'qd:place') {
        if (data.app) sender.tool = data.app;
        const app = sender.tool;
        // The page has gone on to that place by itself: it must not be loaded again for that.
        sender.place = buildOpenUrl({ ...data, app }) ?? `/studio/${app}`;
        if (isShown) history.replaceState(history.state, '', sender.place);
      }
      if (data?.type === 'qd:open' && isShown) {
        const address = buildOpenUrl(data);
        if (address) navigate(address);
      }
    };
    addEventListener('message', onMessage);
    return () => removeEventListener('message', onMessage);
  }, [navigate]);

  if (!tool) return <Redirect to="/studio/image" replace />;
  const open = ({ id: page, place }: Pick<OpenPage, 'id' | 'place'> = { id: '', place: `/studio/${id}` }) =>
    navigate(place, { state: { user: userId, page } satisfies Entry });
  return (
    <div className="flex min-h-0 flex-1">
      {id === 'canvas' && <WorkflowRail active={query.get('wf')} onOpen={open} />}
      {WITH_SESSIONS.includes(id) && (
        <SessionRail
          key={id}
          tool={id}
          session={query.get('rsid')}
          reuse={query.get('reuse')}
          onOpen={open}
        />
      )}
      {id === 'tools' && (
        <aside className="w-56 shrink-0 border-r border-line bg-panel p-2 not-has-[button]:hidden max-sm:hidden">
          <UnfinishedPages tool={id} onOpen={open} />
        </aside>
      )}
      <div ref={room} className="relative min-w-0 flex-1" />
      <UnseenNotes userId={userId} onClose={redraw} />
    </div>
  );
}
