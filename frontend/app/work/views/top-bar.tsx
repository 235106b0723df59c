import { useState } from 'react';
import type { Workflow } from '../../../lib/api/index.ts';
import { NAME_LIMIT } from '../rules/nodes.ts';
import { renameWorkflow } from '../state/editing.ts';
import { viewRound } from '../state/opening.ts';
import { runAll } from '../state/running.ts';
import { saveWorkflow } from '../state/saving.ts';
import { useCanvas } from '../state/store.ts';

export function TopBar() {
  const workflow = useCanvas((state) => state.workflow);
  const dirty = useCanvas((state) => state.dirty);
  const busy = useCanvas((state) => state.busy);
  return (
    <header className="@container shrink-0 border-b border-line bg-panel text-sm">
      {/* Of one height whatever it holds: a narrow bar always has two rows. */}
      <div className="flex h-20 flex-col justify-center gap-1 px-3 @xl:h-12 @xl:flex-row @xl:items-center @xl:gap-2">
        {workflow ? (
          <>
            <div className="flex h-8 min-w-0 items-center @xl:flex-1">
              <Title workflow={workflow} busy={busy} />
              {dirty && <span className="shrink-0 whitespace-pre text-soft"> · 수정됨</span>}
            </div>
            <div className="flex items-center justify-end gap-1.5 whitespace-nowrap">
              <RoundChooser busy={busy} />
              <button
                className="btn-main"
                type="button"
                disabled={busy}
                title={
                  dirty
                    ? "저장된 버전으로 실행합니다 (수정분은 '저장' 후 반영)"
                    : '이 워크플로우를 처음부터 실행합니다'
                }
                onClick={runAll}
              >
                ▷ {dirty ? '저장본 실행' : '전체 실행'}
              </button>
              <button
                className="btn-line"
                type="button"
                disabled={busy || !(dirty || workflow.builtin)}
                onClick={saveWorkflow}
              >
                {workflow.builtin ? '내 워크플로우로 저장' : '저장'}
              </button>
            </div>
          </>
        ) : (
          <p className="flex-1 content-center">
            <b className="text-base">Canvas </b>
            <span className="text-soft">워크플로우를 열어주세요</span>
          </p>
        )}
      </div>
    </header>
  );
}

const focus = (field: HTMLInputElement | null) => field?.focus();

function Title({ workflow: { emoji, name }, busy }: { workflow: Workflow; busy: boolean }) {
  const [editingName, setEditingName] = useState(false);
  if (!editingName)
    return (
      <button
        className="btn min-w-0 px-1.5 py-1 text-base"
        type="button"
        title="이름 변경"
        disabled={busy}
        onClick={() => setEditingName(true)}
      >
        {emoji} <b className="truncate">{name}</b> <span className="text-soft">✎</span>
      </button>
    );
  return (
    <input
      ref={focus}
      className="field max-w-sm py-1"
      aria-label="워크플로우 이름"
      defaultValue={name}
      maxLength={NAME_LIMIT}
      onBlur={({ target }) => {
        renameWorkflow(target.value);
        setEditingName(false);
      }}
      onKeyDown={({ key, currentTarget, nativeEvent }) => {
        if (nativeEvent.isComposing) return;
        if (key === 'Escape') currentTarget.value = name;
        if (key === 'Escape' || key === 'Enter') currentTarget.blur();
      }}
    />
  );
}

function RoundChooser({ busy }: { busy: boolean }) {
  const rounds = useCanvas((state) => state.rounds);
  const roundId = useCanvas((state) => state.roundId);
  if (rounds.length === 0) return null;
  return (
    <select
      className="field w-auto min-w-0 px-2 py-1.5"
      title="이 워크플로우를 돌린 회차 — 고르면 그때 결과를 봅니다"
      disabled={busy}
      value={roundId}
      onChange={({ target }) => {
        viewRound(target.value);
        target.blur();
      }}
    >
      {/* Without it the newest round would look chosen, and could not be. */}
      {!roundId && (
        <option value="" hidden>
          회차 보기
        </option>
      )}
      {rounds.map(({ id, count }, index) => (
        <option key={id} value={id}>
          {`${rounds.length - index}회차 · 결과 ${count}개${index === 0 ? ' (최근)' : ''}`}
        </option>
      ))}
    </select>
  );
}
