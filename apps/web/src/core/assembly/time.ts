/**
 * Ticks, frames and seconds in 64-bit integers: a day of ticks times an odd frame rate exceeds
 * what a plain number holds exactly. Whatever cannot be computed is NaN.
 *
 * Frame k begins at round(k × TICKS × denominator ÷ numerator), always from its index.
 */
const TICKS: i64 = 120000;
/** Beyond it a plain number no longer holds every whole tick. */
const LIMIT: f64 = 9007199254740991;

export function ticksPerSecond(): f64 {
  return <f64>TICKS;
}

export function ticksFromSeconds(seconds: f64): f64 {
  const ticks = Math.floor(Math.abs(seconds) * <f64>TICKS + 0.5);
  if (!(ticks <= LIMIT)) return NaN;
  return ticks == 0 ? 0 : seconds < 0 ? -ticks : ticks;
}

export function secondsFromTicks(ticks: f64): f64 {
  return ticks / <f64>TICKS;
}

function isUsable(time: f64, numerator: f64, denominator: f64): bool {
  return (
    Math.abs(time) <= LIMIT &&
    numerator >= 1 && numerator <= 1e9 && Math.floor(numerator) == numerator &&
    denominator >= 1 && denominator <= 1e9 && Math.floor(denominator) == denominator
  );
}

function floorDivide(a: i64, b: i64): i64 {
  const quotient = a / b;
  return a % b < 0 ? quotient - 1 : quotient;
}

/** floor(a × b ÷ c) without an overflow of a × b. */
function scale(a: i64, b: i64, c: i64): i64 {
  const whole = floorDivide(a, c);
  return whole * b + floorDivide((a - whole * c) * b, c);
}

function frameStart(frame: i64, numerator: i64, denominator: i64): i64 {
  return floorDivide(scale(frame, 2 * TICKS * denominator, numerator) + 1, 2);
}

/** The frame that is shown at a time: the last one that has begun. */
function frameAt(time: i64, numerator: i64, denominator: i64): i64 {
  const frame = scale(time, numerator, TICKS * denominator);
  // A start that was rounded down can lie just before its exact place.
  return frameStart(frame + 1, numerator, denominator) <= time ? frame + 1 : frame;
}

/** The first frame that begins in a second, or after it when none does. */
function firstFrameOf(second: i64, numerator: i64, denominator: i64): i64 {
  return frameAt(second * TICKS - 1, numerator, denominator) + 1;
}

/** The nearest frame start, the later one when both are as near. */
export function roundToFrame(time: f64, numerator: f64, denominator: f64): f64 {
  if (!isUsable(time, numerator, denominator)) return NaN;
  const n = <i64>numerator;
  const d = <i64>denominator;
  const ticks = <i64>Math.floor(time + 0.5);
  const frame = frameAt(ticks, n, d);
  const before = frameStart(frame, n, d);
  const after = frameStart(frame + 1, n, d);
  return <f64>(after - ticks <= ticks - before ? after : before);
}

export function snappedSeekTime(time: f64, duration: f64, numerator: f64, denominator: f64): f64 {
  if (!isUsable(time, numerator, denominator) || !(Math.abs(duration) <= LIMIT)) return NaN;
  if (time >= duration) return Math.max(0, duration);
  return Math.min(duration, Math.max(0, roundToFrame(time, numerator, denominator)));
}

export function lastFrameTime(duration: f64, numerator: f64, denominator: f64): f64 {
  if (!isUsable(duration, numerator, denominator)) return NaN;
  if (duration <= 0) return 0;
  const n = <i64>numerator;
  const d = <i64>denominator;
  return <f64>frameStart(frameAt(<i64>Math.ceil(duration) - 1, n, d), n, d);
}

/** Number of the shown frame within its second, from 0. */
export function frameWithinSecond(time: f64, numerator: f64, denominator: f64): f64 {
  if (!isUsable(time, numerator, denominator)) return NaN;
  const n = <i64>numerator;
  const d = <i64>denominator;
  const ticks = <i64>Math.floor(time);
  const frame = frameAt(ticks, n, d) - firstFrameOf(floorDivide(ticks, TICKS), n, d);
  // Off the grid, the frame on show can still be the last one of the second before.
  return frame < 0 ? 0 : <f64>frame;
}

/** Start of the frame with this number within a second. */
export function timeOfFrame(second: f64, frame: f64, numerator: f64, denominator: f64): f64 {
  if (!isUsable(second * <f64>TICKS, numerator, denominator)) return NaN;
  const n = <i64>numerator;
  const d = <i64>denominator;
  if (!(frame * <f64>d < <f64>n)) return NaN;
  return <f64>frameStart(firstFrameOf(<i64>second, n, d) + <i64>frame, n, d);
}
