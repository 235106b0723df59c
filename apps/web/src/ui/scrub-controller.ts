import { GestureController } from '../lib/gesture-controller.ts';
import { type ScrubLimits, type ScrubRange, scrubOverRanges } from './scrub.ts';

export interface ScrubInputs {
  readonly value: number;
  /** Units per pixel where no ranges are given. */
  readonly sensitivity: number;
  readonly ranges?: readonly ScrubRange[];
  readonly limits?: ScrubLimits;
  readonly onScrub?: (value: number) => void;
  readonly onScrubEnd?: () => void;
  /** A press that changed nothing; without it, that is a scrub too. */
  readonly onClick?: () => void;
  /** Takes back what was scrubbed. Without it, Escape doesn't end the scrub. */
  readonly onCancel?: () => void;
}

interface Scrubbing {
  readonly kind: 'scrubbing';
  readonly start: number;
  /** Pixels since the press; null until the first movement, which can be a jump to the lock's place. */
  readonly moved: number | null;
  readonly hasChanged: boolean;
}

/** Changes a number by dragging its handle; the pointer is locked, so that it can travel without limit. */
export class ScrubController extends GestureController<ScrubInputs, Scrubbing> {
  override get isCancellable(): boolean {
    return this.isActive && this.inputs.current.onCancel !== undefined;
  }

  press(handle: Element): void {
    this.listen('pointermove', (event) => this.#move(event));
    this.listen('pointerup', () => this.#release());
    this.listen('pointercancel', () => this.#interrupt());
    // Escape frees the pointer, and the page doesn't hear the key.
    this.listen('pointerlockchange', () => {
      if (!document.pointerLockElement) this.#interrupt();
    });
    this.whileActive(() => document.exitPointerLock());
    this.setState({
      kind: 'scrubbing',
      start: this.inputs.current.value,
      moved: null,
      hasChanged: false,
    });
    // Refused without a recent click, or inside a frame that may not lock: the scrub then ends at the screen's edge.
    Promise.resolve(handle.requestPointerLock()).then(
      () => {
        if (!this.isActive) document.exitPointerLock(); // released before the browser had locked it
      },
      () => {},
    );
  }

  protected override discard(): void {
    this.inputs.current.onCancel?.();
  }

  #move({ movementX, buttons }: PointerEvent): void {
    if (this.state.kind !== 'scrubbing') return;
    if (buttons === 0) {
      this.#release(); // let go while another window had the pointer
      return;
    }
    const { start, moved } = this.state;
    if (moved === null) {
      this.setState({ ...this.state, moved: 0 });
      return;
    }
    if (movementX === 0) return;
    const pixels = moved + movementX;
    this.setState({ ...this.state, moved: pixels, hasChanged: true });
    const { ranges, limits, sensitivity, onScrub } = this.inputs.current;
    onScrub?.(ranges ? scrubOverRanges(start, pixels, ranges, limits) : start + pixels * sensitivity);
  }

  #interrupt(): void {
    if (this.isCancellable) this.cancel();
    else this.#release();
  }

  #release(): void {
    if (this.state.kind !== 'scrubbing') return;
    const { hasChanged } = this.state;
    this.finish();
    const { onClick, onScrubEnd } = this.inputs.current;
    if (onClick && !hasChanged) onClick();
    else onScrubEnd?.();
  }
}
