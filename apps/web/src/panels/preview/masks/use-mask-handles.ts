import { useEffect } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { useAtPlayhead } from '../../../editor/use-playhead-time.ts';
import { useGestureController } from '../../../lib/gesture-controller.ts';
import { useShiftKey } from '../../../lib/use-shift-key.ts';
import type { PreviewInputs } from '../interaction/inputs.ts';
import { usePreviewViewport } from '../viewport/preview-viewport.ts';
import { MaskHandleController } from './mask-handle-controller.ts';
import { findMaskTarget, type MaskTarget } from './mask-target.ts';

/** Only points that are seen stay selected: the delete key would take them instead of the clip. */
function usePointSelectionUpkeep(target: MaskTarget | null): void {
  const { selection } = useEditor();
  const selected = useEditor((editor) => editor.selection.getSelectedMaskPointSelection());
  useEffect(() => {
    const pointIds = target?.selectedPointIds ?? [];
    if (selected && pointIds.length < selected.pointIds.length) {
      selection.setSelectedMaskPoints({ selection: { ...selected, pointIds } });
    }
  }, [selection, selected, target]);
  useEffect(() => () => selection.clearMaskPointSelection(), [selection]);
}

/** The mask of the selected clip as it stands at the playhead, and the gesture that changes it. */
export function useMaskHandles({ onSnapLinesChange }: Pick<PreviewInputs, 'onSnapLinesChange'>) {
  const target = useAtPlayhead((_time, editor) => findMaskTarget(editor));
  const controller = useGestureController(MaskHandleController, {
    editor: useEditor(),
    viewport: usePreviewViewport(),
    isShiftDown: useShiftKey(),
    onSnapLinesChange,
  });
  const maskId = target?.ref.maskId;
  // Nobody can release a handle that is gone, such as that of a clip that has ended.
  useEffect(() => (maskId ? controller.cancel : undefined), [maskId, controller]);
  usePointSelectionUpkeep(target);
  return { target, controller };
}
