/*
 * Creates the controller of the picture's gestures, feeds it the current inputs at each render and
 * hands its handlers to the overlay. Of its state only the edited text is read for rendering.
 */
import { useEffect } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { useGestureController, useGestureView } from '../../../lib/gesture-controller.ts';
import { useShiftKey } from '../../../lib/use-shift-key.ts';
import { usePreviewViewport } from '../viewport/preview-viewport.ts';
import type { PreviewInputs } from './inputs.ts';
import { PreviewInteractionController } from './interaction-controller.ts';

interface PreviewInteractionInput extends Pick<PreviewInputs, 'onSnapLinesChange'> {
  readonly isMaskMode: boolean;
}

/** Selecting, moving and typing on the picture. */
export function usePreviewInteraction({ onSnapLinesChange, isMaskMode }: PreviewInteractionInput) {
  const editor = useEditor();
  const controller = useGestureController(PreviewInteractionController, {
    editor,
    viewport: usePreviewViewport(),
    isShiftDown: useShiftKey(),
    onSnapLinesChange,
    isMaskMode,
  });
  // What `subscribe` returns serves as the effect's cleanup, so the controller stops listening
  // when the overlay goes.
  useEffect(() => editor.playback.subscribe(controller.followPlayback), [editor, controller]);
  const editingText = useGestureView(controller, () => controller.editingText);
  // The handlers are arrow functions on the instance, so they keep their `this` when taken off it.
  const { onPointerDown, onPointerMove, onPointerUp, onDoubleClick, commitTextEdit } = controller;
  return { onPointerDown, onPointerMove, onPointerUp, onDoubleClick, commitTextEdit, editingText };
}
