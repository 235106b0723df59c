/** Steps on a line that follow a formula. */
import { blue, end, green, put, red } from './line';
import {
  all, clamp01, least, luma, minus, mix, most, over, plus, rest, scaled, smooth, square, times, weighted,
} from './vector';

export function liftTones(shadows: f32, highlights: f32): void {
  for (let at: usize = 0; at < end; at += 16) {
    const r = red(at), g = green(at), b = blue(at);
    const y = luma(r, g, b);
    const dark = clamp01(rest(y)), light = clamp01(y);
    const lift = plus(scaled(times(square(dark), dark), shadows), scaled(times(square(light), light), highlights));
    const gain = v128.bitselect(over(most(plus(y, lift), all(0)), y), all(1), f32x4.gt(y, all(0.00001)));
    put(at, times(r, gain), times(g, gain), times(b, gain));
  }
}

@inline function contrasted(value: v128, amount: f32): v128 {
  const c = clamp01(value);
  return amount >= 0 ? mix(c, smooth(c), all(amount)) : mix(c, all(0.5), all(-amount));
}

export function addContrast(amount: f32): void {
  for (let at: usize = 0; at < end; at += 16) {
    put(at, contrasted(red(at), amount), contrasted(green(at), amount), contrasted(blue(at), amount));
  }
}

/** Adds one colour to what is dark and another to what is light. */
export function splitTones(darkR: f32, darkG: f32, darkB: f32, lightR: f32, lightG: f32, lightB: f32): void {
  for (let at: usize = 0; at < end; at += 16) {
    const r = red(at), g = green(at), b = blue(at);
    const y = clamp01(luma(r, g, b));
    put(
      at,
      plus(r, mix(all(darkR), all(lightR), y)),
      plus(g, mix(all(darkG), all(lightG), y)),
      plus(b, mix(all(darkB), all(lightB), y)),
    );
  }
}

/** Vibrance works the more, the paler a colour is. */
export function saturate(saturation: f32, vibrance: f32): void {
  for (let at: usize = 0; at < end; at += 16) {
    const r = red(at), g = green(at), b = blue(at);
    const y = luma(r, g, b);
    const paleness = rest(clamp01(minus(most(r, most(g, b)), least(r, least(g, b)))));
    const factor = plus(all(saturation), scaled(paleness, saturation * vibrance));
    put(at, mix(y, r, factor), mix(y, g, factor), mix(y, b, factor));
  }
}

/** The line begins at this column and row of a picture of this size, and may go on in the next rows. */
export function vignette(
  column: f32, row: f32, width: f32, height: f32, aspect: f32, radius: f32, feather: f32, amount: f32,
): void {
  const target = all(amount > 0 ? 1 : 0);
  let place = plus(all(column), f32x4(0, 1, 2, 3));
  for (let at: usize = 0; at < end; at += 16) {
    const rows = f32x4.floor(scaled(plus(place, all(0.5)), 1 / width));
    const x = scaled(minus(scaled(minus(place, scaled(rows, width)), 2 / width), all(1)), aspect);
    const y = minus(scaled(plus(rows, all(row)), 2 / height), all(1));
    const distance = f32x4.sqrt(scaled(plus(square(x), square(y)), 0.5));
    const share = scaled(smooth(clamp01(scaled(minus(distance, all(radius)), 1 / feather))), abs(amount));
    put(at, mix(red(at), target, share), mix(green(at), target, share), mix(blue(at), target, share));
    place = plus(place, all(4));
  }
}

@inline function mixed(own: v128, r: v128, g: v128, b: v128, row: usize, curve: f32, strength: f32): v128 {
  const sum = plus(weighted(r, g, b, load<f32>(row), load<f32>(row, 4), load<f32>(row, 8)), v128.load32_splat(row, 12));
  return mix(own, curve > 0 ? contrasted(sum, curve) : sum, all(strength));
}

/** `matrix` has a row of four for each channel: its shares of red, green and blue, and what is added. */
export function mixChannels(matrix: usize, curve: f32, strength: f32): void {
  for (let at: usize = 0; at < end; at += 16) {
    const r = red(at), g = green(at), b = blue(at);
    put(
      at,
      mixed(r, r, g, b, matrix, curve, strength),
      mixed(g, r, g, b, matrix + 16, curve, strength),
      mixed(b, r, g, b, matrix + 32, curve, strength),
    );
  }
}

@inline function balanced(value: v128, dark: v128, middle: v128, light: v128, wheels: usize): v128 {
  const lifted = plus(value, plus(scaled(dark, load<f32>(wheels)), scaled(middle, load<f32>(wheels, 12))));
  return times(lifted, plus(all(1), scaled(light, load<f32>(wheels, 24))));
}

/** `wheels` holds three colours: the lift of the shadows, that of the midtones, and the gain of the highlights. */
export function turnWheels(wheels: usize): void {
  for (let at: usize = 0; at < end; at += 16) {
    const r = red(at), g = green(at), b = blue(at);
    const y = clamp01(luma(r, g, b));
    const dark = square(rest(y)), light = square(y);
    const middle = minus(rest(dark), light);
    put(
      at,
      balanced(r, dark, middle, light, wheels),
      balanced(g, dark, middle, light, wheels + 4),
      balanced(b, dark, middle, light, wheels + 8),
    );
  }
}

/** Turns grey what is not near the colour, or just that. */
export function passColor(keyR: f32, keyG: f32, keyB: f32, near: f32, isReversed: bool): void {
  for (let at: usize = 0; at < end; at += 16) {
    const r = red(at), g = green(at), b = blue(at);
    const squares = plus(plus(square(minus(r, all(keyR))), square(minus(g, all(keyG)))), square(minus(b, all(keyB))));
    const distance = f32x4.sqrt(scaled(squares, 1.0 / 3));
    const far = clamp01(scaled(minus(distance, all(near)), 1 / (0.5 * near + 0.02)));
    const keep = isReversed ? far : rest(far);
    const y = luma(r, g, b);
    put(at, mix(y, r, keep), mix(y, g, keep), mix(y, b, keep));
  }
}

/** Darkens all, the more the nearer its luma is to the threshold, which lies below 1. */
export function keepHighlights(threshold: f32): void {
  for (let at: usize = 0; at < end; at += 16) {
    const r = red(at), g = green(at), b = blue(at);
    const keep = clamp01(scaled(minus(luma(r, g, b), all(threshold)), 1 / (1 - threshold)));
    put(at, times(r, keep), times(g, keep), times(b, keep));
  }
}
