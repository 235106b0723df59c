import { useShallow } from 'zustand/react/shallow';
import { NODE_LABELS } from '../../../../lib/runs/labels.ts';
import { type NewNode, writeNodeDrag } from '../../rules/drags.ts';
import { withoutPlace } from '../../rules/layout.ts';
import { IMPORT_EMOJIS, IMPORT_LABELS, NODE_EMOJIS, NODE_TYPES } from '../../rules/nodes.ts';
import { findNode, set, useCanvas } from '../../state/store.ts';
import { AddList } from './add-list.tsx';
import { ImportComposer } from './import-fields.tsx';
import { NodeEditor } from './node-editor.tsx';
import { Heading, Hint } from './parts.tsx';

export function SidePanel() {
  const busy = useCanvas((state) => state.busy);
  return (
    <aside className="w-[clamp(16rem,30%,21rem)] shrink-0 overflow-y-auto border-l border-line bg-panel text-sm [scrollbar-gutter:stable]">
      <fieldset className="flex min-w-0 flex-col gap-1.5 border-b border-line p-3" disabled={busy}>
        <h2 className="font-semibold">노드 추가</h2>
        <Heading>만들기 (AI 생성 · 크레딧 차감)</Heading>
        <AddButtons asset={false} busy={busy} />
        <Heading>가져오기 (이미 있는 것 · 크레딧 0)</Heading>
        <AddButtons asset busy={busy} />
        <Hint>
          클릭하면 최근 작업·라이브러리에서 골라 추가하고, 캔버스로 끌어다 놓으면 빈 노드가 그 자리에
          놓입니다. <b>만들기</b> 노드는 더블클릭하면 창으로 열려 실행되고, <b>가져오기</b> 노드는 고른
          파일·글이 그대로 다음 노드로 넘어갑니다.
        </Hint>
      </fieldset>
      <div className="flex flex-col gap-3 p-3">
        <Details busy={busy} />
      </div>
    </aside>
  );
}

function AddButtons({ asset, busy }: Pick<NewNode, 'asset'> & { busy: boolean }) {
  const openType = useCanvas(({ addList }) => (addList?.asset === asset ? addList.type : undefined));
  return (
    <div className="grid grid-cols-4 gap-1">
      {NODE_TYPES.map((type) => (
        <button
          key={type}
          className="btn-line gap-1 px-0 text-xs whitespace-nowrap aria-pressed:border-brand aria-pressed:bg-brand/10"
          type="button"
          title={
            asset
              ? `${IMPORT_LABELS[type]} 가져오기 — 클릭하면 오른쪽에서 내용을 담아 추가하고, 캔버스로 끌면 빈 노드가 그 자리에`
              : `${NODE_LABELS[type]} 노드 — 클릭하면 최근 작업에서 고르고, 캔버스로 끌면 빈 노드가 그 자리에`
          }
          aria-pressed={openType === type}
          draggable={!busy}
          onDragStart={(event) => writeNodeDrag(event.dataTransfer, { type, asset })}
          onClick={() => set({ addList: openType === type ? undefined : { type, asset }, addValue: '' })}
        >
          {asset
            ? `${IMPORT_EMOJIS[type]} ${IMPORT_LABELS[type]}`
            : `${NODE_EMOJIS[type]} ${NODE_LABELS[type]}`}
        </button>
      ))}
    </div>
  );
}

function Details({ busy }: { busy: boolean }) {
  const addList = useCanvas((state) => state.addList);
  const hasWorkflow = useCanvas((state) => state.workflow !== undefined);
  // Without its place, so that dragging the card doesn't draw the editor anew.
  const node = useCanvas(
    useShallow((state) => {
      const selected = findNode(state.selected, state);
      return selected && withoutPlace(selected);
    }),
  );
  if (addList?.asset) return <ImportComposer key={addList.type} type={addList.type} busy={busy} />;
  if (addList) return <AddList key={addList.type} type={addList.type} busy={busy} />;
  if (node) return <NodeEditor key={node.id} node={node} busy={busy} />;
  if (hasWorkflow) return <p className="text-soft">노드를 선택하면 여기서 모델·프롬프트를 고칠 수 있어요.</p>;
  return (
    <p className="text-soft">
      위에서 노드를 눌러 새 워크플로우를 시작하거나, 마켓에서 <b>Canvas로 열기</b>를 누르세요.
    </p>
  );
}
