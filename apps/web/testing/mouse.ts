/** The browser's real mouse and keyboard for tests of pages; places are those of pointer events. */
import { cdp } from 'vitest/browser';

export interface Place {
  readonly x: number;
  readonly y: number;
}

type Button = 'left' | 'right' | 'middle';

const BUTTONS = { none: 0, left: 1, right: 2, middle: 4 };

/** Tests run in a frame that the test runner may have moved and scaled. */
function toWindow({ x, y }: Place): Place {
  const frame = window.frameElement;
  if (!frame) return { x, y };
  const { left, top, width } = frame.getBoundingClientRect();
  const scale = width / window.innerWidth;
  return { x: left + x * scale, y: top + y * scale };
}

/** Waits until the page has drawn what the last events changed. */
export const nextFrame = () =>
  new Promise<void>((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

export class Mouse {
  #place: Place = { x: 0, y: 0 };
  #pressed: Button | 'none' = 'none';
  #modifiers = 0;
  /** In seconds; without one, an event happens as it is sent. */
  #timestamp: number | undefined;

  /** Keeps Shift or Ctrl down from now on, or none. */
  async hold(key: 'Shift' | 'Control' | null): Promise<void> {
    this.#modifiers = key === null ? 0 : { Control: 2, Shift: 8 }[key];
    const name = key ?? 'Shift';
    await cdp().send('Input.dispatchKeyEvent', {
      type: key ? 'keyDown' : 'keyUp',
      key: name,
      code: `${name}Left`,
      modifiers: this.#modifiers,
    });
  }

  async moveTo(place: Place): Promise<void> {
    this.#place = place;
    await this.#send('mouseMoved');
    await nextFrame();
  }

  async moveBy({ x = 0, y = 0 }: Partial<Place>): Promise<void> {
    await this.moveTo({ x: this.#place.x + x, y: this.#place.y + y });
  }

  async press(button: Button = 'left', clickCount = 1): Promise<void> {
    this.#pressed = button;
    await this.#send('mousePressed', { button, clickCount });
    await nextFrame();
  }

  async release(clickCount = 1): Promise<void> {
    const button = this.#pressed;
    this.#pressed = 'none';
    await this.#send('mouseReleased', { button, clickCount });
    await nextFrame();
  }

  /** As short as a hand's, however long the page takes to draw in between. */
  async click(place: Place, button: Button = 'left'): Promise<void> {
    await this.moveTo(place);
    this.#timestamp = Date.now() / 1000;
    await this.press(button);
    await this.release();
    this.#timestamp = undefined;
  }

  /** Drags as a hand does: over some places between. */
  async drag(from: Place, by: Partial<Place>): Promise<void> {
    await this.moveTo(from);
    await this.press();
    for (const _ of [1, 2, 3, 4]) await this.moveBy({ x: (by.x ?? 0) / 4, y: (by.y ?? 0) / 4 });
  }

  async #send(type: 'mouseMoved' | 'mousePressed' | 'mouseReleased', more: object = {}): Promise<void> {
    await cdp().send('Input.dispatchMouseEvent', {
      type,
      ...toWindow(this.#place),
      modifiers: this.#modifiers,
      buttons: BUTTONS[this.#pressed],
      // A move without its button would end a pointer capture.
      button: this.#pressed,
      timestamp: this.#timestamp,
      ...more,
    });
  }
}
