import { GestureController } from '../lib/gesture-controller.ts';
import { clamp01 } from '../lib/numbers.ts';
import {
  type ColorDigits,
  digitsToHsv,
  type HueSaturationValue,
  hsvToDigits,
  withAlpha,
} from './color-text.ts';

/** The part of the picker that is changed: the square, the hue bar or the opacity bar. */
export type ColorTarget = 'field' | 'hue' | 'alpha';

interface ColorInputs {
  readonly color: ColorDigits;
  readonly hsv: HueSaturationValue;
  readonly alpha: number;
  /** Keeps hue and saturation of a colour that has lost them, such as black. */
  readonly remember: (color: ColorDigits, hsv: HueSaturationValue) => void;
  readonly onChange?: (value: ColorDigits) => void;
  readonly onChangeEnd?: (value: ColorDigits) => void;
}

interface Changing {
  readonly kind: 'changing';
  readonly target: ColorTarget;
  /** Carried along unrounded: read back from the colour, a hue would drift and vanish in grey. */
  readonly hsv: HueSaturationValue;
  readonly alpha: number;
  readonly reported: ColorDigits | null;
}

/** One change of a colour, by dragging or by holding an arrow key: live values, then one final one. */
export class ColorController extends GestureController<ColorInputs, Changing> {
  override get isCancellable(): boolean {
    return false;
  }

  press(target: ColorTarget, area: Element, event: { clientX: number; clientY: number }): void {
    const follow = ({ clientX, clientY }: { clientX: number; clientY: number }) => {
      const { left, top, width, height } = area.getBoundingClientRect();
      this.#moveTo(clamp01((clientX - left) / width), clamp01((clientY - top) / height));
    };
    this.#begin(target);
    this.listen('pointermove', follow);
    this.listen('pointerup', this.release);
    this.listen('pointercancel', this.release);
    follow(event);
  }

  /** Moves by hundredths of the area; `release` ends it. */
  nudge(target: ColorTarget, right: number, down: number): void {
    if (this.state.kind === 'idle') this.#begin(target);
    if (this.state.kind === 'idle') return;
    const { hsv, alpha } = this.state;
    const x = { field: hsv.s, hue: hsv.h / 360, alpha }[target];
    this.#moveTo(clamp01(x + right / 100), clamp01(1 - hsv.v + down / 100));
  }

  readonly release = (): void => {
    const { state } = this;
    this.finish();
    this.#end(state);
  };

  /** Escape closes the picker, also in the middle of a change: what was shown last is kept. */
  protected override discard(): void {
    this.#end(this.state);
  }

  #end(state: ColorController['state']): void {
    if (state.kind === 'changing' && state.reported !== null)
      this.inputs.current.onChangeEnd?.(state.reported);
  }

  #begin(target: ColorTarget): void {
    const { hsv, alpha } = this.inputs.current;
    this.setState({ kind: 'changing', target, hsv, alpha, reported: null });
  }

  #moveTo(x: number, y: number): void {
    if (this.state.kind === 'idle') return;
    const { target } = this.state;
    const { color: current, remember, onChange } = this.inputs.current;
    const alpha = target === 'alpha' ? x : this.state.alpha;
    const hsv = {
      field: { h: this.state.hsv.h, s: x, v: 1 - y },
      hue: { ...this.state.hsv, h: 360 * x },
      alpha: this.state.hsv,
    }[target];
    const color = target === 'alpha' ? current : hsvToDigits(hsv);
    remember(color, hsv);

    // A grey looks the same in every hue: only the square's background follows.
    if (target === 'hue' && digitsToHsv(color).s === 0) {
      this.setState({ ...this.state, hsv });
      return;
    }
    const reported = withAlpha(color, alpha);
    this.setState({ ...this.state, hsv, alpha, reported });
    onChange?.(reported);
  }
}
