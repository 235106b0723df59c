import type { Generation, NodeType } from '../../../../lib/api/index.ts';
import { GEN_DRAG_TYPE } from '../../../../lib/library/drag.ts';
import { NODE_LABELS } from '../../../../lib/runs/labels.ts';
import { startDrag } from '../../rules/drags.ts';
import { NODE_EMOJIS } from '../../rules/nodes.ts';
import { addNode } from '../../state/editing.ts';
import { addNodeWithResult } from '../../state/importing.ts';
import { RecentItems, ROW_STYLE, RowContent } from './library-rows.tsx';
import { AddHead, Hint } from './parts.tsx';

const firstOfEachSession = (items: Generation[]) =>
  items.filter(
    (item) => !item.session_id || items.find(({ session_id }) => session_id === item.session_id) === item,
  );

function dragItem(drag: DataTransfer, { modality, session_id, id, model_id, prompt }: Generation): void {
  startDrag(
    drag,
    GEN_DRAG_TYPE,
    JSON.stringify({ modality, session_id, id, model_id, prompt }),
    prompt.slice(0, 60),
  );
}

/** Adds a generating node: an empty one, or one that holds a recent result. */
export function AddList({ type, busy }: { type: NodeType; busy: boolean }) {
  const label = NODE_LABELS[type];
  return (
    <>
      <AddHead title={`${NODE_EMOJIS[type]} ${label} 노드 추가`} />
      <button className="btn-main" type="button" disabled={busy} onClick={() => addNode(type)}>
        ＋ 빈 {label} 노드
      </button>
      <Hint>
        아래 최근 작업을 <b>더블클릭</b>하면 끝에, <b>캔버스로 끌면</b> 그 자리에 결과
        {type === 'text' && '·대화'}를 담은 노드가 생깁니다(크레딧 차감 없음).
      </Hint>
      <RecentItems
        modality={type}
        limit={30}
        choose={firstOfEachSession}
        empty={`아직 ${label} 작업이 없어요.`}
      >
        {(item) => (
          <button
            className={ROW_STYLE}
            type="button"
            title="더블클릭: 캔버스 끝에 추가 · 드래그: 원하는 자리에 추가"
            disabled={busy}
            draggable={!busy}
            onDragStart={(event) => dragItem(event.dataTransfer, item)}
            onDoubleClick={() => addNodeWithResult(type, item)}
            onKeyDown={({ key }) => key === 'Enter' && addNodeWithResult(type, item)}
          >
            <RowContent item={item} modality={type} letters={70} />
          </button>
        )}
      </RecentItems>
    </>
  );
}
