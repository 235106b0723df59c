import type { LucideIcon } from 'lucide-react';
import type { CSSProperties, KeyboardEvent, PointerEvent, ReactNode } from 'react';
import { cn } from '../../../lib/cn.ts';
import type { OverlayPoint, Size } from '../viewport/geometry.ts';
import { getResizeCursor } from './resize-cursor.ts';

/** What clips and masks are dragged by on the preview. All places are overlay points, all angles degrees. */

interface DragEvents {
  onPointerDown?: (event: PointerEvent) => void;
  onPointerMove?: (event: PointerEvent) => void;
  /** Hears a cancelled pointer too, and one that another element took over. */
  onPointerUp?: (event: PointerEvent) => void;
}

interface HandleProps extends DragEvents {
  at: OverlayPoint;
  cursor?: string;
}

const dragEvents = ({ onPointerDown, onPointerMove, onPointerUp }: DragEvents) => ({
  onPointerDown,
  onPointerMove,
  onPointerUp,
  onPointerCancel: onPointerUp,
  onLostPointerCapture: onPointerUp,
});

const ignoreEnter = (event: KeyboardEvent) => {
  if (event.key === 'Enter') event.preventDefault();
};

function Handle({
  at,
  cursor,
  size = 18,
  children,
  ...events
}: HandleProps & { size?: number; children: ReactNode }) {
  return (
    <button
      type="button"
      tabIndex={-1}
      className="pointer-events-auto absolute flex touch-none items-center justify-center"
      style={{ left: at.x - size / 2, top: at.y - size / 2, width: size, height: size, cursor }}
      onKeyDown={ignoreEnter}
      onKeyUp={ignoreEnter}
      {...dragEvents(events)}
    >
      {children}
    </button>
  );
}

const DOT = 'bg-white ring-1 ring-black/45';

export const CornerHandle = (props: HandleProps) => (
  <Handle {...props}>
    <span className={cn(DOT, 'size-2.5 rounded-[2px]')} />
  </Handle>
);

export const CircleHandle = ({
  size = 10,
  isSelected = false,
  ...props
}: HandleProps & { size?: number; isSelected?: boolean }) => (
  <Handle {...props}>
    <span
      className={cn(DOT, 'rounded-full', isSelected && 'bg-primary')}
      style={{ width: size, height: size }}
    />
  </Handle>
);

export function EdgeHandle({
  edge,
  rotation,
  ...props
}: Omit<HandleProps, 'cursor'> & { edge: 'left' | 'right' | 'top' | 'bottom'; rotation: number }) {
  const isSide = edge === 'left' || edge === 'right';
  return (
    <Handle {...props} cursor={getResizeCursor({ angleDeg: isSide ? rotation : rotation + 90 })}>
      <span
        className={cn(DOT, 'rounded-[2px]', isSide ? 'h-3.5 w-1.5' : 'h-1.5 w-3.5')}
        style={{ rotate: `${rotation}deg` }}
      />
    </Handle>
  );
}

export const IconHandle = ({ icon: Icon, ...props }: HandleProps & { icon: LucideIcon }) => (
  <Handle {...props} size={20}>
    <span className="flex size-5 items-center justify-center rounded-full bg-white text-black ring-1 ring-black/45">
      <Icon size={12} strokeWidth={2.5} />
    </span>
  </Handle>
);

interface OutlineProps extends DragEvents {
  cursor?: string;
}

/** Outlines let the pointer through unless they can be pressed. */
function Outline({
  cursor,
  hitArea,
  style,
  children,
  ...events
}: OutlineProps & { hitArea: 'all' | 'stroke'; style?: CSSProperties; children: ReactNode }) {
  return (
    <svg
      aria-hidden="true"
      className="pointer-events-none absolute overflow-visible drop-shadow-[0_0_1px_rgb(0_0_0/0.7)]"
      style={style}
      fill="none"
      stroke="white"
      strokeOpacity={0.75}
    >
      <g style={{ pointerEvents: events.onPointerDown ? hitArea : 'none', cursor }} {...dragEvents(events)}>
        {children}
      </g>
    </svg>
  );
}

interface BoxProps extends OutlineProps, Size {
  center: OverlayPoint;
  rotation: number;
}

const placeBox = ({
  center,
  width,
  height,
  rotation,
}: Pick<BoxProps, 'center' | 'width' | 'height' | 'rotation'>) => ({
  left: center.x - width / 2,
  top: center.y - height / 2,
  width,
  height,
  rotate: `${rotation}deg`,
});

export const BoundingBoxOutline = ({
  center,
  width,
  height,
  rotation,
  isDashed = false,
  ...events
}: BoxProps & { isDashed?: boolean }) => (
  <Outline {...events} hitArea="all" style={placeBox({ center, width, height, rotation })}>
    <rect
      x={0.5}
      y={0.5}
      width={Math.max(0, width - 1)}
      height={Math.max(0, height - 1)}
      strokeDasharray={isDashed ? '4 4' : undefined}
    />
  </Outline>
);

/** A path drawn in a box of this width and height. */
export const ShapeOutline = ({
  center,
  width,
  height,
  rotation,
  pathData,
  ...events
}: BoxProps & { pathData: string }) => (
  <Outline {...events} hitArea="all" style={placeBox({ center, width, height, rotation })}>
    <path d={pathData} />
  </Outline>
);

interface CanvasPathProps extends OutlineProps {
  pathData: string;
  translate: OverlayPoint;
  scale: { readonly x: number; readonly y: number };
  strokeWidth?: number;
  strokeOpacity?: number;
}

/** A path in canvas pixels. */
export const CanvasPathOutline = ({
  pathData,
  translate,
  scale,
  strokeWidth = 1,
  strokeOpacity,
  ...events
}: CanvasPathProps) => (
  <Outline {...events} hitArea="stroke" style={{ inset: 0, width: '100%', height: '100%' }}>
    <path
      d={pathData}
      transform={`translate(${translate.x} ${translate.y}) scale(${scale.x} ${scale.y})`}
      vectorEffect="non-scaling-stroke"
      strokeWidth={strokeWidth}
      strokeOpacity={strokeOpacity}
    />
  </Outline>
);

const LINE_HIT_WIDTH = 48;

export const LineOverlay = ({
  start,
  end,
  ...events
}: OutlineProps & { start: OverlayPoint; end: OverlayPoint }) => {
  const ends = { x1: start.x, y1: start.y, x2: end.x, y2: end.y };
  return (
    <Outline {...events} hitArea="stroke" style={{ inset: 0, width: '100%', height: '100%' }}>
      <line {...ends} stroke="transparent" strokeWidth={LINE_HIT_WIDTH} />
      <line {...ends} />
    </Outline>
  );
};
