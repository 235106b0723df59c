/** Steps on a line that look values up. */
import { blue, end, green, PLANE, PLANES, put, red } from './line';
import { all, clamp01, least, minus, mix, plus, scaled, times, toIntegers } from './vector';

/** The entries of a curve. */
const CURVE = 1024;

/** The entry at or before a place; never the last one, so that there is one after it. */
@inline function entryBefore(place: v128, size: i32): v128 {
  return least(f32x4.floor(place), all(<f32>(size - 2)));
}

@inline function gather(addresses: v128, offset: usize): v128 {
  let values = v128.load32_zero(offset + i32x4.extract_lane(addresses, 0));
  values = v128.load32_lane(offset + i32x4.extract_lane(addresses, 1), values, 1);
  values = v128.load32_lane(offset + i32x4.extract_lane(addresses, 2), values, 2);
  return v128.load32_lane(offset + i32x4.extract_lane(addresses, 3), values, 3);
}

/** Linear between the entries of a table that spans 0 to 1; they lie `stride` bytes apart. */
@inline function lookUp(table: usize, size: i32, stride: i32, value: v128): v128 {
  const place = scaled(clamp01(value), <f32>(size - 1));
  const entry = entryBefore(place, size);
  const addresses = toIntegers(scaled(entry, <f32>stride));
  return mix(gather(addresses, table), gather(addresses, table + stride), minus(place, entry));
}

@inline function onCurve(curve: usize, value: v128): v128 { return lookUp(curve, CURVE, 4, value); }

export function curveSize(): i32 { return CURVE; }

export function bendChannel(channel: i32, curve: usize): void {
  const plane = PLANES + PLANE * channel;
  for (let at: usize = 0; at < end; at += 16) v128.store(plane + at, onCurve(curve, v128.load(plane + at)));
}

/** On a line in HSL. A curve at 0 is none; its value 0.5 changes nothing. */
export function bendHsl(hueVsSat: usize, hueVsHue: usize, hueVsLuma: usize, lumaVsSat: usize, satVsSat: usize): void {
  for (let at: usize = 0; at < end; at += 16) {
    const h = red(at), s = green(at), l = blue(at);
    let hue = h, saturation = s, lightness = l;
    if (hueVsHue) hue = plus(h, minus(onCurve(hueVsHue, h), all(0.5)));
    if (hueVsSat) saturation = times(saturation, scaled(onCurve(hueVsSat, h), 2));
    if (lumaVsSat) saturation = times(saturation, scaled(onCurve(lumaVsSat, l), 2));
    if (satVsSat) saturation = times(saturation, scaled(onCurve(satVsSat, s), 2));
    if (hueVsLuma) lightness = clamp01(plus(l, scaled(minus(onCurve(hueVsLuma, h), all(0.5)), 0.5)));
    put(at, hue, clamp01(saturation), lightness);
  }
}

/** A domain is six floats: the least red, green and blue, then the greatest. */
@inline function within(domain: usize, value: v128): v128 {
  const low = load<f32>(domain);
  return scaled(minus(value, all(low)), 1 / (load<f32>(domain, 12) - low));
}

/** An entry is three floats; the fourth lane takes whatever follows it. */
@inline function alongRed(entry: usize, share: v128): v128 {
  return mix(v128.load(entry), v128.load(entry, 12), share);
}

@inline function inCell(corner: usize, row: usize, sheet: usize, r: f32, g: f32, b: f32): v128 {
  const near = mix(alongRed(corner, all(r)), alongRed(corner + row, all(r)), all(g));
  const far = mix(alongRed(corner + sheet, all(r)), alongRed(corner + sheet + row, all(r)), all(g));
  return mix(near, far, all(b));
}

/** Moves the colours toward those of a look-up table. A size of 0 stands for a missing shaper or cube. */
export function throughLut(
  shaper: usize, shaperSize: i32, shaperDomain: usize, cube: usize, size: i32, cubeDomain: usize, strength: f32,
): void {
  const row = size * 12, sheet = row * size, last = <f32>(size - 1);
  for (let at: usize = 0; at < end; at += 16) {
    let r = clamp01(red(at)), g = clamp01(green(at)), b = clamp01(blue(at));
    if (shaperSize) {
      r = lookUp(shaper, shaperSize, 12, within(shaperDomain, r));
      g = lookUp(shaper + 4, shaperSize, 12, within(shaperDomain + 4, g));
      b = lookUp(shaper + 8, shaperSize, 12, within(shaperDomain + 8, b));
    }
    if (size) {
      r = scaled(clamp01(within(cubeDomain, r)), last);
      g = scaled(clamp01(within(cubeDomain + 4, g)), last);
      b = scaled(clamp01(within(cubeDomain + 8, b)), last);
      const ri = entryBefore(r, size), gi = entryBefore(g, size), bi = entryBefore(b, size);
      const inSheet = toIntegers(plus(scaled(ri, 12), scaled(gi, <f32>row)));
      const cells = i32x4.add(inSheet, i32x4.mul(toIntegers(bi), i32x4.splat(sheet)));
      r = minus(r, ri);
      g = minus(g, gi);
      b = minus(b, bi);
      // One pixel a vector here, then turned back into one channel a vector.
      const p0 = inCell(cube + i32x4.extract_lane(cells, 0), row, sheet,
        f32x4.extract_lane(r, 0), f32x4.extract_lane(g, 0), f32x4.extract_lane(b, 0));
      const p1 = inCell(cube + i32x4.extract_lane(cells, 1), row, sheet,
        f32x4.extract_lane(r, 1), f32x4.extract_lane(g, 1), f32x4.extract_lane(b, 1));
      const p2 = inCell(cube + i32x4.extract_lane(cells, 2), row, sheet,
        f32x4.extract_lane(r, 2), f32x4.extract_lane(g, 2), f32x4.extract_lane(b, 2));
      const p3 = inCell(cube + i32x4.extract_lane(cells, 3), row, sheet,
        f32x4.extract_lane(r, 3), f32x4.extract_lane(g, 3), f32x4.extract_lane(b, 3));
      const first = f32x4.shuffle(p0, p1, 0, 4, 1, 5), second = f32x4.shuffle(p2, p3, 0, 4, 1, 5);
      r = f32x4.shuffle(first, second, 0, 1, 4, 5);
      g = f32x4.shuffle(first, second, 2, 3, 6, 7);
      b = f32x4.shuffle(f32x4.shuffle(p0, p1, 2, 6, 3, 7), f32x4.shuffle(p2, p3, 2, 6, 3, 7), 0, 1, 4, 5);
    }
    const share = all(strength);
    put(at, mix(red(at), r, share), mix(green(at), g, share), mix(blue(at), b, share));
  }
}
