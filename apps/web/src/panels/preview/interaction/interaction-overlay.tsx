/*
 * Stacks a surface for presses, the handles or the text field, and the snap guides over the
 * preview. Each pointer event on the surface is offered to panning first and reaches the
 * interaction only if panning declines it. The interaction and the handles report their snap lines
 * through one callback into one state, which the guides draw.
 */
import { type PointerEvent, useCallback, useState } from 'react';
import { isEqual } from '../../../lib/is-equal.ts';
import { TransformHandles } from '../handles/transform-handles.tsx';
import { MaskHandles } from '../masks/mask-handles.tsx';
import { useMaskMode } from '../masks/use-mask-mode.ts';
import { usePreviewViewport } from '../viewport/preview-viewport.ts';
import { type GuideLine, NO_SNAP_LINES } from './inputs.ts';
import { SnapGuides } from './snap-guides.tsx';
import { TextEditOverlay } from './text-edit-overlay.tsx';
import { usePreviewInteraction } from './use-preview-interaction.ts';

/** Takes the pointer over the whole viewport, and shows what the selected clip can be dragged by. */
export function PreviewInteractionOverlay() {
  const viewport = usePreviewViewport();
  const [snapLines, setSnapLines] = useState(NO_SNAP_LINES);
  // A drag reports its lines at every move. Keeping the shown array when the new one is equal lets
  // React skip the render, and the empty dependency list keeps the callback itself the same.
  const onSnapLinesChange = useCallback(
    (lines: readonly GuideLine[]) => setSnapLines((shown) => (isEqual(shown, lines) ? shown : lines)),
    [],
  );
  const isMaskMode = useMaskMode();
  // Changing the mode swaps the component, so the handles of the other mode are unmounted.
  const Handles = isMaskMode ? MaskHandles : TransformHandles;
  const interaction = usePreviewInteraction({ onSnapLinesChange, isMaskMode });
  // Serves release and cancel alike; `onPointerUp` tells them apart by the event's type.
  const endPress = (event: PointerEvent) => {
    if (!viewport.handlePanPointerUp(event)) interaction.onPointerUp(event);
  };

  return (
    <div className="absolute inset-0">
      {/* biome-ignore lint/a11y/noNoninteractiveElementInteractions: the picture itself is what people press */}
      <div
        role="application"
        aria-label="Preview canvas"
        className="absolute inset-0 touch-none select-none"
        style={{ cursor: viewport.isPanning ? 'grabbing' : viewport.canPan ? 'default' : undefined }}
        onPointerDown={(event) => {
          if (!viewport.handlePanPointerDown(event)) interaction.onPointerDown(event);
        }}
        onPointerMove={(event) => {
          if (!viewport.handlePanPointerMove(event)) interaction.onPointerMove(event);
        }}
        onPointerUp={endPress}
        onPointerCancel={endPress}
        onDoubleClick={interaction.onDoubleClick}
        onDragStart={(event) => event.preventDefault()}
      />
      {interaction.editingText ? (
        <TextEditOverlay {...interaction.editingText} onCommit={interaction.commitTextEdit} />
      ) : (
        <Handles onSnapLinesChange={onSnapLinesChange} />
      )}
      <SnapGuides lines={snapLines} />
    </div>
  );
}
