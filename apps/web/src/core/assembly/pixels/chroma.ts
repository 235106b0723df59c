import {
  all, channelOf, clamp01, minus, most, over, plus, scaled, square, times, weighted, withChannel,
} from './vector';

@inline function brightness(r: v128, g: v128, b: v128): v128 { return weighted(r, g, b, 0.299, 0.587, 0.114); }

/** Divided by the brightness, so that a screen's shadows lie near its lit parts. */
@inline function chroma(channel: v128, y: v128, weight: f32): v128 {
  return over(scaled(minus(channel, y), weight), most(y, all(0.05 * 255)));
}

/** Makes what is near the key (from 0 to 255) transparent, and takes green out of all that stays. */
export function keyOut(
  pixels: usize, count: i32, keyR: f32, keyG: f32, keyB: f32, similarity: f32, smoothness: f32, spill: f32,
): void {
  const keyY = brightness(all(keyR), all(keyG), all(keyB));
  const keyCb = chroma(all(keyB), keyY, 0.564), keyCr = chroma(all(keyR), keyY, 0.713);
  const steep: f32 = 1 / max(smoothness, 1e-20);
  for (let at = pixels, end = pixels + (count << 2); at < end; at += 16) {
    const four = v128.load(at);
    const r = channelOf(four, 0), g = channelOf(four, 1), b = channelOf(four, 2);
    const y = brightness(r, g, b);
    const squares = plus(square(minus(chroma(b, y, 0.564), keyCb)), square(minus(chroma(r, y, 0.713), keyCr)));
    const alpha = times(channelOf(four, 3), clamp01(scaled(minus(f32x4.sqrt(squares), all(similarity)), steep)));
    const excess = v128.and(most(minus(g, scaled(plus(r, b), 0.5)), all(0)), f32x4.gt(alpha, all(0)));
    v128.store(at, withChannel(withChannel(four, 1, minus(g, scaled(excess, spill))), 3, alpha));
  }
}
