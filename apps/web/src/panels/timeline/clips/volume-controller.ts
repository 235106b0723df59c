import { clampDb, getElementVolume } from '../../../audio/gain.ts';
import { ClipGesture } from '../../../editor/clip-gesture.ts';
import type { EditorCore } from '../../../editor/core.ts';
import { clamp, isNearlyEqual, snapToStep } from '../../../lib/numbers.ts';
import type { AudioElement } from '../../../model/elements/types.ts';
import type { ClientPoint } from '../stage.ts';
import { getDbFromLinePos } from './volume-scale.ts';

interface VolumeInputs {
  readonly editor: EditorCore;
  readonly trackId: string;
  readonly element: AudioElement;
}

interface Dragging {
  readonly kind: 'dragging';
  readonly startVolume: number;
  readonly volume: number;
  readonly pointer: ClientPoint;
}

const STEP_DB = 0.1;

type LinePress = Pick<PointerEvent, 'button' | 'pointerId' | 'preventDefault'> & ClientPoint;

/** Drags a clip's volume line up and down. */
export class VolumeController extends ClipGesture<VolumeInputs, Dragging> {
  /** Where the value is shown; null while nothing is dragged. */
  get pointer(): ClientPoint | null {
    return this.state.kind === 'dragging' ? this.state.pointer : null;
  }

  /** `area` is what the line moves in. */
  press(event: LinePress, handle: Element, area: Element): void {
    if (event.button !== 0) return;
    // Without the mouse's own events the clip does not take the press for a move.
    event.preventDefault();
    const { editor, trackId, element } = this.inputs.current;
    editor.selection.setSelectedElements({ elements: [{ trackId, elementId: element.id }] });
    const startVolume = getElementVolume({ element });
    this.setState({ kind: 'dragging', startVolume, volume: startVolume, pointer: event });
    this.capturePointer(handle, event.pointerId);
    this.listen('pointermove', (move) => this.#moveTo(move, area));
    this.listen('pointerup', () => this.#release());
    this.listen('pointercancel', this.cancel);
    this.listen('lostpointercapture', () => this.#release());
    this.#moveTo(event, area);
  }

  #moveTo({ clientX, clientY }: ClientPoint, area: Element): void {
    if (this.state.kind === 'idle') return;
    const { top, height } = area.getBoundingClientRect();
    const percent = height && (clamp({ value: clientY - top, min: 0, max: height }) / height) * 100;
    const volume = clampDb(snapToStep({ value: getDbFromLinePos({ percent }), step: STEP_DB }));
    const isSame = isNearlyEqual({ leftValue: volume, rightValue: this.state.volume });
    this.setState({ ...this.state, volume, pointer: { clientX, clientY } });
    if (isSame) return;
    const { editor, element } = this.inputs.current;
    const updates = { params: { ...element.params, volume } };
    editor.timeline.previewElements({ updates: [{ elementId: element.id, updates }] });
  }

  #release(): void {
    if (this.state.kind === 'idle') return;
    const { startVolume, volume } = this.state;
    if (isNearlyEqual({ leftValue: volume, rightValue: startVolume })) {
      this.cancel();
      return;
    }
    this.finish();
    this.inputs.current.editor.timeline.commitPreview();
  }
}
