import { ClipGesture } from '../../editor/clip-gesture.ts';
import { generateUUID } from '../../lib/uuid.ts';
import { isSameElement } from '../../model/elements/queries.ts';
import type { ElementRef, ElementType } from '../../model/elements/types.ts';
import { getTrackTypeForElementType } from '../../model/project/tracks.ts';
import { roundFrameTime } from '../../model/time/media-time.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { computeDropTarget, type DropTarget, getDropLineY } from '../../model/timeline/drop-target.ts';
import {
  buildMoveGroup,
  changesTracks,
  type GroupMovePlan,
  type MoveGroup,
  planElementMove,
  snapGroupEdges,
} from '../../model/timeline/move.ts';
import { getTrackHeight, layOutRows } from '../../model/timeline/rows.ts';
import type { TimelineSnapPoint } from '../../model/timeline/snapping.ts';
import { handleElementClick, isElementSelected, withGroup } from './element-selection.ts';
import type { TimelineInputs } from './inputs.ts';
import { type ClientPoint, isNear } from './stage.ts';
import { useTimelineStore } from './timeline-store.ts';

type ElementMouseEvent = ClientPoint & Pick<MouseEvent, 'button' | 'ctrlKey' | 'metaKey' | 'shiftKey'>;

interface Press {
  readonly origin: ClientPoint;
  readonly ref: ElementRef;
  readonly elementType: ElementType;
  /** From the clip's start to the pointer. */
  readonly grabTime: MediaTime;
  /** What a drag moves: decided by the selection before the press. */
  readonly moving: readonly ElementRef[];
}

interface Drag {
  readonly group: MoveGroup;
  readonly newTrackIds: readonly string[];
}

/** What the release would do, and what is shown of it. */
interface Place {
  readonly pointerX: number;
  readonly snapPoint: TimelineSnapPoint | null;
  readonly plan: GroupMovePlan | null;
  /** For the insertion line. */
  readonly dropTarget: DropTarget | null;
  /** Where clips are drawn meanwhile. */
  readonly starts: ReadonlyMap<string, MediaTime>;
  readonly rowOffsets: ReadonlyMap<string, number>;
}

type State =
  | { readonly kind: 'pending'; readonly press: Press }
  | { readonly kind: 'dragging'; readonly press: Press; readonly drag: Drag; readonly place: Place };

const isMultiKey = ({ ctrlKey, metaKey, shiftKey }: ElementMouseEvent) => ctrlKey || metaKey || shiftKey;

/** Selects clips by click and moves them by dragging. The project changes only at the release. */
export class ElementInteractionController extends ClipGesture<TimelineInputs, State> {
  /** The browser ends a drag with a click, which must not select; also one that was given up. */
  #wasDrag = false;

  get #place(): Place | null {
    return this.state.kind === 'dragging' ? this.state.place : null;
  }

  get pointerX(): number | null {
    return this.#place?.pointerX ?? null;
  }

  get snapPoint(): TimelineSnapPoint | null {
    return this.#place?.snapPoint ?? null;
  }

  get dropTarget(): DropTarget | null {
    return this.#place?.dropTarget ?? null;
  }

  /** Where a dragged clip, or one that it pushes aside, is drawn; undefined for all others. */
  startOf(elementId: string): MediaTime | undefined {
    return this.#place?.starts.get(elementId);
  }

  /** How far below its own row a dragged clip is drawn; undefined for all others. */
  rowOffsetOf(elementId: string): number | undefined {
    return this.#place?.rowOffsets.get(elementId);
  }

  holdsFrom(trackId: string): boolean {
    return (
      this.state.kind === 'dragging' && this.state.drag.group.members.some((one) => one.trackId === trackId)
    );
  }

  readonly onElementMouseDown = (event: ElementMouseEvent, ref: ElementRef): void => {
    const { editor, stage, zoomLevel } = this.inputs.current;
    const isSelected = isElementSelected(editor, ref);
    if (event.button === 2) {
      if (!isSelected) handleElementClick(editor, { ...ref, isMultiKey: false });
      return;
    }
    this.#wasDrag = false;
    const element = editor.timeline.getElementByRef(ref);
    if (!element || this.isActive) return;
    const moving = withGroup(editor, isSelected ? editor.selection.getSelectedElements() : [ref]);
    if (isMultiKey(event)) handleElementClick(editor, { ...ref, isMultiKey: true });
    const { clientX, clientY } = event;
    const press: Press = {
      origin: { clientX, clientY },
      ref,
      elementType: element.type,
      grabTime: stage.timeAt(event, zoomLevel) - element.startTime,
      moving,
    };
    this.setState({ kind: 'pending', press });
    this.followMouse(
      (move) => this.#move(move),
      (release) => this.#release(release),
    );
  };

  readonly onElementClick = (event: ElementMouseEvent, ref: ElementRef): void => {
    const wasDrag = this.#wasDrag;
    this.#wasDrag = false;
    if (wasDrag || isMultiKey(event)) return;
    const { editor } = this.inputs.current;
    const selected = editor.selection.getSelectedElements();
    const clicked = withGroup(editor, [ref]);
    const isSame =
      selected.length === clicked.length &&
      clicked.every((one) => selected.some((other) => isSameElement(one, other)));
    if (isSame) editor.selection.clearKeyframeSelection();
    else handleElementClick(editor, { ...ref, isMultiKey: false });
  };

  #move(pointer: ClientPoint): void {
    if (this.state.kind === 'idle') return;
    const { press } = this.state;
    const drag = this.state.kind === 'dragging' ? this.state.drag : this.#startDrag(press, pointer);
    if (drag) this.setState({ kind: 'dragging', press, drag, place: this.#findPlace(press, drag, pointer) });
  }

  #startDrag({ origin, ref, moving }: Press, pointer: ClientPoint): Drag | null {
    if (isNear(origin, pointer)) return null;
    const { editor } = this.inputs.current;
    const { tracks } = editor.scenes.getActiveScene();
    const group = buildMoveGroup({ anchorRef: ref, selectedElements: moving, tracks });
    if (!group) return null;
    if (!isElementSelected(editor, ref)) handleElementClick(editor, { ...ref, isMultiKey: false });
    this.#wasDrag = true;
    return { group, newTrackIds: group.members.map(generateUUID) };
  }

  #findPlace(press: Press, { group, newTrackIds }: Drag, pointer: ClientPoint): Place {
    const { editor, stage, zoomLevel, isShiftDown, getExtraHeight } = this.inputs.current;
    const { tracks } = editor.scenes.getActiveScene();
    const playheadTime = editor.playback.getCurrentTime();
    const pointerStart = roundFrameTime({
      time: Math.max(0, stage.timeAt(pointer, zoomLevel) - press.grabTime),
      fps: editor.project.getActive().settings.fps,
    });
    const snaps = useTimelineStore.getState().snappingEnabled && !isShiftDown.current;
    const { snappedAnchorStartTime: anchorStart, snapPoint } = snaps
      ? snapGroupEdges({ group, anchorStartTime: pointerStart, tracks, playheadTime, zoomLevel })
      : { snappedAnchorStartTime: pointerStart, snapPoint: null };

    const clientY = this.#steadyY(press, pointer);
    const { x, y } = stage.contentPoint({ clientX: pointer.clientX, clientY });
    const { plan, shownTarget } = planElementMove({
      group,
      tracks,
      anchorStartTime: anchorStart,
      newTrackIds,
      dropTarget: computeDropTarget({
        tracks,
        getExtraHeight,
        elementType: press.elementType,
        elementDuration: group.anchor.duration,
        excludeElementId: press.ref.elementId,
        mouseX: x,
        mouseY: y,
        zoomLevel,
        playheadTime,
        isExternalDrop: false,
        startTimeOverride: anchorStart,
        slideOnOverlap: true,
        verticalDragDirection:
          clientY === press.origin.clientY ? null : clientY < press.origin.clientY ? 'up' : 'down',
      }),
    });
    const planned = (plan?.moves ?? []).map(
      ({ elementId, newStartTime }) => [elementId, newStartTime] as const,
    );
    const dragged = group.members.map(
      ({ elementId, timeOffset }) => [elementId, anchorStart + timeOffset] as const,
    );
    // A single clip stays at the pointer; several show where they stop.
    const isAlone = group.members.length === 1;
    return {
      pointerX: pointer.clientX,
      snapPoint,
      plan,
      dropTarget: shownTarget,
      starts: new Map(isAlone ? [...planned, ...dragged] : [...dragged, ...planned]),
      rowOffsets: this.#getRowOffsets(group, plan, shownTarget),
    };
  }

  /** The hand is never quite steady: the pointer leaves its row only after half the row's height. */
  #steadyY({ origin, elementType }: Press, { clientY }: ClientPoint): number {
    const half = getTrackHeight({ type: getTrackTypeForElementType({ elementType }) }) / 2;
    return Math.abs(clientY - origin.clientY) < half ? origin.clientY : clientY;
  }

  /** A clip is drawn on the row where it will land; one that opens a row, at the insertion line. */
  #getRowOffsets({ anchor, members }: MoveGroup, plan: GroupMovePlan | null, dropTarget: DropTarget | null) {
    const { editor, getExtraHeight } = this.inputs.current;
    const rows = { tracks: editor.scenes.getActiveScene().tracks, getExtraHeight };
    const tops = new Map(layOutRows(rows).map(({ track, top }) => [track.id, top]));
    const topOf = (trackId: string) => tops.get(trackId) ?? 0;
    const toNewRow = dropTarget ? getDropLineY({ ...rows, dropTarget }) - topOf(anchor.trackId) : 0;
    const targets = new Map(plan?.moves.map(({ elementId, targetTrackId }) => [elementId, targetTrackId]));
    return new Map(
      members.map(({ elementId, trackId }) => {
        const target = targets.get(elementId);
        const isThere = target !== undefined && tops.has(target);
        return [elementId, isThere ? topOf(target) - topOf(trackId) : toNewRow];
      }),
    );
  }

  #release(pointer: ClientPoint): void {
    const { state } = this;
    this.finish();
    if (state.kind !== 'dragging') return;
    if (isNear(state.press.origin, pointer)) this.#wasDrag = false;
    else if (state.place.plan) this.#commit(state.place.plan);
  }

  #commit(plan: GroupMovePlan): void {
    const { timeline, scenes } = this.inputs.current.editor;
    if (changesTracks({ plan, tracks: scenes.getActiveScene().tracks })) timeline.moveElements(plan);
  }
}
