import module from './assembly/index.ts?asc';

/** What the compiled module offers. Only numbers and its one block of memory cross over; NaN means "no result". */
interface CoreModule {
  readonly memory: WebAssembly.Memory;
  ticksPerSecond(): number;
  ticksFromSeconds(seconds: number): number;
  secondsFromTicks(ticks: number): number;
  roundToFrame(time: number, numerator: number, denominator: number): number;
  snappedSeekTime(time: number, duration: number, numerator: number, denominator: number): number;
  lastFrameTime(duration: number, numerator: number, denominator: number): number;
  frameWithinSecond(time: number, numerator: number, denominator: number): number;
  timeOfFrame(second: number, frame: number, numerator: number, denominator: number): number;
  reserve(byteLength: number): number;
  blurPixels(width: number, height: number, sigmaX: number, sigmaY: number): void;
  blurReduction(sigma: number): number;
  remainingSigma(sigma: number, reduction: number): number;
  planFrame(count: number, width: number, height: number): number;
}

function abort(_message: number, _file: number, line: number, column: number): never {
  throw new Error(`The compiled core stopped at ${line}:${column}.`);
}

export const core = new WebAssembly.Instance(module, { env: { abort } }).exports as unknown as CoreModule;

/** The block that callers and the module share. Use the view at once: the next call into the module may end it. */
export function coreBlock(byteLength: number): Uint8ClampedArray<ArrayBuffer> {
  const start = core.reserve(byteLength);
  return new Uint8ClampedArray(core.memory.buffer as ArrayBuffer, start, byteLength);
}
