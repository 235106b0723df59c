import { memo } from 'react';
import { linkPath, outputPoint } from '../../rules/geometry.ts';
import { type Link, slotOf } from '../../rules/links.ts';
import { inputSlots } from '../../rules/models.ts';
import { type CanvasNode, colorOf, type Point, SLOT_LABELS } from '../../rules/nodes.ts';
import { cutLink, moveLink } from '../../state/editing.ts';
import { findNode, set, useCanvas } from '../../state/store.ts';

interface LinkCurveProps extends Link {
  path: string;
  color: string;
  open: boolean;
}

export const LinkCurve = memo(({ from, to, path, color, open }: LinkCurveProps) => (
  <g stroke={color} data-link={`${from} ${to}`}>
    <path className="link-line" d={path} />
    {/* biome-ignore lint/a11y/noStaticElementInteractions: by keyboard, links are edited as references in the prompt. */}
    <path
      className="link-hit"
      d={path}
      data-inert
      data-open={open || undefined}
      onClick={() => set({ linkMenu: { from, to } })}
    >
      <title>클릭하면 입력 자리를 고르거나 끊을 수 있어요</title>
    </path>
  </g>
));

export function DrawnLink() {
  const tip = useCanvas((state) => state.drawnLink?.tip);
  const source = useCanvas((state) => state.drawnLink && findNode(state.drawnLink.from, state));
  if (!tip || !source) return null;
  return (
    <svg className="board-links z-2" aria-hidden="true">
      <path
        className="link-line"
        d={linkPath(outputPoint(source), tip)}
        stroke={colorOf(source.type)}
        strokeDasharray="7 5"
      />
    </svg>
  );
}

export function LinkMenu({ from, target, at }: { from: string; target: CanvasNode; at: Point }) {
  const models = useCanvas((state) => state.models);
  const busy = useCanvas((state) => state.busy);
  const zoom = useCanvas((state) => state.view.z);
  const current = slotOf(target, from);
  const slots = current === 'prompt' ? [] : inputSlots(target, models).filter((slot) => slot !== 'prompt');
  return (
    <fieldset
      className="menu absolute flex w-max origin-top -translate-x-1/2 cursor-default flex-col text-sm"
      style={{ left: at.x, top: at.y, scale: 1 / zoom }}
      aria-label="연결"
      disabled={busy}
      data-inert
    >
      <b className="px-2.5 py-1">
        {from} → {target.id}
      </b>
      {slots.length === 0 && (
        <p className="px-2.5 py-1 text-soft">
          {current === 'prompt' ? '글로 들어갑니다 (프롬프트)' : '이 모델에는 고를 입력 자리가 없어요'}
        </p>
      )}
      {slots.map((slot) => (
        <button
          key={slot}
          className="btn justify-start px-2.5"
          type="button"
          onClick={() => moveLink(from, target.id, slot)}
        >
          {SLOT_LABELS[slot]}
          {slot === current && ' ✓'}
        </button>
      ))}
      <button
        className="btn justify-start px-2.5 text-danger"
        type="button"
        onClick={() => cutLink(from, target.id)}
      >
        연결 끊기
      </button>
    </fieldset>
  );
}
