import { RotateCw } from 'lucide-react';
import { useEffect } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { useAtPlayhead } from '../../../editor/use-playhead-time.ts';
import { useGestureController } from '../../../lib/gesture-controller.ts';
import { angleOf, minus, turn } from '../../../lib/points.ts';
import { useShiftKey } from '../../../lib/use-shift-key.ts';
import {
  getCornerPosition,
  getEdgeHandlePosition,
  ROTATION_HANDLE_OFFSET,
} from '../../../render/scene/element-bounds.ts';
import type { PreviewInputs } from '../interaction/inputs.ts';
import type { CanvasPoint } from '../viewport/geometry.ts';
import { usePreviewViewport } from '../viewport/preview-viewport.ts';
import { BoundingBoxOutline, CornerHandle, EdgeHandle, IconHandle } from './kit.tsx';
import { getResizeCursor } from './resize-cursor.ts';
import { findSelectedVisual } from './selected-visual.ts';
import { type Edge, TransformHandleController } from './transform-handle-controller.ts';
import { useFontArrivals } from './use-font-arrivals.ts';

const CORNERS = ['top-left', 'top-right', 'bottom-left', 'bottom-right'] as const;
const EDGES: readonly Edge[] = ['right', 'left', 'bottom'];

function useTransformHandles({ onSnapLinesChange }: Pick<PreviewInputs, 'onSnapLinesChange'>) {
  const selectedWithBounds = useAtPlayhead((_time, editor) => findSelectedVisual(editor));
  const controller = useGestureController(TransformHandleController, {
    editor: useEditor(),
    viewport: usePreviewViewport(),
    isShiftDown: useShiftKey(),
    onSnapLinesChange,
  });
  const isShown = selectedWithBounds !== null;
  // Nobody can release a handle that is gone, such as that of a clip that has ended.
  useEffect(() => (isShown ? controller.cancel : undefined), [isShown, controller]);
  return { selectedWithBounds, controller };
}

/** The box of the selected clip, and what it is scaled and turned by. */
export function TransformHandles({ onSnapLinesChange }: Pick<PreviewInputs, 'onSnapLinesChange'>) {
  const viewport = usePreviewViewport();
  useFontArrivals();
  const { selectedWithBounds, controller } = useTransformHandles({ onSnapLinesChange });
  if (!selectedWithBounds) return null;

  const { bounds } = selectedWithBounds;
  const toOverlay = ({ x, y }: CanvasPoint) => viewport.canvasToOverlay({ canvasX: x, canvasY: y });
  const center = toOverlay({ x: bounds.cx, y: bounds.cy });
  const scale = viewport.getDisplayScale();
  const width = Math.abs(bounds.width) * scale.x;
  const height = Math.abs(bounds.height) * scale.y;
  const up = turn(0, -height / 2 - ROTATION_HANDLE_OFFSET, bounds.rotation);
  const drag = { onPointerMove: controller.onPointerMove, onPointerUp: controller.onPointerUp };
  return (
    <div aria-hidden="true" className="pointer-events-none absolute inset-0">
      <BoundingBoxOutline {...{ center, width, height }} rotation={bounds.rotation} />
      {CORNERS.map((corner) => {
        const at = toOverlay(getCornerPosition({ bounds, corner }));
        const angleDeg = angleOf(minus(at, center));
        return (
          <CornerHandle
            key={corner}
            {...{ at, ...drag }}
            cursor={getResizeCursor({ angleDeg })}
            onPointerDown={controller.onCornerPointerDown}
          />
        );
      })}
      {EDGES.map((edge) => (
        <EdgeHandle
          key={edge}
          {...{ edge, ...drag }}
          at={toOverlay(getEdgeHandlePosition({ bounds, edge }))}
          rotation={bounds.rotation}
          onPointerDown={(event) => controller.onEdgePointerDown(event, edge)}
        />
      ))}
      <IconHandle
        icon={RotateCw}
        {...drag}
        at={{ x: center.x + up.x, y: center.y + up.y }}
        onPointerDown={controller.onRotationPointerDown}
      />
    </div>
  );
}
