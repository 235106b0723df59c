import { useEffect, useRef, useState } from 'react';
import { Redirect, useLocation, useRouter } from 'wouter';
import { buildOpenUrl, forwardParams } from '../../lib/host/open-request.ts';
import { findTool } from '../../lib/host/tools.ts';
import { CREDIT_EVENT } from './credits.ts';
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

  useEffect(() => {
    const onMessage = (event: MessageEvent) => {
      const tool = frame.current?.contentWindow;
      if (!tool || event.source !== tool || event.origin !== location.origin) return;
      if (event.data?.type === 'qd:credit') dispatchEvent(new Event(CREDIT_EVENT));
      if (event.data?.type === 'qd:open') {
        const address = buildOpenUrl(event.data);
        if (address) navigate(address);
      }
    };
    addEventListener('message', onMessage);
    return () => removeEventListener('message', onMessage);
  }, [navigate]);

  const tool = findTool(id);
  if (!tool) return <Redirect to="/studio/image" replace />;
  const query = new URLSearchParams(search);
  const src = tool.src + forwardParams(query);
  const onNew = () => (query.size > 0 ? navigate(`/studio/${id}`) : setFresh(fresh + 1));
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
      <iframe
        key={`${src} ${fresh}`}
        ref={frame}
        className="min-w-0 flex-1 border-0"
        src={src}
        title={tool.label}
        allow="fullscreen; microphone; clipboard-read; clipboard-write"
      />
    </div>
  );
}
