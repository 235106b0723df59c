/**
 * Colours are changed a line of pixels at a time. The line is read into three planes of floats from 0 to 1, small enough
 * to stay in the processor's nearest cache; any steps follow, four pixels a vector; then it is written back.
 *
 *     bytes  | r g b a | r g b a | …   --readLine-->   | r r … | g g … | b b … |   --steps, writeLine-->   bytes
 */
import { all, channelOf, clamp01, least, minus, most, over, plus, rest, scaled, times, withChannel } from './vector';

const LENGTH = 1024;
export const PLANE: usize = LENGTH << 2;
export const PLANES = memory.data(3 * LENGTH * 4, 16);

/** Where the line's bytes lie, and their number. The last vector may reach beyond them: callers leave room. */
export let pixels: usize = 0;
export let end: usize = 0;

export function lineLength(): i32 { return LENGTH; }
export function linePlanes(): usize { return PLANES; }

@inline export function red(at: usize): v128 { return v128.load(at, PLANES); }
@inline export function green(at: usize): v128 { return v128.load(at, PLANES + PLANE); }
@inline export function blue(at: usize): v128 { return v128.load(at, PLANES + 2 * PLANE); }

@inline export function put(at: usize, r: v128, g: v128, b: v128): void {
  v128.store(at, r, PLANES);
  v128.store(at, g, PLANES + PLANE);
  v128.store(at, b, PLANES + 2 * PLANE);
}

/** What a channel was when the line was read. */
@inline export function original(at: usize, channel: i32): v128 {
  return scaled(channelOf(v128.load(pixels + at), channel), 1.0 / 255);
}

export function chooseLine(start: usize, count: i32): void {
  pixels = start;
  end = <usize>count << 2;
}

export function readLine(): void {
  for (let at: usize = 0; at < end; at += 16) put(at, original(at, 0), original(at, 1), original(at, 2));
}

/** Reads through three tables of 256 floats, one after the other: what each byte of a channel stands for. */
export function readLineThrough(tables: usize): void {
  const start = pixels;
  for (let at: usize = 0, last = end; at < last; at += 4) {
    store<u32>(at, load<u32>(tables + (<usize>load<u8>(start + at) << 2)), PLANES);
    store<u32>(at, load<u32>(tables + (<usize>load<u8>(start + at, 1) << 2), 1024), PLANES + PLANE);
    store<u32>(at, load<u32>(tables + (<usize>load<u8>(start + at, 2) << 2), 2048), PLANES + 2 * PLANE);
  }
}

/** Alpha stays as it is. */
export function writeLine(): void {
  for (let at: usize = 0; at < end; at += 16) {
    let four = v128.load(pixels + at);
    four = withChannel(four, 0, scaled(clamp01(red(at)), 255));
    four = withChannel(four, 1, scaled(clamp01(green(at)), 255));
    v128.store(pixels + at, withChannel(four, 2, scaled(clamp01(blue(at)), 255)));
  }
}

/** Below this, channels differ by the rounding of floats alone. */
const GREY: f32 = 1e-6;

/** The planes then hold hue, saturation and lightness, each from 0 to 1. */
export function toHsl(): void {
  for (let at: usize = 0; at < end; at += 16) {
    const r = clamp01(red(at)), g = clamp01(green(at)), b = clamp01(blue(at));
    const high = most(r, most(g, b)), low = least(r, least(g, b));
    const spread = minus(high, low), sum = plus(high, low);
    const isRed = f32x4.eq(high, r), isGreen = f32x4.eq(high, g);
    const lean = v128.bitselect(minus(g, b), v128.bitselect(minus(b, r), minus(r, g), isGreen), isRed);
    const ofRed = v128.and(all(6), f32x4.lt(g, b));
    const sixth = v128.bitselect(ofRed, v128.bitselect(all(2), all(4), isGreen), isRed);
    const hue = scaled(plus(over(lean, spread), sixth), 1.0 / 6);
    const saturation = over(spread, least(sum, minus(all(2), sum)));
    const hasColor = f32x4.ge(spread, all(GREY));
    put(at, v128.and(hue, hasColor), v128.and(saturation, hasColor), scaled(sum, 0.5));
  }
}

@inline function channelOfHsl(hue: v128, turn: f32, lightness: v128, reach: v128): v128 {
  const turned = plus(hue, all(turn));
  const hour = scaled(minus(turned, f32x4.floor(turned)), 12);
  const slope = most(all(-1), least(all(1), least(minus(hour, all(3)), minus(all(9), hour))));
  return minus(lightness, times(reach, slope));
}

/** Hues wrap round. */
export function fromHsl(): void {
  for (let at: usize = 0; at < end; at += 16) {
    const hue = red(at), lightness = blue(at);
    const reach = times(green(at), least(lightness, rest(lightness)));
    put(
      at,
      channelOfHsl(hue, 0, lightness, reach),
      channelOfHsl(hue, 2.0 / 3, lightness, reach),
      channelOfHsl(hue, 1.0 / 3, lightness, reach),
    );
  }
}
