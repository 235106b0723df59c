/** Model, prompt and the ways to run a generating node. */
import { useId } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { WorkflowNode } from '../../../../lib/api/index.ts';
import { kindLabel } from '../../../../lib/runs/labels.ts';
import { linkedTypes } from '../../rules/links.ts';
import { acceptsSource } from '../../rules/models.ts';
import { PLACEHOLDERS } from '../../rules/nodes.ts';
import { chooseModel, updateNode } from '../../state/editing.ts';
import { openNodeWindow, runNode } from '../../state/running.ts';
import { jobKey, useCanvas } from '../../state/store.ts';
import { TextField } from './parts.tsx';

type NodeProps = { node: WorkflowNode };

export function ModelField({ node }: NodeProps) {
  const id = useId();
  const models = useCanvas((state) => state.models[node.type]) ?? [];
  const sources = useCanvas(useShallow((state) => linkedTypes(state.nodes, node)));
  const isUnknown = node.model && !models.some((model) => model.id === node.model);
  return (
    <div className="flex min-w-0 flex-1 flex-col gap-1">
      <label className="text-xs font-semibold text-soft" htmlFor={id}>
        모델
      </label>
      <select
        id={id}
        className="field py-1.5 disabled:opacity-60"
        value={node.model ?? ''}
        onChange={(event) => chooseModel(node.id, event.target.value || undefined)}
      >
        <option value="">기본 모델 (실행 시 선택)</option>
        {/* Else the default would look chosen, and could not be. */}
        {isUnknown && <option hidden>{node.model}</option>}
        {models.map((model) => {
          const refused = sources.filter((type) => !acceptsSource(model, type)).map(kindLabel);
          return (
            <option key={model.id} value={model.id} disabled={refused.length > 0}>
              {refused.length > 0 ? `${model.name} — ${refused.join('·')} 입력 못 받음` : model.name}
            </option>
          );
        })}
      </select>
    </div>
  );
}

function RunButton({ node, label, title }: NodeProps & { label: string; title: string }) {
  const busy = useCanvas((state) => state.busy);
  const job = useCanvas((state) => state.jobStates[jobKey(node)]);
  const isWorking = busy || job !== undefined;
  return (
    <button
      className="btn-main flex-1"
      type="button"
      title={title}
      disabled={job !== undefined}
      onClick={() => runNode(node.id)}
    >
      {isWorking ? (job === 'queued' ? '대기 중…' : '실행 중…') : label}
    </button>
  );
}

export function WindowButton({ node, title }: NodeProps & { title: string }) {
  return (
    <button
      className="btn-line whitespace-nowrap"
      type="button"
      title={title}
      onClick={() => openNodeWindow(node.id)}
    >
      창으로 열기 ↗
    </button>
  );
}

/**
 * Once a chat has an answer, its prompt is folded away as the first message. The first letter typed there clears the
 * answer: the field is the same element in both forms, so that typing goes on, in the middle of a syllable too.
 */
export function GeneratingFields({ node, hasChat }: NodeProps & { hasChat: boolean }) {
  return (
    <>
      {!hasChat && <ModelField node={node} />}
      <details open={!hasChat}>
        <summary className="cursor-pointer pb-1 text-soft" hidden={!hasChat}>
          첫 메시지 · 처음부터 다시 실행
        </summary>
        <TextField
          label={hasChat ? '첫 메시지' : '프롬프트'}
          rows={hasChat ? 4 : 10}
          placeholder={PLACEHOLDERS[node.type]}
          value={node.prompt}
          onChange={(prompt) => updateNode(node.id, { prompt })}
        />
        <div className="mt-3 flex gap-1.5">
          {hasChat ? (
            <RunButton
              node={node}
              label="▷ 처음부터 다시 실행"
              title="첫 메시지로 다시 실행합니다 — 지금 대화 대신 새 답변이 노드 결과가 됩니다"
            />
          ) : (
            <>
              <RunButton
                node={node}
                label="▷ 실행"
                title="저장한 뒤 이 자리에서 실행하고 결과를 노드에 채웁니다"
              />
              <WindowButton node={node} title="이 노드를 창으로 열어 옵션을 조정하며 실행합니다" />
            </>
          )}
        </div>
      </details>
    </>
  );
}
