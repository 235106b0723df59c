/** Steps on a line that select colours and change only those. A mask has a float for each pixel of the line. */
import { blue, end, green, original, put, red } from './line';
import { all, clamp01, least, minus, mix, plus, rest, scaled, times } from './vector';

/** On a line in HSL. What is transparent is never selected. */
export function selectColors(
  mask: usize, hue: f32, halfRange: f32, leastSaturation: f32, darkest: f32, lightest: f32, softness: f32,
): void {
  const steep: f32 = 1 / softness;
  for (let at: usize = 0; at < end; at += 16) {
    const apart = f32x4.abs(minus(red(at), all(hue)));
    const byHue = rest(clamp01(scaled(minus(least(apart, rest(apart)), all(halfRange)), steep)));
    const bySaturation = clamp01(scaled(minus(green(at), all(leastSaturation)), steep));
    const byLight = clamp01(scaled(least(minus(blue(at), all(darkest)), minus(all(lightest), blue(at))), steep));
    const isSeen = f32x4.gt(original(at, 3), all(0));
    v128.store(mask + at, v128.and(times(times(byHue, bySaturation), byLight), isSeen));
  }
}

/** On a line in HSL. */
export function shiftHsl(turn: f32, saturation: f32): void {
  for (let at: usize = 0; at < end; at += 16) {
    put(at, plus(red(at), all(turn)), clamp01(scaled(green(at), saturation)), blue(at));
  }
}

/** The line stays only inside the mask, or only outside; elsewhere the pixels are what they were. */
export function limitToMask(mask: usize, isOutside: bool): void {
  for (let at: usize = 0; at < end; at += 16) {
    const share = isOutside ? rest(v128.load(mask + at)) : v128.load(mask + at);
    put(
      at,
      mix(original(at, 0), red(at), share),
      mix(original(at, 1), green(at), share),
      mix(original(at, 2), blue(at), share),
    );
  }
}

export function showMask(mask: usize): void {
  for (let at: usize = 0; at < end; at += 16) {
    const value = v128.load(mask + at);
    put(at, value, value, value);
  }
}
