import { useEffect } from 'react';
import { kindLabel } from '../../../lib/runs/labels.ts';
import {
  advanceRunStep,
  finishRun,
  openInCanvas,
  type RunBinding,
  sendResultToCanvas,
  useBinding,
} from '../state/binding.ts';
import { followCanvas } from '../state/following.ts';
import { isBusy, useWorkspace } from '../state/workspace.ts';

/** Shown while the page is a step of a workflow's run. */
export function StepBar() {
  const binding = useBinding((state) => state.binding);
  const busy = useWorkspace(isBusy);
  if (!binding) return null;
  const { flow, node, step, canvas } = binding;
  return (
    <fieldset
      className="flex h-12 min-w-0 shrink-0 items-center gap-2 border-b border-line bg-panel px-4 text-sm whitespace-nowrap"
      aria-label="워크플로우 단계"
      disabled={busy}
    >
      <b className="truncate">🧩 {flow.name}</b>
      <span className="mr-auto rounded-full bg-raised px-2 py-0.5 text-soft">
        {canvas ? `${node.id} 노드` : `${step + 1} / ${flow.graph.nodes.length} 단계`}
      </span>
      <button
        className="btn-line"
        type="button"
        title="이 실행을 Canvas 에서 열기"
        onClick={() => openInCanvas(binding)}
      >
        🧩 Canvas
      </button>
      {canvas ? <SendToCanvas binding={binding} /> : <GoOn binding={binding} />}
    </fieldset>
  );
}

const Done = ({ children }: { children: string }) => (
  <output className="px-2 font-semibold text-brand">✓ {children}</output>
);

function SendToCanvas({ binding }: { binding: RunBinding }) {
  const sent = useBinding((state) => state.sent !== '');
  useEffect(() => followCanvas(binding), [binding]);
  return (
    <>
      {sent && <Done>보냄</Done>}
      <button className="btn-main" type="button" onClick={() => sendResultToCanvas()}>
        {sent ? '다시 보내기 →' : '결과를 Canvas 로 →'}
      </button>
    </>
  );
}

function GoOn({ binding: { flow, step } }: { binding: RunBinding }) {
  const finished = useBinding((state) => state.finished);
  const next = flow.graph.nodes[step + 1];
  if (finished) return <Done>완료</Done>;
  return (
    <button className="btn-main" type="button" onClick={next ? advanceRunStep : finishRun}>
      {next ? `다음 단계 · ${kindLabel(next.type)} →` : '완료'}
    </button>
  );
}
