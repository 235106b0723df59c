import { type MouseEvent, memo, useRef } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { cn } from '../../../lib/cn.ts';
import type { EditPoint } from '../../../model/timeline/edit-points.ts';
import { TIMELINE_TRACK_HEIGHTS_PX } from '../../../model/timeline/layout.ts';
import { toShare } from '../css.ts';
import type { ClientPoint } from '../stage.ts';
import { EDGE_FADE_LABEL, EDGE_NAME, formatSeconds } from './labels.ts';
import { forwardMouseDownBeneath, markAttributes } from './marks.ts';
import { selectEditPoint } from './use-selected-point.ts';

/** A press that moves farther has dragged the clip beneath. */
const CLICK_PX = 3;

/** A red line with a cap at each end. */
const LOOK =
  'before:absolute before:inset-x-px before:inset-y-0 before:border-red-500 before:border-y-3 after:absolute after:inset-x-[5.5px] after:inset-y-0 after:bg-red-500';

function getTitle({ kind, maxLength }: EditPoint): string {
  if (kind !== 'cut') return `${EDGE_NAME[kind]} — 우클릭으로 ${EDGE_FADE_LABEL[kind]} (Ctrl+Shift+D)`;
  return maxLength > 0
    ? '편집점 — 클릭해 고르고 우클릭으로 전환을 넣으세요 (Ctrl+Shift+D)'
    : '편집점 — 여유분이 없어 전환을 넣을 수 없어요';
}

/** Selects a cut or an edge; it shows only under the pointer and while it is selected. */
export const EditMarker = memo(({ point, isSelected }: { point: EditPoint; isSelected: boolean }) => {
  const editor = useEditor();
  const press = useRef<ClientPoint | null>(null);
  const onMouseDown = (event: MouseEvent) => {
    press.current = { clientX: event.clientX, clientY: event.clientY };
    forwardMouseDownBeneath(event);
  };
  const onClick = (event: MouseEvent) => {
    event.stopPropagation();
    // Enter and Space click without a press.
    const from = (event.detail > 0 && press.current) || event;
    const distance = Math.hypot(event.clientX - from.clientX, event.clientY - from.clientY);
    if (distance <= CLICK_PX) selectEditPoint(editor, point);
  };
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={`편집점 ${formatSeconds(point.time)}`}
      aria-pressed={isSelected}
      title={getTitle(point)}
      {...markAttributes('marker', point)}
      className={cn(
        '-ml-1.75 absolute top-0 z-10 w-3.5 cursor-col-resize outline-none',
        isSelected ? LOOK : `not-hover:before:hidden not-hover:after:hidden hover:opacity-60 ${LOOK}`,
      )}
      style={{ left: toShare(point.time), height: TIMELINE_TRACK_HEIGHTS_PX.video }}
      onMouseDown={onMouseDown}
      onClick={onClick}
      onContextMenu={() => selectEditPoint(editor, point)}
    />
  );
});
