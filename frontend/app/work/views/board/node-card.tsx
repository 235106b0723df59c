import { type CSSProperties, memo } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { NodeType } from '../../../../lib/api/index.ts';
import { valueAt } from '../../../../lib/runs/references.ts';
import { MediaPreview } from '../../../../lib/ui/preview.tsx';
import { CARD, pointOffset } from '../../rules/geometry.ts';
import { isFilled } from '../../rules/links.ts';
import { shownSlots } from '../../rules/models.ts';
import {
  type CanvasNode,
  colorOf,
  isBlank,
  isImport,
  isPictureUrl,
  isUrl,
  nodeEmoji,
  nodeLabel,
  nodeNumber,
  SLOT_LABELS,
} from '../../rules/nodes.ts';
import { type CanvasState, jobKey, select, useCanvas } from '../../state/store.ts';

const BADGES = { queued: '대기 중', running: '실행 중', failed: '실패', stopped: '중단됨', done: '완료' };

function statusOf(
  node: CanvasNode,
  { jobStates, states, outputs }: CanvasState,
): keyof typeof BADGES | undefined {
  const job = jobStates[jobKey(node)];
  if (job !== undefined) return job === 'queued' ? 'queued' : 'running';
  const state = states[node.id];
  if (state === 'failed' || state === 'stopped') return state;
  return !isImport(node) && valueAt(outputs, node.id) ? 'done' : undefined;
}

interface NodeCardProps {
  node: CanvasNode;
  hasInput: boolean;
  hasOutput: boolean;
  isDropTarget: boolean;
}

export const NodeCard = memo(({ node, hasInput, hasOutput, isDropTarget }: NodeCardProps) => {
  const { id, type } = node;
  const imported = isImport(node);
  const { models, advancedOff, selected, armed, status, result } = useCanvas(
    useShallow((state) => ({
      models: state.models,
      advancedOff: state.advancedOff,
      selected: state.selected === id,
      armed: state.linkFrom === id,
      status: statusOf(node, state),
      result: valueAt(state.outputs, id),
    })),
  );
  const slots = shownSlots(node, models, advancedOff);
  const value = imported ? (node.value ?? '') : result;
  const style = {
    '--kind': colorOf(type),
    translate: `${node.x}px ${node.y}px`,
    width: node.w ?? CARD.width,
    height: node.h,
    minHeight: Math.max(CARD.height, CARD.head + CARD.row * slots.length),
  };

  return (
    <article
      className="node"
      style={style as CSSProperties}
      aria-label={id}
      title={
        imported ? '가져온 내용 — 오른쪽 패널에서 고칩니다' : '더블클릭하면 이 노드를 창으로 열어 실행합니다'
      }
      data-node={id}
      data-status={status}
      data-selected={selected || undefined}
      data-armed={armed || undefined}
      data-import={imported ? (isBlank(value) ? 'empty' : 'filled') : undefined}
      data-resized={node.h !== undefined || undefined}
      data-drop={isDropTarget || undefined}
    >
      <div className="node-face">
        <button className="node-head" style={{ height: CARD.head }} type="button" onClick={() => select(id)}>
          <span className="text-[18px]">{nodeEmoji(node)}</span>
          <span className="grid min-w-0 flex-1">
            <b className="truncate">
              {nodeNumber(id)}. {nodeLabel(node)}
            </b>
            <span className="truncate text-[11px] text-soft">
              {imported ? '가져오기' : node.model || '기본 모델'}
            </span>
          </span>
          {status && <span className="node-badge">{BADGES[status]}</span>}
        </button>
        {slots.map((slot) => (
          <p
            key={slot}
            className="node-slot"
            style={{ height: CARD.row }}
            data-filled={isFilled(node, slot) || undefined}
          >
            {slot === 'prompt' ? '프롬프트' : SLOT_LABELS[slot]}
            <span>{isFilled(node, slot) ? '연결됨' : '비어'}</span>
          </p>
        ))}
        {value && !imported && <p className="node-divider">결과</p>}
        {value ? <Result type={type} value={value} /> : <p className="node-text text-soft">{node.prompt}</p>}
      </div>

      {slots.map((slot, row) => (
        <span
          key={slot}
          className="node-point left-0"
          style={{
            top: pointOffset(node, row),
            height: CARD.row,
            color: colorOf(slot === 'prompt' ? 'text' : 'image'),
          }}
          title={`${slot === 'prompt' ? '프롬프트(글)' : SLOT_LABELS[slot]} 입력`}
          data-slot={slot}
          data-filled={isFilled(node, slot) || undefined}
        />
      ))}
      {slots.length === 0 && (
        <span
          className="node-point left-0"
          style={{ top: pointOffset(node) }}
          data-filled={hasInput || undefined}
        />
      )}
      <span
        className="node-point left-full"
        style={{ top: pointOffset(node) }}
        title="여기서 끌어다 다른 노드에 놓으면 연결됩니다"
        data-handle="output"
        data-filled={hasOutput || undefined}
      />
      <span className="node-resize" title="끌어서 크기 조절 · 더블클릭하면 기본 크기" data-handle="resize" />
    </article>
  );
});

const POSTER_SECONDS = 0.1;

function Result({ type, value }: { type: NodeType; value: string }) {
  // A text that begins with an address is a text all the same.
  if (!isUrl(value) || (type === 'text' && !isPictureUrl(value))) return <p className="node-text">{value}</p>;
  if (type === 'audio')
    return (
      <div className="p-2" data-inert>
        <MediaPreview className="h-9 w-full" kind="audio" url={value} preload="metadata" />
      </div>
    );
  if (type !== 'video') return <MediaPreview className="node-media" kind="image" url={value} />;
  return (
    <video
      className="node-media"
      src={`${value}#t=${POSTER_SECONDS}`}
      muted
      loop
      playsInline
      preload="metadata"
      // Leaving before it has begun to play is no failure.
      onPointerEnter={({ currentTarget }) => currentTarget.play().catch(() => {})}
      onPointerLeave={({ currentTarget }) => {
        currentTarget.pause();
        currentTarget.currentTime = POSTER_SECONDS;
      }}
    />
  );
}
