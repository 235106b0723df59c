/*
 * Trims clips while one of their edges is dragged. The press stores the members, the side and the
 * ripple plan; each move works out the whole change from these and the pointer's distance, then
 * shows it as a preview; the release commits the last result. Nothing adds up from move to move,
 * so dragging back to the start undoes the change.
 */
import { ClipGesture } from '../../editor/clip-gesture.ts';
import type { ElementRef } from '../../model/elements/types.ts';
import { timelinePixelsToTicks } from '../../model/timeline/geometry.ts';
import type { TimelineSnapPoint } from '../../model/timeline/snapping.ts';
import {
  buildResizeMembers,
  computeGroupResize,
  type GroupResizeResult,
  getTrimCommit,
  planRippleTrim,
  type ResizeMember,
  type RippleTrimPlan,
  releaseRightBound,
  rippleUpdates,
  snapTrim,
  type TrimSide,
} from '../../model/timeline/trim.ts';
import { isElementSelected, withGroup } from './element-selection.ts';
import type { TimelineInputs } from './inputs.ts';
import { useTimelineStore } from './timeline-store.ts';

interface Active {
  readonly kind: 'active';
  readonly side: TrimSide;
  /** From the timeline's start: the view may scroll meanwhile. */
  readonly startX: number;
  /**
   * As they were at the press: every delta is counted from these, not from the previewed clips.
   */
  readonly members: readonly ResizeMember[];
  /**
   * Planned once at the press. It may be null, and is handed on as such to the functions that take
   * it.
   */
  readonly ripple: RippleTrimPlan | null;
  /** Null before the first move. */
  readonly result: GroupResizeResult | null;
  readonly snapPoint: TimelineSnapPoint | null;
}

type HandlePress = Pick<MouseEvent, 'clientX' | 'preventDefault' | 'stopPropagation'>;

/** Trims the selected clips by dragging an edge of one of them; the whole editor shows it live. */
export class ResizeController extends ClipGesture<TimelineInputs, Active> {
  get snapPoint(): TimelineSnapPoint | null {
    return this.state.kind === 'active' ? this.state.snapPoint : null;
  }

  readonly onResizeStart = (event: HandlePress, ref: ElementRef, side: TrimSide): void => {
    event.preventDefault();
    event.stopPropagation();
    // Ends a drag that is still running, since the state has room for one only.
    this.cancel();
    const { editor, stage } = this.inputs.current;
    const { tracks } = editor.scenes.getActiveScene();
    // An edge of a selected clip trims the whole selection; an unselected clip is trimmed with its
    // group, and the selection stays as it is.
    const refs = isElementSelected(editor, ref)
      ? editor.selection.getSelectedElements()
      : withGroup(editor, [ref]);
    const bounded = buildResizeMembers({ tracks, refs });
    // No state is set and no mouse followed when there is nothing to trim.
    if (bounded.length === 0) return;
    const ripple = planRippleTrim({ tracks, members: bounded, side });
    // The plan is made from the bounded members, but the moves work with the ones returned here,
    // so the two calls cannot trade places.
    const members = releaseRightBound({ members: bounded, plan: ripple });
    editor.timeline.discardPreview();
    this.setState({
      kind: 'active',
      side,
      startX: event.clientX + stage.scrollLeft,
      members,
      ripple,
      result: null,
      snapPoint: null,
    });
    this.followMouse(
      ({ clientX }) => this.#move(clientX),
      () => this.#release(),
    );
  };

  #move(clientX: number): void {
    if (this.state.kind === 'idle') return;
    const { editor, stage, zoomLevel, isShiftDown } = this.inputs.current;
    const { members, side, startX, ripple } = this.state;
    // Counts scrolling as movement. A press at 300 with scrollLeft 100 gives startX 400; if the
    // view scrolls on to 150 under a resting pointer, 300 + 150 - 400 makes 50 pixels.
    const pixels = clientX + stage.scrollLeft - startX;
    const pointerDelta = Math.round(timelinePixelsToTicks({ pixels, zoomLevel }));
    const snaps = useTimelineStore.getState().snappingEnabled && !isShiftDown.current;
    const { deltaTime, snapPoint } = snaps
      ? snapTrim({
          members,
          side,
          deltaTime: pointerDelta,
          tracks: editor.scenes.getActiveScene().tracks,
          playheadTime: editor.playback.getCurrentTime(),
          zoomLevel,
        })
      : { deltaTime: pointerDelta, snapPoint: null };
    const { fps } = editor.project.getActive().settings;
    const result = computeGroupResize({ members, side, deltaTime, fps });
    this.setState({ ...this.state, result, snapPoint });
    // Back at the start: the preview of an earlier move must go, or the clips would stay drawn at
    // their last trimmed size.
    if (result.deltaTime === 0) {
      editor.timeline.discardPreview();
      return;
    }
    // The rippled clips follow the delta that computeGroupResize returned, not the one the pointer
    // asked for, so they keep in step with the trimmed edge.
    const updates = [...result.updates, ...rippleUpdates({ plan: ripple, deltaTime: result.deltaTime })];
    editor.timeline.previewElements({
      updates: updates.map(({ elementId, patch }) => ({ elementId, updates: patch })),
    });
  }

  #release(): void {
    if (this.state.kind === 'idle') return;
    // Taken out first, because finish ends the state that holds them.
    const { result, ripple } = this.state;
    const { timeline, command } = this.inputs.current.editor;
    this.finish();
    // A press without a move has no result, and nothing is written.
    if (!result) return;
    const { isRippleEnabled } = command;
    timeline.updateElements({ updates: getTrimCommit({ result, ripple, isRippleEnabled }) });
  }
}
