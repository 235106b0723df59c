/** Filters that look at a pixel's neighbours. A plane has a float for each pixel; all may be overrun by a vector. */
import { all, channelOf, least, minus, most, plus, scaled, withChannel } from './vector';

/** Means of 2 × radius + 1 values along each row; beyond its ends a row counts on. */
export function meanAcross(from: usize, to: usize, width: i32, height: i32, radius: i32): void {
  const share: f32 = 1 / (2 * <f32>radius + 1);
  const last = width - 1;
  for (let y = 0; y < height; y++, from += width << 2, to += width << 2) {
    let sum: f32 = 0;
    for (let x = -radius; x <= radius; x++) sum += load<f32>(from + (min(max(x, 0), last) << 2));
    for (let x = 0; x < width; x++) {
      store<f32>(to + (x << 2), sum * share);
      sum += load<f32>(from + (min(x + radius + 1, last) << 2)) - load<f32>(from + (max(x - radius, 0) << 2));
    }
  }
}

/** The same down each column: a row is the one above it, with one row come and one gone. */
export function meanDown(from: usize, to: usize, width: i32, height: i32, radius: i32): void {
  const share: f32 = 1 / (2 * <f32>radius + 1);
  const last = height - 1, row = width << 2;
  for (let x = 0; x < row; x += 16) {
    let sum = all(0);
    for (let y = -radius; y <= radius; y++) sum = plus(sum, v128.load(from + min(max(y, 0), last) * row + x));
    v128.store(to + x, scaled(sum, share));
  }
  for (let y = 1; y < height; y++) {
    const come = from + min(y + radius, last) * row, gone = from + max(y - radius - 1, 0) * row;
    const above = to + (y - 1) * row;
    for (let x = 0; x < row; x += 16) {
      const change = scaled(minus(v128.load(come + x), v128.load(gone + x)), share);
      v128.store(above + row + x, plus(v128.load(above + x), change));
    }
  }
}

/**
 * Moves each value of a plane from 0 to 1 toward the median of the square around it, cut at the edges. The medians are
 * found on a copy in bytes, sixteen at once and bit by bit: the greatest byte that at most half of the square lie below.
 *
 *     room   | the bytes, framed by `radius` of 255, which lie below nothing | sixteen bytes to work in |
 */
export function towardMedian(plane: usize, room: usize, width: i32, height: i32, radius: i32, share: f32): void {
  const side = 2 * radius + 1, row = width + 2 * radius;
  const lanes = room + row * (height + 2 * radius);
  memory.fill(room, 255, lanes - room);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const value = load<f32>(plane + ((y * width + x) << 2));
      store<u8>(room + (y + radius) * row + radius + x, <u8>reinterpret<u32>(value * 255 + 8388608));
    }
  }
  for (let y = 0; y < height; y++) {
    const rows = min(y + radius, height - 1) - max(y - radius, 0) + 1;
    for (let x = 0; x < width; x += 16) {
      for (let lane = 0; lane < 16; lane++) {
        const columns = min(x + lane + radius, width - 1) - max(x + lane - radius, 0) + 1;
        store<u8>(lanes + lane, <u8>((rows * columns) >> 1));
      }
      const above = i8x16.sub(i8x16.splat(<i8>(side * side)), v128.load(lanes));
      let median = i8x16.splat(0);
      for (let bit = 128; bit > 0; bit >>= 1) {
        const tried = v128.or(median, i8x16.splat(<i8>bit));
        let notBelow = i8x16.splat(0);
        for (let down = 0, at = room + y * row + x; down < side; down++, at += row) {
          for (let across = 0; across < side; across++) {
            notBelow = i8x16.sub(notBelow, i8x16.ge_u(v128.load(at + across), tried));
          }
        }
        median = v128.bitselect(tried, median, i8x16.ge_u(notBelow, above));
      }
      v128.store(lanes, median);
      for (let lane = 0, count = min(16, width - x); lane < count; lane++) {
        const at = plane + ((y * width + x + lane) << 2);
        store<f32>(at, load<f32>(at) * (1 - share) + <f32>load<u8>(lanes + lane) * (share / 255));
      }
    }
  }
}

export function channelToPlane(pixels: usize, count: i32, channel: i32, plane: usize): void {
  for (let at = 0; at < count << 2; at += 16) v128.store(plane + at, channelOf(v128.load(pixels + at), channel));
}

/** Moves a channel away from its blurred self. */
export function unsharpChannel(pixels: usize, count: i32, channel: i32, blurred: usize, amount: f32): void {
  for (let at = 0; at < count << 2; at += 16) {
    const four = v128.load(pixels + at);
    const value = channelOf(four, channel);
    const sharp = plus(value, scaled(minus(value, v128.load(blurred + at)), amount));
    v128.store(pixels + at, withChannel(four, channel, least(all(255), most(all(0), sharp))));
  }
}
