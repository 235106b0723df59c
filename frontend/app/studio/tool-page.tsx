import { useEffect, useRef, useState } from 'react';
import { Redirect, useLocation, useRouter } from 'wouter';
import { buildOpenUrl, forwardParams } from '../../lib/host/open-request.ts';
import { findTool } from '../../lib/host/tools.ts';
import { holdCanvas, mayLeaveTool } from '../../lib/ui/leaving.ts';
import { CREDIT_EVENT, followOrders } from './credits.ts';
import { SessionRail } from './session-rail.tsx';
import { WorkflowRail } from './workflow-rail.tsx';

const WITH_SESSIONS = ['text', 'image', 'video', 'audio'];

/** One tool as a full page in a frame; it speaks to us only by window messages. */
export function ToolPage({ id }: { id: string }) {
  const [, navigate] = useLocation();
  const router = useRouter();
  // Not `useSearch`: it decodes the query, and parsing that again would turn an escaped "+" into a space.
  const search = router.searchHook(router);
  const frame = useRef<HTMLIFrameElement>(null);
  const [fresh, setFresh] = useState(0);

  const tool = findTool(id);
  const query = new URLSearchParams(search);
  // The page in the frame has gone on to what the address names by now: it must not be loaded again for that.
  const own = useRef<{ place: string; src: string }>(undefined);
  const left = useRef(0);
  if (own.current && own.current.place !== id + search) {
    own.current = undefined;
    left.current++;
  }
  const src = own.current?.src ?? `${tool?.src}${forwardParams(query)}`;
  const frameKey = `${src} ${fresh} ${left.current}`;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each frame begins with nothing to lose
  useEffect(() => () => holdCanvas(false), [frameKey]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each frame may leave jobs behind
  useEffect(followOrders, [frameKey]);

  useEffect(() => {
    const onMessage = (event: MessageEvent) => {
      const tool = frame.current?.contentWindow;
      if (!tool || event.source !== tool || event.origin !== location.origin) return;
      if (event.data?.type === 'qd:credit') dispatchEvent(new Event(CREDIT_EVENT));
      if (event.data?.type === 'qd:dirty' && id === 'canvas') holdCanvas(event.data.dirty === true);
      if (event.data?.type === 'qd:place' && (id === 'canvas' || id === 'edit')) {
        const address = id === 'edit' ? '/studio/edit' : buildOpenUrl({ ...event.data, app: id });
        if (!address || address.endsWith(search || '?')) return;
        own.current = { place: address.replace('/studio/', ''), src };
        history.replaceState(null, '', address); // past the question whether to leave: the frame stays
      }
      if (event.data?.type === 'qd:open') {
        const address = buildOpenUrl(event.data);
        if (!address) return;
        holdCanvas(false);
        navigate(address);
      }
    };
    addEventListener('message', onMessage);
    return () => removeEventListener('message', onMessage);
  }, [navigate, id, search, src]);

  if (!tool) return <Redirect to="/studio/image" replace />;
  const reload = async () => {
    if (await mayLeaveTool()) setFresh(fresh + 1);
  };
  const onNew = () => (query.size > 0 ? navigate(`/studio/${id}`) : void reload());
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
      <iframe
        key={frameKey}
        ref={frame}
        className="min-w-0 flex-1 border-0"
        src={src}
        title={tool.label}
        allow="fullscreen; microphone; clipboard-read; clipboard-write"
      />
    </div>
  );
}
