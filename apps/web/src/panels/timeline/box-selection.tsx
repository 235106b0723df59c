import { type RefObject, useCallback } from 'react';
import { useGestureController, useGestureView } from '../../lib/gesture-controller.ts';
import { getDisplayTracks } from '../../model/project/scene-tracks.ts';
import { resolveTimelineElementIntersections } from '../../model/timeline/selection.ts';
import {
  BoxSelectController,
  type BoxSpan,
  type MouseLike,
} from '../../ui/selectable/box-select-controller.ts';
import type { BoxSelectionChange } from '../../ui/selectable/selection.ts';
import { SelectionBox } from '../../ui/selectable/selection-box.tsx';
import type { TimelineInputs } from './inputs.ts';

const isAdditive = ({ shiftKey, ctrlKey, metaKey }: MouseLike) => shiftKey || ctrlKey || metaKey;

/** Selects the clips that a rubber band touches. */
export function useBoxSelection(inputs: TimelineInputs, container: RefObject<HTMLElement | null>) {
  const { editor, stage, zoomLevel, getExtraHeight } = inputs;
  const getTracks = useCallback(() => editor.scenes.getActiveScene().tracks, [editor]);

  const resolveIntersections = ({ startPos, currentPos }: BoxSpan) => {
    const toContent = ({ x, y }: BoxSpan['startPos']) => stage.contentPoint({ clientX: x, clientY: y });
    const corners = [toContent(startPos), toContent(currentPos)] as const;
    const found = resolveTimelineElementIntersections({
      tracks: getTracks(),
      getExtraHeight,
      zoomLevel,
      corners,
    });
    return found.map(({ elementId }) => elementId);
  };

  const onSelectionChange = (change: BoxSelectionChange) => {
    const { intersectedIds, initialSelectedIds } = change;
    const touched = new Set(intersectedIds);
    const kept = change.isAdditive ? initialSelectedIds.filter((id) => !touched.has(id)) : [];
    const refs = new Map(
      getDisplayTracks({ tracks: getTracks() }).flatMap((track) =>
        track.elements.map(({ id }) => [id, { trackId: track.id, elementId: id }] as const),
      ),
    );
    editor.selection.setSelectedElements({
      elements: [...kept, ...intersectedIds].flatMap((id) => refs.get(id) ?? []),
    });
  };

  return useGestureController(BoxSelectController, {
    containerRef: container,
    resolveIntersections,
    onSelectionChange,
    getIsAdditiveSelection: isAdditive,
    get selectedIds() {
      return editor.selection.getSelectedElements().map(({ elementId }) => elementId);
    },
    anchorId: null,
  });
}

export const TimelineSelectionBox = ({ box }: { box: BoxSelectController }) => (
  <SelectionBox bounds={useGestureView(box, () => box.bounds)} />
);
