import { useEffect, useRef, useState } from 'react';
import { Redirect, useLocation, useRouter } from 'wouter';
import { buildOpenUrl, forwardParams } from '../../lib/host/open-request.ts';
import { findTool } from '../../lib/host/tools.ts';
import { CREDIT_EVENT, followOrders } from './credits.ts';
import { mayReplace, showFrame, toolFrames, toolOf } from './frames.ts';
import { SessionRail } from './session-rail.tsx';
import { type Unseen, UnseenNotes } from './unseen-notes.tsx';
import { WorkflowRail } from './workflow-rail.tsx';

const WITH_SESSIONS = ['text', 'image', 'video', 'audio'];

/** One tool as a full page in a frame; it speaks to us only by window messages. */
export function ToolPage({ id, userId }: { id: string; userId: string }) {
  const [, navigate] = useLocation();
  const router = useRouter();
  // Not `useSearch`: it decodes the query, and parsing that again would turn an escaped "+" into a space.
  const named = router.searchHook(router);
  // What the place names, such as a prompt, is for whoever was there first: the next user may go back to it.
  const isAnothers = history.state !== null && history.state !== userId;
  const search = isAnothers ? '' : named;
  useEffect(() => {
    if (history.state !== userId) history.replaceState(userId, '', isAnothers ? location.pathname : null);
  });
  const room = useRef<HTMLDivElement>(null);
  const wantsNew = useRef(false);
  const [notes, setNotes] = useState<Unseen[]>([]);

  const tool = findTool(id);
  const query = new URLSearchParams(search);
  const show = () => {
    if (!room.current || !tool) return;
    const src = tool.src + forwardParams(query);
    const place = showFrame(room.current, id + search, { ...tool, src }, wantsNew.current);
    wantsNew.current = false;
    if (place !== id + search) navigate(`/studio/${place}`, { replace: true });
    setNotes((known) => known.filter(({ frame }) => frame.inert));
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: what it shows follows from the place
  useEffect(show, [id, search]);
  useEffect(followOrders, []);

  useEffect(() => {
    const onMessage = ({ source, origin, data }: MessageEvent) => {
      const frame = toolFrames().find(({ contentWindow }) => contentWindow === source);
      if (!frame || origin !== location.origin) return;
      if (data?.type === 'qd:credit') dispatchEvent(new Event(CREDIT_EVENT));
      if (data?.type === 'qd:dirty') frame.toggleAttribute('data-dirty', data.dirty === true);
      if (data?.type === 'qd:unseen' && frame.inert)
        setNotes((known) => [
          ...known.filter((note) => note.frame !== frame),
          { frame, text: String(data.text) },
        ]);
      if (data?.type === 'qd:place') {
        const app = toolOf(frame);
        const address = app === 'edit' ? '/studio/edit' : buildOpenUrl({ ...data, app });
        if (!address) return;
        // The page has gone on to that place by itself: it must not be loaded again for that.
        frame.dataset.place = address.replace('/studio/', '');
        if (!frame.inert) history.replaceState(null, '', address);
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
  const reload = async () => {
    if (!(await mayReplace())) return;
    wantsNew.current = true;
    show();
  };
  const onNew = () => {
    if (query.size === 0) return void reload();
    wantsNew.current = true;
    navigate(`/studio/${id}`);
  };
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
          onReopen={reload}
        />
      )}
      <div ref={room} className="relative min-w-0 flex-1" />
      <UnseenNotes notes={notes} onClose={(note) => setNotes(notes.filter((one) => one !== note))} />
    </div>
  );
}
