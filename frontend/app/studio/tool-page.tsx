import { useEffect, useRef } from 'react';
import { Redirect, useLocation, useRouter } from 'wouter';
import { buildOpenUrl, forwardParams } from '../../lib/host/open-request.ts';
import { findTool } from '../../lib/host/tools.ts';
import { mayLeaveTool } from '../../lib/ui/leaving.ts';
import { CREDIT_EVENT, followOrders } from './credits.ts';
import { showFrame, toolFrames } from './frames.ts';
import { SessionRail } from './session-rail.tsx';
import { WorkflowRail } from './workflow-rail.tsx';

const WITH_SESSIONS = ['text', 'image', 'video', 'audio'];

/** One tool as a full page in a frame; it speaks to us only by window messages. */
export function ToolPage({ id }: { id: string }) {
  const [, navigate] = useLocation();
  const router = useRouter();
  // Not `useSearch`: it decodes the query, and parsing that again would turn an escaped "+" into a space.
  const search = router.searchHook(router);
  const room = useRef<HTMLDivElement>(null);

  const tool = findTool(id);
  const query = new URLSearchParams(search);
  const show = (isNew = false) => {
    if (room.current && tool)
      showFrame(room.current, id + search, { ...tool, src: tool.src + forwardParams(query) }, isNew);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: what it shows follows from the place
  useEffect(() => show(), [id, search]);
  useEffect(followOrders, []);

  useEffect(() => {
    const onMessage = ({ source, origin, data }: MessageEvent) => {
      const frame = toolFrames().find(({ contentWindow }) => contentWindow === source);
      if (!frame || origin !== location.origin) return;
      const app = frame.dataset.place?.replace(/\?.*/, '');
      if (data?.type === 'qd:credit') dispatchEvent(new Event(CREDIT_EVENT));
      if (data?.type === 'qd:dirty' && app === 'canvas')
        frame.toggleAttribute('data-dirty', data.dirty === true);
      if (data?.type === 'qd:place' && (app === 'canvas' || app === 'edit')) {
        const address = app === 'edit' ? '/studio/edit' : buildOpenUrl({ ...data, app });
        if (!address) return;
        // The page has gone on to that place by itself: it must not be loaded again for that.
        frame.dataset.place = address.replace('/studio/', '');
        if (!frame.hidden) history.replaceState(null, '', address); // past the question whether to leave
      }
      if (data?.type === 'qd:open' && !frame.hidden) {
        const address = buildOpenUrl(data);
        if (!address) return;
        frame.removeAttribute('data-dirty');
        navigate(address);
      }
    };
    addEventListener('message', onMessage);
    return () => removeEventListener('message', onMessage);
  }, [navigate]);

  if (!tool) return <Redirect to="/studio/image" replace />;
  const reload = async () => {
    if (await mayLeaveTool()) show(true);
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
      <div ref={room} className="contents" />
    </div>
  );
}
