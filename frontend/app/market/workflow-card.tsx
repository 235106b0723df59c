import type { Workflow } from '../../lib/api/index.ts';
import { kindLabel } from '../../lib/runs/labels.ts';

interface WorkflowCardProps {
  workflow: Workflow;
  busy: boolean;
  onOpen: () => void;
  onRun: () => void;
}

export function WorkflowCard({ workflow, busy, onOpen, onRun }: WorkflowCardProps) {
  const { name, description, emoji, gradient, category, graph, author, price = 0 } = workflow;
  return (
    <article className="card flex flex-col overflow-hidden" aria-label={name}>
      <div className="grid h-28 place-items-center bg-raised text-5xl" style={{ background: gradient }}>
        {emoji}
      </div>
      <div className="flex flex-1 flex-col gap-2 p-4">
        <h2 className="text-lg font-semibold wrap-anywhere">{name}</h2>
        <p className="flex-1 text-sm wrap-anywhere text-soft">{description}</p>
        <p className="flex items-baseline gap-2 text-sm">
          <span className="shrink-0 rounded-full bg-brand/10 px-2 py-0.5 text-xs font-medium text-brand empty:hidden">
            {kindLabel(category)}
          </span>
          <span>{graph.nodes.map((node) => kindLabel(node.type)).join(' → ')}</span>
        </p>
        <p className="flex justify-between gap-2 text-sm">
          <span className="truncate text-soft">{author}</span>
          <span className="shrink-0 font-semibold">{price > 0 ? `${price} 크레딧` : '무료'}</span>
        </p>
        <div className="mt-1 grid grid-cols-2 gap-2">
          <button className="btn-line" type="button" title="Canvas 에서 노드 편집" onClick={onOpen}>
            🧩 Canvas
          </button>
          <button className="btn-main" type="button" disabled={busy} onClick={onRun}>
            실행
          </button>
        </div>
      </div>
    </article>
  );
}
