import { useEditor } from '../../../editor/use-editor.ts';
import { useGestureController } from '../../../lib/gesture-controller.ts';
import { clamp } from '../../../lib/numbers.ts';
import { LINEAR_CURVE } from '../../../model/animation/curves.ts';
import type { ReadyGraph } from '../../../model/animation/graph-selection.ts';
import { CurveController } from './curve-controller.ts';
import { EDITOR_PLOT as PLOT } from './plot.ts';

const HANDLE_RADIUS = 3.5;

/** The curve between two keyframes, with a handle at each end. */
export function BezierCurveEditor({ graph }: { graph: ReadyGraph }) {
  const drag = useGestureController(CurveController, { editor: useEditor(), graph });
  const [x1, y1, x2, y2] = graph.cubicBezier;
  return (
    <svg viewBox={PLOT.viewBox} className="w-full cursor-crosshair touch-none rounded-md bg-muted/50">
      <title>베지어 곡선 편집기</title>
      <path d={PLOT.path(LINEAR_CURVE)} strokeDasharray="3 3" className="fill-none stroke-foreground/20" />
      <path d={PLOT.path(graph.cubicBezier)} strokeWidth={1.5} className="fill-none stroke-primary" />
      {([0, 1] as const).map((handle) => {
        const end = PLOT.place(handle, handle);
        const { x, y: free } = handle === 0 ? PLOT.place(x1, y1) : PLOT.place(x2, y2);
        const y = clamp({ value: free, min: HANDLE_RADIUS, max: PLOT.height - HANDLE_RADIUS });
        return (
          <g key={handle} className="fill-foreground">
            <line x1={end.x} y1={end.y} x2={x} y2={y} strokeWidth={0.75} className="stroke-foreground/40" />
            <circle cx={end.x} cy={end.y} r={2} />
            {/* Its unseen outline makes it easier to hit. */}
            <circle
              data-handle={handle}
              cx={x}
              cy={y}
              r={HANDLE_RADIUS}
              strokeWidth={6}
              className="cursor-grab fill-primary stroke-transparent"
              onPointerDown={(event) => {
                const drawing = event.currentTarget.ownerSVGElement;
                if (drawing) drag.press(event, handle, drawing);
              }}
            />
          </g>
        );
      })}
    </svg>
  );
}
