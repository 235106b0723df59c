import module from './assembly/index.ts?asc';

/** What the compiled module offers. Only numbers and its one block of memory cross over; NaN means "no result". */
export interface CoreModule {
  readonly memory: WebAssembly.Memory;
  ticksPerSecond(): number;
  ticksFromSeconds(seconds: number): number;
  secondsFromTicks(ticks: number): number;
  roundToFrame(time: number, numerator: number, denominator: number): number;
  snappedSeekTime(time: number, duration: number, numerator: number, denominator: number): number;
  lastFrameTime(duration: number, numerator: number, denominator: number): number;
  frameWithinSecond(time: number, numerator: number, denominator: number): number;
  timeOfFrame(second: number, frame: number, numerator: number, denominator: number): number;
}

function abort(_message: number, _file: number, line: number, column: number): never {
  throw new Error(`The compiled core stopped at ${line}:${column}.`);
}

export const core = new WebAssembly.Instance(module, { env: { abort } }).exports as unknown as CoreModule;
