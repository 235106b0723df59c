import { GestureController } from '../../../lib/gesture-controller.ts';
import { roundFrameTime } from '../../../model/time/media-time.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import {
  buildTimelineSnapPoints,
  getAnimationKeyframeSnapPointsForTimeline,
  getBookmarkSnapPoints,
  getElementEdgeSnapPoints,
  getPlayheadSnapPoints,
  getTimelineSnapThresholdInTicks,
  resolveTimelineSnap,
  type TimelineSnapPoint,
} from '../../../model/timeline/snapping.ts';
import type { Bookmark } from '../../../model/timeline/types.ts';
import type { TimelineInputs } from '../inputs.ts';
import { type ClientPoint, isNear } from '../stage.ts';
import { useTimelineStore } from '../timeline-store.ts';

type State =
  | { readonly kind: 'pending'; readonly bookmarkTime: MediaTime; readonly origin: ClientPoint }
  | {
      readonly kind: 'dragging';
      readonly bookmarkTime: MediaTime;
      readonly currentTime: MediaTime;
      readonly snapPoint: TimelineSnapPoint | null;
      readonly pointerX: number;
    };

type MarkerPress = ClientPoint & Pick<MouseEvent, 'button' | 'preventDefault' | 'stopPropagation'>;

/** Moves a marker along the timeline. */
export class BookmarkDragController extends GestureController<TimelineInputs, State> {
  override get isCancellable(): boolean {
    return false;
  }

  get pointerX(): number | null {
    return this.state.kind === 'dragging' ? this.state.pointerX : null;
  }

  get snapPoint(): TimelineSnapPoint | null {
    return this.state.kind === 'dragging' ? this.state.snapPoint : null;
  }

  /** Where the dragged marker stood at the press. */
  get draggedTime(): MediaTime | null {
    return this.state.kind === 'idle' ? null : this.state.bookmarkTime;
  }

  /** Where a marker is drawn. */
  timeOf({ time }: Bookmark): MediaTime {
    return this.state.kind === 'dragging' && this.state.bookmarkTime === time ? this.state.currentTime : time;
  }

  readonly onBookmarkMouseDown = (event: MarkerPress, { time }: Bookmark): void => {
    event.preventDefault();
    event.stopPropagation();
    if (event.button !== 0 || this.isActive) return;
    const { clientX, clientY } = event;
    this.setState({ kind: 'pending', bookmarkTime: time, origin: { clientX, clientY } });
    this.followMouse(
      (pointer) => this.#move(pointer),
      () => this.#release(),
    );
  };

  #move(pointer: ClientPoint): void {
    if (this.state.kind === 'idle') return;
    if (this.state.kind === 'pending' && isNear(this.state.origin, pointer)) return;
    const { bookmarkTime } = this.state;
    const place = this.#findPlace(pointer, bookmarkTime);
    this.setState({ kind: 'dragging', bookmarkTime, pointerX: pointer.clientX, ...place });
  }

  #findPlace(pointer: ClientPoint, excludeBookmarkTime: MediaTime) {
    const { editor, stage, zoomLevel, isShiftDown } = this.inputs.current;
    const { tracks, bookmarks } = editor.scenes.getActiveScene();
    const targetTime = roundFrameTime({
      time: Math.min(stage.timeAt(pointer, zoomLevel), editor.timeline.getTotalDuration()),
      fps: editor.project.getActive().settings.fps,
    });
    if (!useTimelineStore.getState().snappingEnabled || isShiftDown.current) {
      return { currentTime: targetTime, snapPoint: null };
    }
    const { snappedTime, snapPoint } = resolveTimelineSnap({
      targetTime,
      snapPoints: buildTimelineSnapPoints({
        sources: [
          () => getElementEdgeSnapPoints({ tracks }),
          () => getPlayheadSnapPoints({ playheadTime: editor.playback.getCurrentTime() }),
          () => getBookmarkSnapPoints({ bookmarks, excludeBookmarkTime }),
          () => getAnimationKeyframeSnapPointsForTimeline({ tracks }),
        ],
      }),
      maxSnapDistance: getTimelineSnapThresholdInTicks({ zoomLevel }),
    });
    return { currentTime: snappedTime, snapPoint };
  }

  #release(): void {
    const { editor } = this.inputs.current;
    if (this.state.kind === 'dragging') {
      const { bookmarkTime: fromTime, currentTime } = this.state;
      const toTime = Math.min(currentTime, editor.timeline.getTotalDuration());
      void editor.scenes.moveBookmark({ fromTime, toTime });
    }
    this.finish();
  }
}
