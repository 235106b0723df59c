/** Arithmetic on four numbers at once. */

@inline export function all(value: f32): v128 { return f32x4.splat(value); }
@inline export function plus(a: v128, b: v128): v128 { return f32x4.add(a, b); }
@inline export function minus(a: v128, b: v128): v128 { return f32x4.sub(a, b); }
@inline export function times(a: v128, b: v128): v128 { return f32x4.mul(a, b); }
@inline export function over(a: v128, b: v128): v128 { return f32x4.div(a, b); }
@inline export function scaled(a: v128, factor: f32): v128 { return times(a, all(factor)); }
@inline export function rest(a: v128): v128 { return minus(all(1), a); }
@inline export function square(a: v128): v128 { return times(a, a); }

// `min` and `max` take many instructions for the sake of NaN; these take one.
@inline export function least(a: v128, b: v128): v128 { return f32x4.pmin(a, b); }
@inline export function most(a: v128, b: v128): v128 { return f32x4.pmax(a, b); }

/** NaN becomes 0, so that whatever a table holds, no place outside it is read. */
@inline export function clamp01(a: v128): v128 { return least(all(1), most(all(0), a)); }

@inline export function mix(from: v128, to: v128, share: v128): v128 {
  return plus(from, times(minus(to, from), share));
}

@inline export function smooth(a: v128): v128 { return times(square(a), minus(all(3), plus(a, a))); }

@inline export function weighted(r: v128, g: v128, b: v128, ofR: f32, ofG: f32, ofB: f32): v128 {
  return plus(plus(scaled(r, ofR), scaled(g, ofG)), scaled(b, ofB));
}

@inline export function luma(r: v128, g: v128, b: v128): v128 {
  return weighted(r, g, b, 0.2126, 0.7152, 0.0722);
}

/** The nearest integers of numbers from 0 to 2²²: adding 2²³ leaves them in the lowest bits. */
@inline export function toIntegers(a: v128): v128 {
  return v128.and(plus(a, all(8388608)), i32x4.splat(0x7fffff));
}

/** One channel of four pixels, from 0 to 255: red is channel 0, alpha 3. */
@inline export function channelOf(pixels: v128, channel: i32): v128 {
  return f32x4.convert_i32x4_s(v128.and(i32x4.shr_u(pixels, channel << 3), i32x4.splat(255)));
}

/** The same pixels with other values, from 0 to 255, in one channel. */
@inline export function withChannel(pixels: v128, channel: i32, values: v128): v128 {
  const others = v128.and(pixels, i32x4.splat(~(255 << (channel << 3))));
  return v128.or(others, i32x4.shl(toIntegers(values), channel << 3));
}

/** The four channels of one pixel, from 0 to 255. */
@inline export function loadPixel(at: usize): v128 {
  return f32x4.convert_i32x4_s(i32x4.extend_low_i16x8_u(i16x8.extend_low_i8x16_u(v128.load32_zero(at))));
}

@inline export function packPixel(color: v128): u32 {
  const integers = toIntegers(color);
  const words = i16x8.narrow_i32x4_s(integers, integers);
  return <u32>i32x4.extract_lane(i8x16.narrow_i16x8_u(words, words), 0);
}
