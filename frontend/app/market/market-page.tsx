import { useCallback, useEffect, useState } from 'react';
import { messageOf, studioApi, type Workflow } from '../../lib/api/index.ts';
import { useEmbedBridge } from '../../lib/host/embed-bridge.ts';
import { openTool } from '../../lib/host/messages.ts';
import { ErrorLine } from '../../lib/ui/error-line.tsx';
import { Spinner } from '../../lib/ui/spinner.tsx';
import { MARKET_FILTERS, offeredWorkflows, runPublishedWorkflow } from './market.ts';
import { WorkflowCard } from './workflow-card.tsx';

export function MarketPage() {
  useEmbedBridge();
  const embedded = Boolean(new URLSearchParams(location.search).get('embed'));
  useEffect(() => {
    if (!embedded) location.replace('/');
  }, [embedded]);
  return embedded && <Market />;
}

function Market() {
  const [workflows, setWorkflows] = useState<Workflow[]>();
  const [error, setError] = useState('');
  const [filter, setFilter] = useState('');
  const [search, setSearch] = useState('');
  const [starting, setStarting] = useState(false);

  const load = useCallback(() => {
    setError('');
    studioApi
      .listWorkflows()
      .then(setWorkflows, (failure) =>
        setError(`워크플로우를 불러오지 못했습니다: ${messageOf(failure, '연결 오류')}`),
      );
  }, []);
  useEffect(load, [load]);

  function open({ id }: Workflow) {
    setError('');
    openTool({ app: 'canvas', wf: id });
  }

  async function run(workflow: Workflow) {
    setError('');
    setStarting(true);
    await runPublishedWorkflow(workflow, setError).catch((failure) =>
      setError(messageOf(failure, '연결 오류')),
    );
    setStarting(false);
  }

  const offered = workflows && offeredWorkflows(workflows, filter, search);
  return (
    <main className="h-full overflow-y-auto [scrollbar-gutter:stable]">
      <div className="mx-auto flex max-w-6xl flex-col gap-5 px-6 py-8">
        <header className="text-center">
          <h1 className="text-2xl font-bold">워크플로우를 골라 바로 만들어 보세요.</h1>
          <p className="mt-1 text-soft">필요한 걸 물어보고, 프롬프트를 다듬고, 결과까지 이어집니다.</p>
        </header>
        <div className="flex flex-wrap items-center gap-1.5">
          {MARKET_FILTERS.map(([value, label]) => (
            <button
              key={value}
              className="chip"
              type="button"
              aria-pressed={filter === value}
              onClick={() => setFilter(value)}
            >
              {label}
            </button>
          ))}
          <input
            className="field mx-1.5 min-w-40 flex-1 py-1.5"
            type="search"
            placeholder="워크플로우 검색"
            aria-label="워크플로우 검색"
            value={search}
            onChange={(event) => setSearch(event.target.value)}
          />
          <button
            className="btn-line text-sm"
            type="button"
            disabled
            title="내 워크플로우를 마켓에 등록 — 9월 오픈 예정"
          >
            ＋ 내 워크플로우 올리기 (준비 중)
          </button>
        </div>
        <ErrorLine text={error} {...(!workflows && { onReload: load })} />
        {!offered && !error && <Spinner />}
        {offered?.length === 0 && <p className="py-16 text-center text-soft">검색 결과가 없습니다.</p>}
        <div className="grid auto-rows-fr grid-cols-[repeat(auto-fill,minmax(16rem,1fr))] gap-4">
          {offered?.map((workflow) => (
            <WorkflowCard
              key={workflow.id}
              workflow={workflow}
              busy={starting}
              onOpen={() => open(workflow)}
              onRun={() => run(workflow)}
            />
          ))}
        </div>
      </div>
    </main>
  );
}
