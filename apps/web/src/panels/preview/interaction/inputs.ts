import type { EditorCore } from '../../../editor/core.ts';
import type { Holder } from '../../../lib/use-committed-ref.ts';
import type { SnapLine } from '../../../model/elements/canvas-snapping.ts';
import type { SceneTracks } from '../../../model/project/types.ts';
import { minMediaTime } from '../../../model/time/media-time.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import {
  type ElementWithBounds,
  getVisibleElementsWithBounds,
} from '../../../render/scene/element-bounds.ts';
import type { PreviewViewport } from '../viewport/preview-viewport.ts';

export interface GuideLine extends SnapLine {
  /** Degrees about the canvas's middle: the lines of a turned clip, to which its mask snaps. */
  readonly rotation?: number;
}

/** What every gesture on the preview reads at the moment of use. */
export interface PreviewInputs {
  readonly editor: EditorCore;
  readonly viewport: PreviewViewport;
  readonly isShiftDown: Holder<boolean>;
  readonly onSnapLinesChange: (lines: readonly GuideLine[]) => void;
}

export const NO_SNAP_LINES: readonly SnapLine[] = [];

/** At its very end the film still shows its last frame. */
export const getShownTime = ({ playback, timeline }: Pick<EditorCore, 'playback' | 'timeline'>): MediaTime =>
  minMediaTime({ a: playback.getCurrentTime(), b: timeline.getLastFrameTime() });

/** The clips that the preview shows now, from bottom to top. */
export function listShownElements(editor: EditorCore, tracks: SceneTracks | null): ElementWithBounds[] {
  const canvasSize = editor.project.getActiveOrNull()?.settings.canvasSize;
  if (!tracks || !canvasSize) return [];
  return getVisibleElementsWithBounds({
    tracks,
    canvasSize,
    currentTime: getShownTime(editor),
    mediaAssets: editor.media.getAssets(),
  });
}
