import type { EditorCore } from '../../editor/core.ts';
import type { Holder } from '../../lib/use-committed-ref.ts';
import type { Rows } from '../../model/timeline/rows.ts';
import type { TimelineStage } from './stage.ts';

/** What the panel's gestures work with. An open project and scene can be relied on while one runs. */
export interface TimelineInputs {
  readonly editor: EditorCore;
  readonly stage: TimelineStage;
  readonly zoomLevel: number;
  /** Shift switches snapping off. */
  readonly isShiftDown: Holder<boolean>;
  readonly getExtraHeight: Rows['getExtraHeight'];
}

/** The project opens again where it was last looked at. */
export function saveView({
  editor,
  stage,
  zoomLevel,
}: Pick<TimelineInputs, 'editor' | 'stage' | 'zoomLevel'>) {
  const playheadTime = editor.playback.getCurrentTime();
  const viewState = { zoomLevel, scrollLeft: stage.scrollLeft, playheadTime };
  editor.project.setTimelineViewState({ viewState });
}
