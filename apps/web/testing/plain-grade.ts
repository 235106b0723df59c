/** The grade written down plainly, a pixel at a time and in doubles: what the fast loops are held against. */
import { converter } from 'culori';
import { clamp01 } from '../src/lib/numbers.ts';
import { type Curve, curveLut, wrappedCurveLut } from '../src/model/color/curves.ts';
import { type CorvelaValues, WHEELS } from '../src/model/color/grade.ts';
import { eachChannel, hexToRgb, hslToRgb, lumaOf, type Rgb } from '../src/model/color/rgb.ts';

/**
 * Runs from 0 to 1 with flat ends and does not clamp, so callers pass values within that range.
 */
const smooth = (p: number) => p * p * (3 - 2 * p);
const mix = (a: number, b: number, t: number) => a + (b - a) * t;
/**
 * Clamps even when `t` is 0, so it is not a way to leave a colour untouched.
 */
const sCurve = (x: number, t: number) => mix(clamp01(x), smooth(clamp01(x)), t);
const each = (color: Rgb, change: (value: number, channel: 0 | 1 | 2) => number) =>
  eachChannel((channel) => change(color[channel], channel));

/**
 * Hue comes back as a fraction of a turn. Near-greys get hue and saturation 0, because rounding
 * would otherwise decide their hue.
 */
function toHsl(color: Rgb): Rgb {
  const [r, g, b] = each(color, clamp01);
  const { h = 0, s, l } = converter('hsl')({ mode: 'rgb', r, g, b });
  return Math.max(r, g, b) - Math.min(r, g, b) < 1e-7 ? [0, 0, l] : [h / 360, s, l];
}

/**
 * Reads between entries: in a table of 1024, 0.5 falls at 511.5, midway between entries 511 and
 * 512. At 1 only the last entry remains, and `to` falls back to it.
 */
function reader(table: Float32Array) {
  return (value: number) => {
    const place = clamp01(value) * (table.length - 1);
    const [from = 0, to = from] = table.subarray(Math.floor(place));
    return mix(from, to, place % 1);
  };
}

/**
 * Works out all the looks and picks one by name. Those built with `sCurve` end within 0 to 1;
 * others, such as 'night', may leave it.
 */
function lookOf(look: CorvelaValues['look'], color: Rgb): Rgb {
  const [r, g, b] = color;
  const y = lumaOf(color);
  const curved = (t: number, ...values: Rgb) => each(values, (value) => sCurve(value, t));
  const looks = {
    none: color,
    'teal-orange': curved(0.35, r + 0.1 * y, g + 0.08 * (1 - y) + 0.04 * y, b + 0.1 * (1 - y) - 0.06 * y),
    'warm-film': each([1.06 * r + 0.02, g + 0.01, 0.9 * b], (x) => mix(x, y, 0.15) * 0.94 + 0.04),
    'cool-blue': curved(0.2, 0.9 * r, 0.98 * g, 1.1 * b + 0.02),
    'bleach-bypass': each(color, (x) => sCurve(mix(x, y, 0.55), 0.6)),
    'faded-matte': each(color, (x) => 0.08 + mix(x, y, 0.25) * 0.84),
    monochrome: curved(0.3, y, y, y),
    'golden-hour': curved(0.15, 1.1 * r + 0.03, 1.02 * g + 0.01, 0.82 * b),
    night: each([0.75 * r, 0.85 * g, 1.15 * b], (x) => x * 0.8),
  };
  return looks[look];
}

function basic(v: CorvelaValues, input: Rgb): Rgb {
  // A temperature of 20 multiplies red by 1.07 and blue by 0.93.
  const gains = [1 + 0.0035 * v.temperature, 1 - 0.003 * v.tint, 1 - 0.0035 * v.temperature] as const;
  const black = -0.0015 * v.blacks;
  const leveled = each(input, (c, channel) => {
    // Gains and exposure act on linear light, so one step of exposure doubles it.
    const light =
      (c <= 0.04045 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4) * gains[channel] * 2 ** v.exposure;
    const encoded = light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055;
    // Maps `black` to 0 and the white point to 1: with whites at 100 and blacks at 0, 0.85 becomes
    // 1.
    return (encoded - black) / (1 - 0.0015 * v.whites - black);
  });
  const y = lumaOf(leveled);
  // The cubes keep shadows to the dark end and highlights to the bright one. Shadows of 20 add
  // 0.07 at luma 0, but under 0.009 at 0.5.
  const lifted = Math.max(y + 0.0035 * (v.shadows * clamp01(1 - y) ** 3 + v.highlights * clamp01(y) ** 3), 0);
  // Scaling all channels alike keeps their proportions; near black the division is skipped.
  const toned = each(leveled, (c) => (y > 1e-5 ? (c * lifted) / y : c));
  const k = v.contrast / 100;
  // Zero contrast must bypass both formulas, since each clamps.
  return k ? each(toned, (c) => (k > 0 ? sCurve(c, k) : 0.5 + (clamp01(c) - 0.5) * (1 + k))) : toned;
}

function creative(v: CorvelaValues, input: Rgb): Rgb {
  const faded = each(input, (c) => c * (1 - 0.0025 * v.fadedFilm) + 0.0012 * v.fadedFilm);
  const [dark, light] = [hexToRgb(v.shadowTint), hexToRgb(v.highlightTint)] as [Rgb, Rgb];
  // Subtracting 0.5 makes a mid-grey tint neutral.
  const tinted = each(faded, (c, at) => c + 0.3 * (mix(dark[at], light[at], clamp01(lumaOf(faded))) - 0.5));
  // Vibrance acts more the closer together the channels are.
  const pale = 1 - clamp01(Math.max(...tinted) - Math.min(...tinted));
  // Two settings of 100 give a factor of 1.
  const factor = ((v.saturation * v.creativeSat) / 1e4) * (1 + (v.vibrance / 100) * pale);
  return each(tinted, (c) => mix(lumaOf(tinted), c, factor));
}

function wheels(v: CorvelaValues, color: Rgb): Rgb {
  const y = clamp01(lumaOf(color));
  return each(color, (c, channel) => {
    const [dark = 0, middle = 0, light = 0] = WHEELS.map((wheel) => {
      // The channels sit a third of a turn apart: a wheel at [1, 0] gives red 1, green and blue
      // -0.5.
      const angle = Math.atan2(v[wheel][1], v[wheel][0]) + ([0, -2, 2] as const)[channel] * (Math.PI / 3);
      return Math.min(Math.hypot(...v[wheel]), 1) * Math.cos(angle) + v[`${wheel}L`] / 100;
    });
    // The weights (1 - y)², 2y(1 - y) and y² add up to 1. Dark and middle are added, light
    // multiplies.
    return (c + 0.3 * dark * (1 - y) ** 2 + 0.3 * middle * 2 * y * (1 - y)) * (1 + 0.5 * light * y * y);
  });
}

/** With all sections switched on but the HSL secondary, and without tables and sharpening. */
export function plainGrade(v: CorvelaValues, { width, height }: { width: number; height: number }) {
  // Tables are built once per grade, not per pixel.
  const tone = (curve: Curve) => reader(curveLut(curve, 1024));
  const wrapped = (curve: Curve) => reader(wrappedCurveLut(curve, 1024));
  const [luma, channels] = [
    tone(v.curveLuma),
    [tone(v.curveRed), tone(v.curveGreen), tone(v.curveBlue)] as const,
  ];
  const [hueSat, hueHue, hueLuma] = [wrapped(v.hueVsSat), wrapped(v.hueVsHue), wrapped(v.hueVsLuma)];
  const [lumaSat, satSat] = [wrapped(v.lumaVsSat), wrapped(v.satVsSat)];
  return (input: Rgb, column: number, row: number): Rgb => {
    // Roundness 0 follows the frame's shape; 100 scales by its aspect ratio, which makes circles.
    const across = (column / width - 0.5) * 2 * (width / height) ** (v.vignetteRoundness / 100);
    const distance = Math.hypot(across, (row / height - 0.5) * 2) / Math.SQRT2;
    // Midpoint 50 and feather 50 run the edge from 0.45 to 0.9. The minimum feather of 1 avoids
    // dividing by zero.
    const edge = clamp01((distance - 0.009 * v.vignetteMidpoint) / (0.009 * Math.max(v.vignetteFeather, 1)));
    // Below 1 darkens by multiplying; above 1 moves towards white.
    const t = 1 + 0.2 * v.vignetteAmount * smooth(edge);
    const framed = each(creative(v, basic(v, input)), (c) =>
      t < 1 ? c * Math.max(t, 0) : c + (1 - c) * (t - 1),
    );
    const look = lookOf(v.look, framed);
    const balanced = wheels(
      v,
      each(framed, (c, at) => mix(c, look[at], v.lookIntensity / 100)),
    );
    // The luma curve comes first, then the channel's own.
    const [h, s, l] = toHsl(each(balanced, (c, at) => channels[at](luma(c))));
    // The 8 offsets three curves that are neutral at 0.5: 8 × 0.5³ = 1.
    const saturation = clamp01(s * 8 * hueSat(h) * lumaSat(l) * satSat(s));
    return hslToRgb(h + hueHue(h) - 0.5, saturation, clamp01(l + (hueLuma(h) - 0.5) * 0.5));
  };
}

/** The HSL secondary's mask and correction of one colour. */
export function plainSecondary(v: CorvelaValues, color: Rgb): { mask: number; corrected: Rgb } {
  const [h, s, l] = toHsl(color);
  // Zero or less gives 0; the floor of 0.01 keeps a soft edge of 0 from dividing by zero.
  const ramp = (value: number) => clamp01(value / Math.max(0.003 * v.hslSoft, 0.01));
  const apart = Math.abs(h - v.hslHue / 360);
  // Hue is a circle, so 0.95 and 0.05 are 0.1 apart. The range is a full width: 60 reaches 30
  // degrees either way.
  const byHue = 1 - ramp(Math.min(apart, 1 - apart) - v.hslHueRange / 720);
  const mask =
    byHue * ramp(s - v.hslSatMin / 100) * ramp(Math.min(l - v.hslLumaMin / 100, v.hslLumaMax / 100 - l));
  // Corrected regardless of the mask; the two are not blended here.
  const [r, g, b] = hslToRgb(h + v.hslHueShift / 360, clamp01((s * v.hslSat) / 100), l);
  return {
    mask,
    corrected: [r * (1 + 0.0025 * v.hslTemp), g * (1 - 0.002 * v.hslTint), b * (1 - 0.0025 * v.hslTemp)],
  };
}
