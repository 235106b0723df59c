import { BLOCK, reserve } from './block';

/** Writes the weights from the centre outwards, four equal lanes each; both sides together add up to 1. */
function writeKernel(weights: usize, sigma: f32): i32 {
  const radius = sigma > 0 ? <i32>Mathf.ceil(sigma * 3) : 0;
  let sum: f32 = 0;
  for (let i = 0; i <= radius; i++) {
    const weight: f32 = i == 0 ? 1 : Mathf.exp(<f32>(-i * i) / (2 * sigma * sigma));
    v128.store(weights + (<usize>i << 4), f32x4.splat(weight));
    sum += i == 0 ? weight : 2 * weight;
  }
  const scale = f32x4.splat(1 / sum);
  for (let i = 0; i <= radius; i++) {
    const at = weights + (<usize>i << 4);
    v128.store(at, f32x4.mul(v128.load(at), scale));
  }
  return radius;
}

// @ts-ignore: decorator
@inline
function loadPremultiplied(pixel: usize): v128 {
  const words = i16x8.extend_low_i8x16_u(v128.load32_zero(pixel));
  const straight = f32x4.convert_i32x4_u(i32x4.extend_low_i16x8_u(words));
  const alpha = f32x4.extract_lane(straight, 3);
  return f32x4.replace_lane(f32x4.mul(straight, f32x4.splat(alpha / 255)), 3, alpha);
}

// @ts-ignore: decorator
@inline
function storeStraight(pixel: usize, color: v128): void {
  const alpha = f32x4.extract_lane(color, 3);
  const straight = f32x4.replace_lane(f32x4.mul(color, f32x4.splat(alpha > 0 ? 255 / alpha : 0)), 3, alpha);
  const rounded = i32x4.trunc_sat_f32x4_u(f32x4.add(straight, f32x4.splat(0.5)));
  const words = i16x8.narrow_i32x4_u(rounded, rounded);
  store<u32>(pixel, <u32>i32x4.extract_lane(i8x16.narrow_i16x8_u(words, words), 0));
}

/**
 * Blurs the picture at the start of the block: straight RGBA, row after row. Its edges count on beyond it.
 *
 *     block   | pixels | the same, blurred sideways | one line and its margins | weights |
 */
export function blurPixels(width: i32, height: i32, sigmaX: f32, sigmaY: f32): void {
  const rowBytes = <usize>width << 4;
  const margin = <usize>Mathf.ceil(Mathf.max(sigmaX, sigmaY) * 3) + 1;
  const sideways = (BLOCK + (<usize>(width * height) << 2) + 15) & ~15;
  const line = sideways + rowBytes * <usize>height;
  const weights = line + rowBytes + (margin << 5);
  reserve(weights + (margin << 4) - BLOCK);

  let radius = writeKernel(weights, sigmaX);
  for (let y = 0; y < height; y++) {
    const row = BLOCK + (<usize>(y * width) << 2);
    for (let x = -radius; x < width + radius; x++) {
      const inside = min(max(x, 0), width - 1);
      v128.store(line + (<usize>(x + radius) << 4), loadPremultiplied(row + (<usize>inside << 2)));
    }
    for (let x = 0; x < width; x++) {
      const centre = line + (<usize>(x + radius) << 4);
      let sum = f32x4.mul(v128.load(centre), v128.load(weights));
      for (let i: usize = 16, end = <usize>radius << 4; i <= end; i += 16) {
        const both = f32x4.add(v128.load(centre - i), v128.load(centre + i));
        sum = f32x4.add(sum, f32x4.mul(both, v128.load(weights + i)));
      }
      v128.store(sideways + <usize>y * rowBytes + (<usize>x << 4), sum);
    }
  }

  radius = writeKernel(weights, sigmaY);
  for (let y = 0; y < height; y++) {
    memory.fill(line, 0, rowBytes);
    for (let i = -radius; i <= radius; i++) {
      const row = sideways + <usize>min(max(y + i, 0), height - 1) * rowBytes;
      const weight = v128.load(weights + (<usize>abs(i) << 4));
      for (let x: usize = 0; x < rowBytes; x += 16) {
        v128.store(line + x, f32x4.add(v128.load(line + x), f32x4.mul(v128.load(row + x), weight)));
      }
    }
    for (let x = 0; x < width; x++) {
      storeStraight(BLOCK + (<usize>(y * width + x) << 2), v128.load(line + (<usize>x << 4)));
    }
  }
}

/**
 * Blurs run on a smaller picture where nobody sees its coarser grid: how many times smaller along one axis. Two by two
 * pixels pass for one early; larger steps need a blur that is wider than they are.
 */
export function blurReduction(sigma: f64): f64 {
  if (sigma < 1.6) return 1;
  let factor: f64 = 2;
  while (sigma >= 2.6 * factor) factor *= 2;
  return factor;
}

/** The blur left to do on the smaller picture, in its own pixels: making it smaller and larger blurs as well. */
export function remainingSigma(sigma: f64, reduction: f64): f64 {
  if (reduction <= 1) return sigma;
  return Math.sqrt(Math.max(0, (sigma * sigma) / (reduction * reduction) - 0.25));
}
