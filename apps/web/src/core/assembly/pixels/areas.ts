/** Averages over areas of a picture. */
import { all, loadPixel, over, packPixel, plus, scaled, times } from './vector';

/** Fills the box with its average. Pixels count by their alpha, so that nothing unseen lends its colour. */
function fillWithAverage(corner: usize, row: i32, width: i32, height: i32): void {
  let total = all(0);
  for (let y = 0; y < height; y++) {
    let sum = all(0);
    for (let at = corner + y * row, end = at + (width << 2); at < end; at += 4) {
      const pixel = loadPixel(at);
      sum = plus(sum, times(f32x4.replace_lane(pixel, 3, 1), f32x4.shuffle(pixel, pixel, 3, 3, 3, 3)));
    }
    total = plus(total, sum);
  }
  const alpha = f32x4.extract_lane(total, 3);
  const average = packPixel(f32x4.replace_lane(over(total, all(max(alpha, 1))), 3, alpha / <f32>(width * height)));
  for (let y = 0; y < height; y++) {
    for (let at = corner + y * row, end = at + (width << 2); at < end; at += 4) store<u32>(at, average);
  }
}

/** Turns a box into blocks. It may reach beyond the rows that are there. */
export function pixelate(
  pixels: usize, width: i32, height: i32, left: i32, top: i32, boxWidth: i32, boxHeight: i32, columns: i32, rows: i32,
): void {
  for (let row = 0; row < rows; row++) {
    const from = max(top + (row * boxHeight) / rows, 0), to = min(top + ((row + 1) * boxHeight) / rows, height);
    for (let column = 0; column < columns && from < to; column++) {
      const start = left + (column * boxWidth) / columns, end = left + ((column + 1) * boxWidth) / columns;
      if (start < end) fillWithAverage(pixels + ((from * width + start) << 2), width << 2, end - start, to - from);
    }
  }
}

/**
 * Makes opaque rows smaller, in place: each new pixel is the average of the area that it covers. The first new row begins
 * `offset` old rows down, and each is `step` of them high. `sums` is room for 16 bytes for each old column and four more.
 */
export function shrinkRows(
  pixels: usize, oldWidth: i32, oldHeight: i32, width: i32, height: i32, offset: f64, step: f64, sums: usize,
): void {
  const across = <f32>oldWidth / <f32>width;
  for (let y = 0; y < height; y++) {
    const top = offset + y * step, bottom = min(top + step, <f64>oldHeight);
    // Whole numbers down the columns, sixteen channels at once; a row's weight counts in 256ths.
    memory.fill(sums, 0, (oldWidth + 4) << 4);
    for (let old = <i32>top; <f64>old < bottom; old++) {
      const weight = i16x8.splat(<i16>(nearest(min(bottom, old + 1) * 256) - nearest(max(top, old) * 256)));
      for (let at = pixels + ((old * oldWidth) << 2), end = at + (oldWidth << 2), sum = sums; at < end; at += 8, sum += 32) {
        const two = i16x8.mul(v128.load8x8_u(at), weight);
        v128.store(sum, i32x4.add(v128.load(sum), i32x4.extend_low_i16x8_u(two)));
        v128.store(sum, i32x4.add(v128.load(sum, 16), i32x4.extend_high_i16x8_u(two)), 16);
      }
    }
    const share: f32 = 1 / (across * <f32>(nearest(bottom * 256) - nearest(top * 256)));
    let column = 0;
    let carried = all(0);
    for (let x = 0; x < width; x++) {
      const edge = <f32>(x + 1) * across, whole = <i32>edge;
      let sum = carried;
      for (; column < whole; column++) sum = plus(sum, f32x4.convert_i32x4_s(v128.load(sums + (column << 4))));
      const cut = scaled(f32x4.convert_i32x4_s(v128.load(sums + (column << 4))), edge - <f32>whole);
      carried = f32x4.neg(cut);
      store<u32>(pixels + ((y * width + x) << 2), packPixel(scaled(plus(sum, cut), share)) | 0xff000000);
    }
  }
}
