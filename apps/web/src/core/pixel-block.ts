/*
 * Lets callers run the compiled core's loops over pixels in its shared memory. A `PixelBlock`
 * copies the pixels in, hands out room behind them for tables and planes, and walks the pixels
 * line by line through a list of steps. `editPixels` wraps that in a copy in and a copy out, while
 * `stepOnColor` sends a single colour through a step without going through bytes. Addresses are
 * plain numbers and can be kept, but a view of the memory must be made after the last reservation,
 * because growing the memory detaches older views.
 */
import { core } from './module.ts';

type Address = number;
type Three = [red: number, green: number, blue: number];

/** The pixel loops of the compiled core; `assembly/pixels/` says what each does. */
interface PixelLoops {
  lineLength(): number;
  linePlanes(): Address;
  /**
   * Sets the line that the reading, changing and writing loops then work on, so it has to come
   * before them.
   */
  chooseLine(pixels: Address, count: number): void;
  readLine(): void;
  readLineThrough(tables: Address): void;
  writeLine(): void;
  toHsl(): void;
  fromHsl(): void;

  liftTones(shadows: number, highlights: number): void;
  addContrast(amount: number): void;
  splitTones(...colors: [...dark: Three, ...light: Three]): void;
  saturate(saturation: number, vibrance: number): void;
  vignette(
    column: number,
    row: number,
    width: number,
    height: number,
    aspect: number,
    radius: number,
    feather: number,
    amount: number,
  ): void;
  mixChannels(matrix: Address, curve: number, strength: number): void;
  turnWheels(wheels: Address): void;
  passColor(...input: [...key: Three, near: number, isReversed: boolean]): void;
  keepHighlights(threshold: number): void;

  curveSize(): number;
  bendChannel(channel: number, curve: Address): void;
  bendHsl(...curves: Address[]): void;
  throughLut(...input: [...shaper: PlacedTable, ...cube: PlacedTable, strength: number]): void;

  selectColors(
    mask: Address,
    hue: number,
    halfRange: number,
    leastSaturation: number,
    darkest: number,
    lightest: number,
    softness: number,
  ): void;
  shiftHsl(turn: number, saturation: number): void;
  limitToMask(mask: Address, isOutside: boolean): void;
  showMask(mask: Address): void;

  meanAcross(from: Address, to: Address, width: number, height: number, radius: number): void;
  meanDown(from: Address, to: Address, width: number, height: number, radius: number): void;
  towardMedian(
    plane: Address,
    room: Address,
    width: number,
    height: number,
    radius: number,
    share: number,
  ): void;
  channelToPlane(pixels: Address, count: number, channel: number, plane: Address): void;
  unsharpChannel(pixels: Address, count: number, channel: number, blurred: Address, amount: number): void;

  keyOut(
    pixels: Address,
    count: number,
    ...settings: [...key: Three, similarity: number, smoothness: number, spill: number]
  ): void;
  uncover(pixels: Address, count: number, source: Address): void;
  pixelate(
    pixels: Address,
    width: number,
    height: number,
    left: number,
    top: number,
    boxWidth: number,
    boxHeight: number,
    columns: number,
    rows: number,
  ): void;
  shrinkRows(
    pixels: Address,
    oldWidth: number,
    oldHeight: number,
    width: number,
    height: number,
    offset: number,
    step: number,
    sums: Address,
  ): void;
}

export type PlacedTable = [entries: Address, size: number, domain: Address];

/**
 * The same exports under a second type. The cast checks nothing, so the signatures above must be
 * kept in step with the core by hand.
 */
export const loops = core as unknown as PixelLoops;

/** Straight RGBA, rows from the top. */
export type Bytes = Uint8Array | Uint8ClampedArray;

/** Work on the line that begins with this pixel. */
export type LineStep = (firstPixel: number) => void;

/** Loops may overrun what they work on by a vector. */
const SLACK = 32;

/** Pixels in the core's block of memory, and after them what their loops need. One at a time. */
export class PixelBlock {
  readonly pixels: Address;
  readonly count: number;
  /**
   * Bytes handed out so far, counted from the start of the block. A new `PixelBlock` starts at 0
   * again and so writes over the one before.
   */
  #used = 0;

  constructor(data: Bytes) {
    this.pixels = this.placeBytes(data);
    this.count = data.length / 4;
  }

  /**
   * Rounds up to 16 bytes and adds the slack: 100 bytes take 112 + 32 = 144, so the next room
   * begins 144 further on. The whole length is reserved each time, and earlier addresses hold only
   * as long as the block's start stays put.
   */
  room(byteLength: number): Address {
    const offset = this.#used;
    this.#used += Math.ceil(byteLength / 16) * 16 + SLACK;
    return core.reserve(this.#used) + offset;
  }

  placeBytes(data: Bytes): Address {
    const address = this.room(data.length);
    // The view is made after `room`, which may have replaced the buffer.
    new Uint8Array(core.memory.buffer).set(data, address);
    return address;
  }

  place(floats: ArrayLike<number>): Address {
    const address = this.room(floats.length * 4);
    new Float32Array(core.memory.buffer, address, floats.length).set(floats);
    return address;
  }

  /**
   * Runs all steps on one line before going to the next. If a line held 256 pixels, 1000 pixels
   * would begin lines at 0, 256, 512 and 768, the last with 232.
   */
  eachLine(steps: readonly LineStep[]): void {
    const length = loops.lineLength();
    for (let first = 0; first < this.count; first += length) {
      loops.chooseLine(this.pixels + first * 4, Math.min(length, this.count - first));
      for (const step of steps) step(first);
    }
  }

  /** Reads each line, runs the steps and writes it back. */
  recolor(...steps: LineStep[]): void {
    // The two loops can be passed without their object: exported WebAssembly functions use no
    // `this` and ignore the extra argument.
    this.eachLine([loops.readLine, ...steps, loops.writeLine]);
  }

  copyTo(data: Bytes): void {
    data.set(new Uint8Array(core.memory.buffer, this.pixels, data.length));
  }
}

/** Changes the pixels in place. */
export function editPixels(data: Bytes, edit: (block: PixelBlock) => void): void {
  // The result is copied back as soon as `edit` returns, so all its work must be done by then.
  const block = new PixelBlock(data);
  edit(block);
  block.copyTo(data);
}

/** What a step makes of one colour, neither rounded nor clamped. */
export function stepOnColor(color: Readonly<Three>, prepare: (block: PixelBlock) => LineStep): Three {
  const block = new PixelBlock(new Uint8Array(4));
  // Runs before the view below is made, since placing tables may grow the memory. The step itself
  // must not reserve more, or the results could no longer be read.
  const step = prepare(block);
  const length = loops.lineLength();
  const planes = new Float32Array(core.memory.buffer, loops.linePlanes(), 3 * length);
  // Each channel has its own plane, so the first pixel's values lie at 0, `length` and twice
  // `length`. Writing them here instead of calling `readLine` keeps them from being rounded to
  // bytes.
  for (const [channel, value] of color.entries()) planes[channel * length] = value;
  block.eachLine([step]);
  return color.map((_, channel) => planes[channel * length]) as Three;
}
