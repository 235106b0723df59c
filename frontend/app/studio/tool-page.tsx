import { useEffect, useReducer, useRef } from 'react';
import { Redirect, useLocation, useRouter } from 'wouter';
import { useHistoryState } from 'wouter/use-browser-location';
import { buildOpenUrl, forwardParams } from '../../lib/host/open-request.ts';
import { findTool } from '../../lib/host/tools.ts';
import { CREDIT_EVENT, followOrders } from './credits.ts';
import { type Entry, showFrame, toolFrames } from './frames.ts';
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
    const src = tool.src + forwardParams(new URLSearchParams(search));
    const frame = showFrame(room.current, here, { ...tool, src }, page);
    const { place } = frame.dataset; // it may have come to another one since
    if (frame.id !== page || place !== here)
      history.replaceState({ user: userId, page: frame.id } satisfies Entry, '', place);
    redraw();
  }, [id, search, page, tool, userId]);
  useEffect(followOrders, []);

  useEffect(() => {
    const onMessage = ({ source, origin, data }: MessageEvent) => {
      const frame = toolFrames().find(({ contentWindow }) => contentWindow === source);
      if (!frame || origin !== location.origin) return;
      if (data?.type === 'qd:credit') dispatchEvent(new Event(CREDIT_EVENT));
      if (data?.type === 'qd:dirty') frame.toggleAttribute('data-dirty', data.dirty === true);
      if (data?.type === 'qd:unseen' && frame.inert) {
        frame.dataset.note = String(data.text);
        redraw();
      }
      if (data?.type === 'qd:place') {
        const app = frame.dataset.tool;
        const address = app === 'edit' ? '/studio/edit' : buildOpenUrl({ ...data, app });
        if (!address) return;
        // The page has gone on to that place by itself: it must not be loaded again for that.
        frame.dataset.place = address;
        if (!frame.inert) history.replaceState(history.state, '', address);
      }
      if (data?.type === 'qd:open' && !frame.inert) {
        const address = buildOpenUrl(data);
        if (address) navigate(address);
      }
    };
    addEventListener('message', onMessage);
    return () => removeEventListener('message', onMessage);
  }, [navigate]);

  if (!tool) return <Redirect to="/studio/image" replace />;
  const onNew = () => navigate(`/studio/${id}`, { state: { user: userId, page: '' } satisfies Entry });
  return (
    <div className="flex min-h-0 flex-1">
      {id === 'canvas' && <WorkflowRail active={query.get('wf')} onNew={onNew} />}
      {WITH_SESSIONS.includes(id) && (
        <SessionRail
          key={id}
          tool={id}
          session={query.get('rsid')}
          reuse={query.get('reuse')}
          onNew={onNew}
        />
      )}
      <div ref={room} className="relative min-w-0 flex-1" />
      <UnseenNotes userId={userId} onClose={redraw} />
    </div>
  );
}
