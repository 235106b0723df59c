import { minus, type Point, plus, turn } from '../../../lib/points.ts';
import type { SnapLine } from '../../../model/elements/canvas-snapping.ts';
import type { MaskBounds, MaskHandle, Size } from '../../../model/masks/types.ts';
import type { DrawnBox } from '../../../render/scene/element-bounds.ts';
import type { GuideLine } from '../interaction/inputs.ts';

/**
 * Masks know nothing of how their clip is turned or mirrored. They work on the canvas as it would be if it were
 * turned and mirrored back about its middle, until the clip stands upright:
 *
 *          canvas                        mask space
 *     .--------------.    enter      .--------------.
 *     |        /\    |   ------->    |  .---.       |
 *     |      + \/    |   <-------    |  '---' +     |
 *     '--------------'    leave      '--------------'
 */
export class MaskSpace {
  /** The clip's box in this space. */
  readonly bounds: MaskBounds;
  readonly #middle: Point;
  readonly #rotation: number;
  /** -1 along a mirrored axis. */
  readonly #sign: Point;

  constructor({ box, canvasSize }: { box: DrawnBox; canvasSize: Size }) {
    this.#middle = { x: canvasSize.width / 2, y: canvasSize.height / 2 };
    this.#rotation = box.rotation;
    this.#sign = { x: box.flipX ? -1 : 1, y: box.flipY ? -1 : 1 };
    const { x: cx, y: cy } = this.enter({ x: box.cx, y: box.cy });
    this.bounds = { cx, cy, width: box.width, height: box.height };
  }

  /** How the canvas is turned about its middle in this space. */
  get canvasRotation(): number {
    return -this.#rotation * this.#sign.x * this.#sign.y;
  }

  enter(canvasPoint: Point): Point {
    const offset = minus(canvasPoint, this.#middle);
    const { x, y } = turn(offset.x, offset.y, -this.#rotation);
    return plus(this.#middle, { x: x * this.#sign.x, y: y * this.#sign.y });
  }

  leave(point: Point): Point {
    const { x, y } = minus(point, this.#middle);
    return plus(this.#middle, turn(x * this.#sign.x, y * this.#sign.y, this.#rotation));
  }

  leaveHandle(handle: MaskHandle): MaskHandle {
    const placed = { ...handle, ...this.leave(handle) };
    if (placed.kind !== 'edge') return placed;
    return { ...placed, rotation: this.#rotation + placed.rotation * this.#sign.x * this.#sign.y };
  }

  leaveLine({ type, position }: SnapLine): GuideLine {
    const sign = type === 'vertical' ? this.#sign.x : this.#sign.y;
    return { type, position: position * sign, rotation: this.#rotation };
  }

  /** Does to a layer of outlines what `leave` does to a point, given the canvas's middle as its origin. */
  get cssTransform(): string {
    return `rotate(${this.#rotation}deg) scale(${this.#sign.x}, ${this.#sign.y})`;
  }
}
