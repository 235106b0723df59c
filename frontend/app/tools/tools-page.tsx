import { useEffect } from 'react';
import { isEmbedded } from '../../lib/account/admission.ts';
import { SignedIn } from '../../lib/account/signed-in.tsx';
import { formatElapsed } from '../../lib/base/times.ts';
import { useEmbedBridge } from '../../lib/host/embed-bridge.ts';
import { useElapsed } from '../../lib/ui/elapsed.ts';
import { ErrorLine } from '../../lib/ui/error-line.tsx';
import { useDropTarget } from './drop-target.ts';
import { DropZone } from './drop-zone.tsx';
import { Results } from './results.tsx';
import { pendingName } from './rules.ts';
import { runTool, selectTool, takePendingSource, useTools } from './state.ts';
import { CONVERT_TOOLS, type ConvertTool } from './tools.ts';

function ToolCard({ tool, icon }: { tool: ConvertTool; icon: string }) {
  const selected = useTools((state) => state.tool === tool);
  return (
    <button
      className="flex items-center gap-2.5 rounded-xl border border-line bg-panel px-3 py-2 text-left transition-colors hover:border-brand/50 aria-pressed:border-brand aria-pressed:bg-brand/10 aria-pressed:ring-1 aria-pressed:ring-brand data-over:border-brand data-over:bg-brand/20"
      type="button"
      aria-pressed={selected}
      onClick={() => selectTool(tool)}
      {...useDropTarget(tool)}
    >
      <span className="text-xl" aria-hidden="true">
        {icon}
      </span>
      <span>
        <span className="block font-semibold">{tool.name}</span>
        <span className="block text-xs text-soft">{tool.desc}</span>
      </span>
    </button>
  );
}

function Heading() {
  const pending = useTools((state) => (state.files.length === 0 ? state.pending : ''));
  return (
    <header className="mb-2">
      <h1 className="text-xl font-bold">파일 변환 도구</h1>
      <p className="text-soft">
        변환할 도구를 고르고 파일을 끌어다 놓으세요. 결과가 여러 개면 자동으로 ZIP으로 묶어 드립니다.
      </p>
      {pending && (
        <p className="mt-1 wrap-anywhere text-brand">
          📎 <b>{pendingName(pending)}</b> 파일이 준비됐어요 — 도구를 고르면 자동으로 담깁니다.
        </p>
      )}
    </header>
  );
}

function Action() {
  const { tool, files, busy, error } = useTools();
  const elapsed = formatElapsed(useElapsed(busy));
  const label = busy ? `변환 중 ${elapsed} 경과` : '변환';
  return (
    <>
      <div className="card flex items-center justify-between py-1.5 pr-1.5 pl-4">
        <span className={tool ? 'font-semibold' : 'text-soft'}>{tool?.name ?? '도구 없음'}</span>
        <button
          className="btn-main min-w-20 tabular-nums"
          type="button"
          title={label}
          aria-label={label}
          disabled={busy || !tool || files.length === 0}
          onClick={runTool}
        >
          {busy ? elapsed : '▷'}
        </button>
      </div>
      <ErrorLine text={error} />
      <p className="text-center text-xs text-soft">
        {busy
          ? '파일이 크면 몇 분 걸립니다 · 창을 닫아도 결과는 라이브러리에 저장됩니다'
          : '크레딧 차감 없음 · 서버에서 바로 변환'}
      </p>
    </>
  );
}

function Converter() {
  // A file that misses the zone is taken too: the browser would open it in place of the page.
  const anywhere = useDropTarget();
  return (
    <main className="flex h-full flex-col" {...anywhere}>
      <div className="min-h-24 overflow-y-auto px-5 pt-5 pb-3">
        <div className="@container mx-auto flex max-w-5xl flex-col gap-2">
          <Heading />
          {CONVERT_TOOLS.map(({ title, icon, items }) => (
            <section key={title} className="grid gap-x-2 gap-y-1 @2xl:grid-cols-[5.5rem_1fr]">
              <h2 className="text-sm font-semibold text-soft @2xl:pt-4">{title}</h2>
              <div className="grid gap-2 @xl:grid-cols-3">
                {items.map((tool) => (
                  <ToolCard key={tool.id} tool={tool} icon={icon} />
                ))}
              </div>
            </section>
          ))}
          <Results />
        </div>
      </div>
      <div className="px-5 pt-1 pb-3">
        <div className="mx-auto flex max-w-5xl flex-col gap-2">
          <DropZone />
          <Action />
        </div>
      </div>
    </main>
  );
}

export function ConvertToolsPage() {
  useEmbedBridge();
  useEffect(() => takePendingSource(location.search), []);
  return <SignedIn admits={isEmbedded}>{() => <Converter />}</SignedIn>;
}
