import { type ReactNode, type RefObject, useEffect, useRef } from 'react';
import { HOME_VIEW, ZOOM_STEP } from '../../rules/geometry.ts';
import { colorOf, NODE_TYPES } from '../../rules/nodes.ts';
import { GestureController, zoomAboutMiddle } from '../../state/gestures.ts';
import { set, useCanvas } from '../../state/store.ts';
import './board.css';
import { kindLabel } from '../../../../lib/runs/labels.ts';
import { useDrops } from './drops.ts';
import { Graph } from './graph.tsx';

const DOT_SPACING = 24;

export function Board() {
  const board = useRef<HTMLElement>(null);
  const [dropTarget, dropHandlers] = useDrops();
  useEffect(() => {
    const gestures = board.current && new GestureController(board.current);
    return () => gestures?.destroy();
  }, []);

  return (
    <section
      ref={board}
      className="board"
      aria-label="캔버스"
      data-drop={dropTarget === '' || undefined}
      {...dropHandlers}
    >
      <Viewport>
        <Graph dropTarget={dropTarget} />
      </Viewport>
      <Hints />
      <div className="pointer-events-none absolute inset-x-3 bottom-3 flex flex-wrap-reverse items-start justify-between gap-2 text-sm">
        <ZoomTools board={board} />
        <ul className="flex gap-3 rounded-lg bg-panel/90 px-3 py-1.5 text-xs text-soft">
          {NODE_TYPES.map((type) => (
            <li key={type} className="flex items-center gap-1">
              <span className="size-2 rounded-full" style={{ background: colorOf(type) }} />
              {type === 'text' ? '텍스트' : kindLabel(type)}
            </li>
          ))}
        </ul>
      </div>
    </section>
  );
}

/** All that panning and zooming draws anew. */
function Viewport({ children }: { children: ReactNode }) {
  const { x, y, z } = useCanvas((state) => state.view);
  const spacing = DOT_SPACING * z;
  return (
    <>
      <div
        className="board-ground"
        style={{
          backgroundSize: `${spacing}px ${spacing}px`,
          translate: `${x % spacing}px ${y % spacing}px`,
        }}
      />
      <div
        className="board-layer"
        data-far={z < 0.7 || undefined}
        style={{ transform: `translate(${x}px, ${y}px) scale(${z})` }}
      >
        {children}
      </div>
    </>
  );
}

function Hints() {
  const linkFrom = useCanvas((state) => state.linkFrom);
  const isEmpty = useCanvas((state) => state.workflow !== undefined && state.nodes.length === 0);
  if (isEmpty)
    return (
      <p className="pointer-events-none absolute inset-0 content-center text-center text-soft">
        노드가 없는 워크플로우입니다.
      </p>
    );
  if (!linkFrom) return null;
  return (
    <p className="pointer-events-none absolute inset-x-3 bottom-16 mx-auto w-fit rounded-lg bg-brand px-3 py-1.5 text-sm text-on-brand">
      {linkFrom} 에서 연결 중 — 이을 노드의 점을 누르세요 (Esc·바탕 클릭으로 취소)
    </p>
  );
}

function ZoomTools({ board }: { board: RefObject<HTMLElement | null> }) {
  const percent = useCanvas((state) => Math.round(state.view.z * 100));
  const zoom = (factor: number) => board.current && zoomAboutMiddle(board.current, factor);
  return (
    <div className="pointer-events-auto flex rounded-lg border border-line bg-panel shadow-sm" data-inert>
      <button className="btn py-1" type="button" title="줌 아웃" onClick={() => zoom(1 / ZOOM_STEP)}>
        −
      </button>
      <button
        className="btn w-14 px-0 py-1 tabular-nums"
        type="button"
        title="100%"
        onClick={() => set({ view: HOME_VIEW })}
      >
        {percent}%
      </button>
      <button className="btn py-1" type="button" title="줌 인" onClick={() => zoom(ZOOM_STEP)}>
        ＋
      </button>
    </div>
  );
}
