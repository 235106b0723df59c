/*
 * Turns a press on the playhead's handle or on the ruler into seeks that follow the mouse until it
 * is let go. Both presses meet in #begin, which seeks once right away and then gives followMouse
 * its two handlers. Each seek asks the stage for the time under the pointer, fits it with the
 * project's length and frame rate, and may then pull it to a snap point.
 */
import { GestureController } from '../../lib/gesture-controller.ts';
import { snapSeekMediaTime } from '../../model/time/media-time.ts';
import type { MediaTime } from '../../model/time/types.ts';
import {
  buildTimelineSnapPoints,
  getAnimationKeyframeSnapPointsForTimeline,
  getBookmarkSnapPoints,
  getElementEdgeSnapPoints,
  getTimelineSnapThresholdInTicks,
  resolveTimelineSnap,
} from '../../model/timeline/snapping.ts';
import { saveView, type TimelineInputs } from './inputs.ts';

interface Scrubbing {
  readonly kind: 'scrubbing';
  /** Null before the first move: under a mere click the view must not scroll away. */
  readonly pointerX: number | null;
}

type PlayheadPress = Pick<MouseEvent, 'clientX' | 'button' | 'preventDefault' | 'stopPropagation'>;

/** Drags the playhead, by its handle or anywhere on the ruler. */
export class PlayheadController extends GestureController<TimelineInputs, Scrubbing> {
  override get isCancellable(): boolean {
    return false;
  }

  /** For the scrolling near the panel's edges. */
  get pointerX(): number | null {
    return this.state.kind === 'scrubbing' ? this.state.pointerX : null;
  }

  readonly onPlayheadMouseDown = (event: PlayheadPress): void => {
    event.preventDefault();
    event.stopPropagation();
    this.#begin(event, { isOnRuler: false });
  };

  readonly onRulerMouseDown = (event: PlayheadPress): void => {
    // Other buttons pass through untouched, so a right press on the ruler does not seek.
    if (event.button !== 0) return;
    event.preventDefault();
    this.#begin(event, { isOnRuler: true });
  };

  #begin(press: PlayheadPress, { isOnRuler }: { isOnRuler: boolean }): void {
    if (this.isActive) return;
    this.setState({ kind: 'scrubbing', pointerX: null });
    this.inputs.current.editor.playback.setScrubbing({ isScrubbing: true });
    // A press on the handle snaps at once; one on the ruler goes to the plain time until the mouse
    // moves.
    this.#scrub(press, !isOnRuler);
    const move = (event: MouseEvent) => {
      // From here on pointerX is a number, so the release no longer seeks and the last snapped
      // time stands.
      this.setState({ kind: 'scrubbing', pointerX: event.clientX });
      this.#scrub(event, true);
    };
    const release = (event: MouseEvent) => {
      // A mere click on the ruler means the frame under the pointer, not an edge nearby.
      if (isOnRuler && this.pointerX === null) this.#scrub(event, false);
      // The check above reads pointerX from the state, so it has to run before the gesture is
      // ended here.
      this.cancel();
      saveView(this.inputs.current);
    };
    this.followMouse(move, release);
  }

  protected override discard(): void {
    this.inputs.current.editor.playback.setScrubbing({ isScrubbing: false });
  }

  #scrub({ clientX }: Pick<MouseEvent, 'clientX'>, snaps: boolean): void {
    // Read anew at each call, so Shift pressed in the middle of a drag counts from the next move.
    const { editor, stage, zoomLevel, isShiftDown } = this.inputs.current;
    const time = snapSeekMediaTime({
      time: stage.timeAt({ clientX }, zoomLevel),
      duration: editor.timeline.getTotalDuration(),
      fps: editor.project.getActive().settings.fps,
    });
    // Snapping comes last and its result is not fitted to the frames again: playback gets the snap
    // point's own time.
    editor.playback.seek({ time: snaps && !isShiftDown.current ? this.#snap(time) : time });
  }

  #snap(targetTime: MediaTime): MediaTime {
    const { editor, zoomLevel } = this.inputs.current;
    const { tracks, bookmarks } = editor.scenes.getActiveScene();
    return resolveTimelineSnap({
      targetTime,
      snapPoints: buildTimelineSnapPoints({
        sources: [
          () => getElementEdgeSnapPoints({ tracks }),
          () => getBookmarkSnapPoints({ bookmarks }),
          () => getAnimationKeyframeSnapPointsForTimeline({ tracks }),
        ],
      }),
      maxSnapDistance: getTimelineSnapThresholdInTicks({ zoomLevel }),
    }).snappedTime;
  }
}
