/*
 * Draws a colour wheel with a lightness bar at its left, in one SVG. The place of a press decides
 * which of the two it moves, and the drag keeps to that one until it ends. Pointer places become
 * values through positionAt or lightnessAt, go out as previews, and are committed when the drag is
 * over. A double click resets the one under the pointer and commits by itself.
 */
import type { MouseEvent } from 'react';
import { clamp, snapToStep } from '../../../lib/numbers.ts';
import type { WheelPosition } from '../../../model/color/grade.ts';
import { hslToRgb, rgbToHex } from '../../../model/color/rgb.ts';
import { type Pointer, placeInDrawing, usePointerDrag } from './pointer-drag.ts';
import { useRunningValue } from './writer.ts';

/** In a drawing of 100 by 100. */
const CENTER = { x: 56, y: 50 };
/**
 * How far the puck stands from the centre at full strength: a value of 1 is 32 units.
 */
const REACH = 32;
/**
 * `width` is the strip that takes presses; it ends at 10, just where the ring begins (56 - 46).
 * `reach` runs from the middle to either end of the bar, from 8 to 92.
 */
const BAR = { width: 10, reach: 42 };

/**
 * Angles run anticlockwise from the right. The y of an SVG grows downwards, hence the minus: 90
 * degrees is the top.
 */
const onRing = (degrees: number, radius: number) => {
  const angle = (degrees * Math.PI) / 180;
  return `${CENTER.x + radius * Math.cos(angle)},${CENTER.y - radius * Math.sin(angle)}`;
};

/** Each segment has the colour that the grade adds in its direction, and lies a little under the next. */
const RING = Array.from({ length: 72 }, (_, segment) => {
  // Segment 1 runs from 5 to 11 degrees and segment 2 starts at 10, so no gap can show between
  // them.
  const [from, to] = [5 * segment, 5 * segment + 6];
  const fill = rgbToHex(hslToRgb(from / 360, 0.75, 0.5));
  const corners = [onRing(from, 36), onRing(from, 46), onRing(to, 46), onRing(to, 36)];
  return <polygon key={fill} fill={fill} points={corners.join(' ')} />;
});

function positionAt({ x, y }: typeof CENTER): WheelPosition {
  const [right, up] = [x - CENTER.x, CENTER.y - y];
  // Within reach a length is divided by 32, so 16 units up give [0, 0.5]. Beyond it the divisor is
  // the distance itself, which keeps the direction and holds the length at 1: 48 right and 64 up,
  // 80 away, give [0.6, 0.8].
  const share = (length: number) =>
    snapToStep({ value: length / Math.max(REACH, Math.hypot(right, up)), step: 0.0001 });
  return [share(right), share(up)];
}

/**
 * A y of 29 gives 21 / 42, so 50; places past the ends of the bar stop at 100 or -100.
 */
const lightnessAt = ({ y }: typeof CENTER) =>
  clamp({ value: Math.round(((CENTER.y - y) / BAR.reach) * 100), min: -100, max: 100 });

const isOnBar = (pointer: Pointer, drawing: SVGSVGElement) => placeInDrawing(pointer, drawing).x < BAR.width;

interface ColorWheelProps {
  label: string;
  value: WheelPosition;
  lightness: number;
  onPreview: (value: WheelPosition) => void;
  onPreviewLightness: (lightness: number) => void;
  onCommit: () => void;
}

export function ColorWheel({ label, onCommit, ...props }: ColorWheelProps) {
  const [[x, y], preview] = useRunningValue(props.value, props.onPreview);
  const [lightness, previewLightness] = useRunningValue(props.lightness, props.onPreviewLightness);

  const { onPointerDown } = usePointerDrag((pressed, drawing: SVGSVGElement) => {
    const follow = isOnBar(pressed, drawing)
      ? (pointer: Pointer) => previewLightness(lightnessAt(placeInDrawing(pointer, drawing)))
      : (pointer: Pointer) => preview(positionAt(placeInDrawing(pointer, drawing)));
    // The press alone already sets the value, before the pointer has moved.
    follow(pressed);
    return follow;
  }, onCommit);

  const onDoubleClick = (event: MouseEvent<SVGSVGElement>) => {
    // The presses of the double click have moved the value to the pointer by now, so the reset has
    // to come after them and be committed separately.
    if (isOnBar(event, event.currentTarget)) previewLightness(0);
    else preview([0, 0]);
    onCommit();
  };

  // The puck is placed by the reverse of positionAt: [0, 0.5] stands at 56, 34.
  return (
    <div className="flex min-w-0 flex-1 flex-col items-center gap-1">
      <svg
        role="application"
        aria-label={`${label} 색상 휠`}
        viewBox="0 0 100 100"
        className="w-full max-w-[120px] cursor-crosshair touch-none select-none overflow-visible"
        {...{ onPointerDown, onDoubleClick }}
      >
        {RING}
        <circle cx={CENTER.x} cy={CENTER.y} r={35} className="fill-neutral-900" />
        <path d={`M${CENTER.x - 4} ${CENTER.y}h8m-4 -4v8`} className="stroke-white/35" />
        <circle
          cx={CENTER.x + REACH * x}
          cy={CENTER.y - REACH * y}
          r={5}
          strokeWidth={1.5}
          className="fill-none stroke-white"
        />
        <rect
          x={2}
          y={CENTER.y - BAR.reach}
          width={4}
          height={2 * BAR.reach}
          rx={2}
          className="fill-muted-foreground/40"
        />
        <circle cx={4} cy={CENTER.y - (lightness / 100) * BAR.reach} r={3.5} className="fill-foreground" />
      </svg>
      <span className="text-muted-foreground text-xs">{label}</span>
    </div>
  );
}
