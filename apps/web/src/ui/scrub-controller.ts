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
}

interface Scrubbing {
  readonly kind: 'scrubbing';
  readonly start: number;
  /** Pixels since the press; null until the first movement, which can be a jump to the lock's place. */
  readonly moved: number | null;
}

/** Changes a number by dragging its handle; the pointer is locked, so that it can travel without limit. */
export class ScrubController extends GestureController<ScrubInputs, Scrubbing> {
  /** The release is the only way out: whoever listens has no way to take the values back. */
  override get isCancellable(): boolean {
    return false;
  }

  press(handle: Element): void {
    this.listen('pointermove', (event) => this.#move(event));
    this.listen('pointerup', () => this.#release());
    this.listen('pointercancel', () => this.#release());
    this.setState({ kind: 'scrubbing', start: this.inputs.current.value, moved: null });
    // Refused without a recent click, or inside a frame that may not lock: the scrub then ends at the screen's edge.
    Promise.resolve(handle.requestPointerLock()).catch(() => {});
  }

  #move({ movementX, buttons }: PointerEvent): void {
    if (this.state.kind !== 'scrubbing') return;
    if (buttons === 0) {
      this.#release(); // let go while another window had the pointer
      return;
    }
    const { start, moved } = this.state;
    const pixels = moved === null ? 0 : moved + movementX;
    this.setState({ kind: 'scrubbing', start, moved: pixels });
    if (moved === null) return;
    const { ranges, limits, sensitivity, onScrub } = this.inputs.current;
    onScrub?.(ranges ? scrubOverRanges(start, pixels, ranges, limits) : start + pixels * sensitivity);
  }

  #release(): void {
    if (!this.isActive) return;
    this.finish();
    document.exitPointerLock();
    this.inputs.current.onScrubEnd?.();
  }
}
