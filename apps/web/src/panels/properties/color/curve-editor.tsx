/*
 * Edits a curve by its points: a press beside them adds one, a drag moves one, and a double click
 * deletes one or resets the curve. Points are shares from 0 to 1 with y upwards, and toDrawing
 * turns them into SVG units. They stay in the order they were added, so an index holds even when a
 * point is dragged past its neighbour. Presses are remembered because a double click must be
 * judged by the curve before its first press.
 */
import { useRef, useState } from 'react';
import { cn } from '../../../lib/cn.ts';
import { clamp01 } from '../../../lib/numbers.ts';
import {
  type Curve,
  type CurvePoint,
  curveLut,
  STRAIGHT_CURVE,
  wrappedCurveLut,
} from '../../../model/color/curves.ts';
import { hslToRgb, rgbToHex } from '../../../model/color/rgb.ts';
import { type Pointer, placeInDrawing, usePointerDrag } from './pointer-drag.ts';
import { useRunningValue } from './writer.ts';

const WIDTH = 260;
const HUE_HEIGHT = 117;
const SAMPLES = 128;
/**
 * Measured on the screen, so a point is as easy to hit when the drawing is scaled down: at half
 * size, 16 units away is 8 pixels and still a hit.
 */
const HIT_PIXELS = 9;
const HUES = Array.from({ length: 36 }, (_, cell) => rgbToHex(hslToRgb(cell / 36, 0.8, 0.5)));
const HUE_STRIP = 6;

interface CurveEditorProps {
  points: Curve;
  /** The curve wraps round, and may have no points at all. */
  hue?: boolean;
  color: string;
  onPreview: (points: Curve) => void;
  onCommit: () => void;
}

/** The curve as a press found it, and the point under the pointer; -1 beside all. */
interface Press {
  readonly points: Curve;
  readonly hit: number;
}

/** The first press of a double click has added a point where there was none, so the curve before it decides. */
function afterDoubleClick({ points, hit }: Press, hue: boolean): Curve | null {
  // A hit of -1 finds nothing here, which is the case of a press beside the points.
  const point = points[hit];
  if (!point) return hue ? points : STRAIGHT_CURVE;
  // The ends are the points with the least and greatest x, wherever they are in the list. Sorting
  // copies the list but not the points, so they can be compared by identity.
  const sorted = points.toSorted(([a], [b]) => a - b);
  const isEnd = point === sorted[0] || point === sorted.at(-1);
  return isEnd && !hue ? null : points.toSpliced(hit, 1);
}

export function CurveEditor({ hue = false, color, onCommit, ...props }: CurveEditorProps) {
  const height = hue ? HUE_HEIGHT : WIDTH;
  const [points, preview] = useRunningValue(props.points, props.onPreview);
  const [dragged, setDragged] = useState(-1);
  const lastPresses = useRef<Press[]>([]);
  const toDrawing = ([x, y]: CurvePoint) => ({ cx: x * WIDTH, cy: (1 - clamp01(y)) * height });

  const { isDragging, onPointerDown } = usePointerDrag((pressed, drawing: SVGSVGElement) => {
    const { x, y, pixelsPerUnit } = placeInDrawing(pressed, drawing);
    const distances = points.map(toDrawing).map(({ cx, cy }) => Math.hypot(cx - x, cy - y) * pixelsPerUnit);
    // Without points this is Infinity, so an empty hue curve gives no hit.
    const nearest = Math.min(...distances);
    const hit = nearest < HIT_PIXELS ? distances.indexOf(nearest) : -1;
    // Keeps the last two presses, the first of which opened the double click.
    lastPresses.current = [...lastPresses.current.slice(-1), { points, hit }];
    // A new point gets the index after the last, where toSpliced has nothing to remove and simply
    // appends.
    const index = hit < 0 ? points.length : hit;
    const follow = (pointer: Pointer) => {
      const place = placeInDrawing(pointer, drawing);
      // Starts from the curve as it was at the press, so each move replaces the same point instead
      // of adding more.
      preview(points.toSpliced(index, 1, [clamp01(place.x / WIDTH), clamp01(1 - place.y / height)]));
    };
    setDragged(index);
    // A press on an existing point leaves it in place until the pointer moves; otherwise it would
    // jump to the pointer.
    if (hit < 0) follow(pressed);
    return follow;
  }, onCommit);

  const onDoubleClick = () => {
    const [first] = lastPresses.current;
    const next = first && afterDoubleClick(first, hue);
    // Null means an end point that has to stay. An empty list is truthy and passes, so a hue curve
    // can be emptied.
    if (!next) return;
    preview(next);
    onCommit();
  };

  // Dividing by 127 puts the first of the 128 samples at 0 and the last at 1, so the line spans
  // the full width.
  const samples = Array.from((hue ? wrappedCurveLut : curveLut)(points, SAMPLES), (y, index) =>
    toDrawing([index / (SAMPLES - 1), y]),
  );
  return (
    <svg
      role="application"
      aria-label={hue ? '색상 커브' : 'RGB 커브'}
      viewBox={`0 0 ${WIDTH} ${height}`}
      className="mx-auto w-full max-w-[260px] cursor-crosshair touch-none select-none overflow-visible"
      {...{ onPointerDown, onDoubleClick }}
    >
      <rect width={WIDTH} height={height} rx={3} className="fill-neutral-900" />
      {[0.25, 0.5, 0.75].map((share) => (
        <path
          key={share}
          d={`M${share * WIDTH} 0V${height}M0 ${share * height}H${WIDTH}`}
          className="stroke-white/15"
        />
      ))}
      {hue &&
        HUES.map((fill, cell) => (
          <rect
            key={fill}
            fill={fill}
            x={(cell * WIDTH) / HUES.length}
            y={height - HUE_STRIP}
            width={WIDTH / HUES.length}
            height={HUE_STRIP}
            shapeRendering="crispEdges"
          />
        ))}
      <polyline
        points={samples.map(({ cx, cy }) => `${cx},${cy}`).join(' ')}
        fill="none"
        stroke={color}
        strokeWidth={1.5}
      />
      {points.map((point, index) => (
        <circle
          // biome-ignore lint/suspicious/noArrayIndexKey: a point is known by its place in the list alone
          key={index}
          {...toDrawing(point)}
          r={4}
          fill={color}
          className={cn('stroke-neutral-900', isDragging && index === dragged && 'fill-amber-400')}
        />
      ))}
    </svg>
  );
}
