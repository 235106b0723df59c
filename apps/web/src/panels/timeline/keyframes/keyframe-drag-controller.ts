import { ClipGesture } from '../../../editor/clip-gesture.ts';
import { BatchCommand } from '../../../editor/command.ts';
import { RetimeKeyframeCommand } from '../../../editor/commands/keyframes.ts';
import { getKeyframeById } from '../../../model/animation/queries.ts';
import { isSameElement } from '../../../model/elements/queries.ts';
import { roundFrameTicks, snapSeekMediaTime } from '../../../model/time/media-time.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import { TIMELINE_DRAG_THRESHOLD_PX, timelinePixelsToTicks } from '../../../model/timeline/geometry.ts';
import {
  isAmong,
  selectKeyframeRange,
  selectKeyframes,
  toggleKeyframeSelection,
} from '../../../model/timeline/keyframe-selection.ts';
import type { KeyframeRef } from '../../../model/timeline/types.ts';
import { isAdditive } from '../../../ui/selectable/selection.ts';
import type { TimelineInputs } from '../inputs.ts';

interface Drag {
  readonly kind: 'pending' | 'active';
  /** All of one clip. */
  readonly keyframes: readonly KeyframeRef[];
  readonly deltaTicks: number;
}

type DiamondEvent = Pick<
  MouseEvent,
  'button' | 'clientX' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'preventDefault' | 'stopPropagation'
>;

/** Selects keyframes by click and moves them in whole frames. The project changes only at the release. */
export class KeyframeDragController extends ClipGesture<TimelineInputs, Drag> {
  /** Outlives the gesture: the browser ends a drag with a click, which must not select. */
  #pressX = 0;

  /** How far from its own time a diamond is drawn. */
  deltaOf(keyframes: readonly KeyframeRef[]): number {
    const { state } = this;
    return state.kind === 'active' && keyframes.some(isAmong(state.keyframes)) ? state.deltaTicks : 0;
  }

  /** Another gesture takes the press; a click may still select. */
  notePress({ clientX }: DiamondEvent): void {
    this.#pressX = clientX + this.inputs.current.stage.scrollLeft;
  }

  onKeyframeMouseDown(event: DiamondEvent, pressed: readonly KeyframeRef[]): void {
    // The other buttons are the clip's: its menu acts on what they select.
    if (event.button !== 0) return;
    event.preventDefault();
    event.stopPropagation();
    this.cancel();
    const { selection } = this.inputs.current.editor;
    const selected = selection.getSelectedKeyframes();
    const isSelected = pressed.some(isAmong(selected));
    if (!isSelected && !event.shiftKey && !isAdditive(event))
      selection.setSelectedKeyframes(selectKeyframes(pressed));
    const isOwn = (keyframe: KeyframeRef) => pressed.some((one) => isSameElement(one, keyframe));
    this.notePress(event);
    this.setState({
      kind: 'pending',
      keyframes: isSelected ? selected.filter(isOwn) : pressed,
      deltaTicks: 0,
    });
    this.followMouse(
      (move) => this.#move(move),
      () => this.#release(),
    );
  }

  /** `time` is the diamond's place on the timeline, `orderedKeyframes` what a range runs through. */
  onKeyframeClick(
    event: DiamondEvent,
    diamond: { keyframes: readonly KeyframeRef[]; orderedKeyframes: readonly KeyframeRef[]; time: MediaTime },
  ): void {
    event.stopPropagation();
    if (this.#isFar(event)) return;
    const { keyframes, orderedKeyframes, time } = diamond;
    const { editor } = this.inputs.current;
    const { fps } = editor.project.getActive().settings;
    editor.playback.seek({
      time: snapSeekMediaTime({ time, duration: editor.timeline.getTotalDuration(), fps }),
    });
    const selection = {
      keyframes: editor.selection.getSelectedKeyframes(),
      anchorKeyframe: editor.selection.getKeyframeSelectionAnchor(),
    };
    editor.selection.setSelectedKeyframes(
      event.shiftKey
        ? selectKeyframeRange({
            selection,
            orderedKeyframes,
            targetKeyframes: keyframes,
            isAdditive: isAdditive(event),
          })
        : toggleKeyframeSelection({ selection, keyframes, isMultiKey: isAdditive(event) }),
    );
  }

  /** Pixels of the timeline since the press: the view may scroll meanwhile. */
  #travelOf({ clientX }: DiamondEvent): number {
    return clientX + this.inputs.current.stage.scrollLeft - this.#pressX;
  }

  #isFar(event: DiamondEvent): boolean {
    return Math.abs(this.#travelOf(event)) > TIMELINE_DRAG_THRESHOLD_PX;
  }

  #move(event: DiamondEvent): void {
    const { state } = this;
    if (state.kind === 'pending' && this.#isFar(event)) this.setState({ ...state, kind: 'active' });
    if (state.kind !== 'active') return;
    const { editor, zoomLevel } = this.inputs.current;
    const ticks = Math.round(timelinePixelsToTicks({ pixels: this.#travelOf(event), zoomLevel }));
    this.setState({
      ...state,
      deltaTicks: roundFrameTicks({ ticks, fps: editor.project.getActive().settings.fps }),
    });
  }

  #release(): void {
    const { state } = this;
    this.finish();
    if (state.kind !== 'active' || state.deltaTicks === 0) return;
    const { deltaTicks } = state;
    const { timeline, command } = this.inputs.current.editor;
    const commands = state.keyframes
      .flatMap((ref) => {
        const key = getKeyframeById({ ...ref, animations: timeline.getElementByRef(ref)?.animations });
        return key ? { ...ref, nextTime: key.time + deltaTicks } : [];
      })
      // The foremost first: a key that passed its neighbour on the way would lose the curve between them.
      .toSorted((a, b) => (b.nextTime - a.nextTime) * deltaTicks)
      .map((move) => new RetimeKeyframeCommand(move));
    if (commands.length > 0) command.execute({ command: new BatchCommand(commands) });
  }
}
