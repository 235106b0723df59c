/*
 * Grades one block of noise with applyCorvela and compares the bytes with slower formulas worked
 * out for one pixel at a time. Each call of graded starts from a fresh copy of the noise, so the
 * tests share it without disturbing one another. Expected pictures are functions of a pixel's
 * place that give colours from 0 to 1, and errorOf brings them to bytes and returns the worst
 * difference. The later groups build planes of single numbers in the same manner, to imitate
 * median and blur for the mask and for sharpening.
 */
import { describe, expect, it } from 'vitest';
import { randomNumbers } from '../../../../testing/editor.ts';
import { cubeText, INVERTING_CUBE } from '../../../../testing/luts.ts';
import { plainGrade, plainSecondary } from '../../../../testing/plain-grade.ts';
import { clamp, clamp01 } from '../../../lib/numbers.ts';
import { CORVELA_DEFAULTS, type CorvelaValues } from '../../../model/color/grade.ts';
import { parseLut } from '../../../model/color/lut/parse.ts';
import { eachChannel, type Rgb } from '../../../model/color/rgb.ts';
import { LOOK_IDS } from '../../../model/params/color-params.ts';
import { applyCorvela } from './apply-corvela.ts';

type Grade = Partial<CorvelaValues>;
type More = Partial<Parameters<typeof applyCorvela>[0]>;

/** Neither a whole number of vectors nor of lines. */
const SIZE = { width: 67, height: 41 };
const random = randomNumbers(7);
/**
 * Alpha is noise as well, so a step that touches it is noticed.
 */
const NOISE = Uint8ClampedArray.from({ length: 4 * SIZE.width * SIZE.height }, () => 255 * random());

const withDefaults = (grade: Grade): CorvelaValues => ({ ...CORVELA_DEFAULTS, ...grade });

/**
 * The copy is needed because applyCorvela writes into the data it gets. What stands in `more` is
 * spread last and wins over the size and the values.
 */
function graded(grade: Grade, more: More = {}): Uint8ClampedArray {
  const data = NOISE.slice();
  applyCorvela({ data, ...SIZE, values: withDefaults(grade), ...more });
  return data;
}

/**
 * Four bytes a pixel, row after row: the pixel at x 2, y 1 begins at byte 4 * (67 + 2) = 276.
 */
const colorAt = (x: number, y: number, data: Uint8ClampedArray = NOISE) =>
  eachChannel((channel) => (data[4 * (y * SIZE.width + x) + channel] as number) / 255);

/** The greatest difference from the expected colours, with alpha as it was. */
function errorOf(data: Uint8ClampedArray, expected: (x: number, y: number) => Rgb): number {
  let error = 0;
  for (let at = 0; at < data.length; at += 4) {
    // The way back from a byte to its place: byte 276 is pixel 69, which is column 69 % 67 = 2 of
    // row 1.
    const color = expected((at / 4) % SIZE.width, Math.floor(at / 4 / SIZE.width));
    for (const [channel, value] of color.entries())
      error = Math.max(error, Math.abs(Math.round(255 * clamp01(value)) - (data[at + channel] as number)));
    // A changed alpha counts as the greatest possible error, so no tolerance lets it pass.
    if (data[at + 3] !== NOISE[at + 3]) return 255;
  }
  return error;
}

describe('a grade', () => {
  // Fixed bytes, worked out apart from the plain formulas. A temperature of 100 multiplies the
  // light of red by 1.35 and that of blue by 0.65. In the fourth row the basic part is off, so its
  // exposure and saturation must not count, and a creativeSat of 0 leaves the luma 118 in all
  // three channels.
  it.each<[Grade, number[], number[]]>([
    [{ exposure: 1 }, [128, 128, 128], [176, 176, 176]],
    [{ temperature: 100 }, [128, 128, 128], [147, 128, 105]],
    [{ look: 'teal-orange' }, [200, 100, 50], [220, 114, 48]],
    [{ basicOn: false, exposure: 3, saturation: 200, creativeSat: 0 }, [200, 100, 50], [118, 118, 118]],
    [
      { creativeOn: false, look: 'night', fadedFilm: 90, curveRed: [[0.5, 1]] },
      [200, 100, 50],
      [255, 100, 50],
    ],
  ])('%o makes %j into %j', (grade, from, to) => {
    const data = Uint8ClampedArray.of(...from, 77);
    applyCorvela({ data, width: 1, height: 1, values: withDefaults(grade) });
    expect([...data]).toEqual([...to, 77]);
  });

  it('changes no byte with its defaults', () => expect(graded({})).toEqual(NOISE));

  // A step is left out when its settings are neutral. Each of these fields must be enough to bring
  // its step in.
  it.each<Grade>([{ vibrance: 50 }, { creativeSat: 50 }, { fadedFilm: 50 }, { sharpen: 50 }, { whites: 50 }])(
    'changes the picture by %o alone',
    (grade) => expect(graded(grade)).not.toEqual(NOISE),
  );

  // Pairs up a flat list: bent(0, 0.1, 1, 1) gives the points [0, 0.1] and [1, 1]. Odd places add
  // nothing, as they were taken with the number before them.
  const bent = (...numbers: number[]) =>
    numbers.flatMap((x, at) => (at % 2 ? [] : [[x, numbers[at + 1]] as [number, number]]));
  // Rows that set several fields also check the order of the steps, not just each formula. A
  // lookIntensity of 140 goes beyond the full look, with a strength of 1.4.
  it.each<Grade>([
    { temperature: -60, tint: 40, exposure: 0.7, whites: 30, blacks: -50 },
    { shadows: 70, highlights: -80, contrast: 45, saturation: 150 },
    { exposure: 2.5, blacks: -100, contrast: -60, shadows: -100 },
    { fadedFilm: 45, vibrance: 80, creativeSat: 70, shadowTint: '#5c8599', highlightTint: 'A3876B' },
    { vignetteAmount: -5, vignetteMidpoint: 20, vignetteRoundness: 70 },
    { vignetteAmount: 3, vignetteMidpoint: 70, vignetteFeather: 10, vignetteRoundness: -100 },
    ...LOOK_IDS.slice(1).map((look) => ({ look, lookIntensity: 140, exposure: 0.5 })),
    { wheelShadows: [0.3, -0.5], wheelMidtones: [-1, 1], wheelHighlights: [0.1, 0.6], wheelHighlightsL: -30 },
    {
      curveLuma: bent(0, 0.1, 1, 1, 0.4, 0.6),
      curveGreen: bent(0, 1, 1, 0),
      curveBlue: bent(0.5, 0.2, 0.5, 0.9),
    },
    {
      hueVsSat: bent(0.1, 0.9, 0.6, 0.2),
      hueVsHue: bent(0.3, 0.7, 0.8, 0.4),
      hueVsLuma: bent(0.2, 0.1, 0.7, 0.8),
    },
    { look: 'monochrome', lumaVsSat: bent(0.3, 0.9), hueVsLuma: bent(0.1, 0.1, 0.6, 0.9) },
    { satVsSat: bent(0.2, 0.9, 0.7, 0.3), lumaVsSat: bent(0.1, 0.2, 0.8, 0.7) },
  ])('keeps within 1 of the plain formulas: %j', (grade) => {
    const plain = plainGrade(withDefaults(grade), SIZE);
    expect(errorOf(graded(grade), (x, y) => plain(colorAt(x, y), x, y))).toBeLessThanOrEqual(1);
  });

  it('goes through the input table first, and through the look table in place of a look', () => {
    // Treats the three channels differently, so a table read with its axes exchanged gives other
    // colours.
    const turn = ([r, g, b]: Rgb): Rgb => [g, b * r, r];
    const luts = { input: parseLut(INVERTING_CUBE), look: parseLut(cubeText(5, turn)) };
    const grade = { inputLut: 'a', lookLut: 'b', exposure: -1 };
    const plain = plainGrade(withDefaults(grade), SIZE);
    // Only the graded picture gets the look 'night'. If it were applied beside the table, the
    // result would move away from the plain one.
    const error = errorOf(graded({ ...grade, look: 'night', lookIntensity: 50 }, { luts }), (x, y) => {
      const color = plain(
        eachChannel((channel) => 1 - colorAt(x, y)[channel]),
        x,
        y,
      );
      // An intensity of 50 stops halfway between the graded colour and what the table makes of it.
      return eachChannel((channel) => (color[channel] + turn(color)[channel]) / 2);
    });
    expect(error).toBeLessThanOrEqual(1);
  });
});

type Plane = (x: number, y: number) => number;

/**
 * Works out each value once, because a blur or median asks for the same place many times. Places
 * outside the picture give NaN.
 */
function kept(plane: Plane): Plane {
  const values = Array.from({ length: SIZE.height }, (_, y) =>
    Array.from({ length: SIZE.width }, (_, x) => plane(x, y)),
  );
  return (x, y) => values[y]?.[x] ?? Number.NaN;
}

const around = (radius: number) => Array.from({ length: 2 * radius + 1 }, (_, index) => index - radius);
const square = (radius: number) => around(radius).flatMap((x) => around(radius).map((y) => [x, y] as const));

function boxBlurred(plane: Plane, radii: readonly number[]): Plane {
  // Beyond an edge the nearest pixel of the picture is repeated, so a mean is always taken over
  // the full square.
  const within = (value: number, size: number) => clamp({ value, min: 0, max: size - 1 });
  const once = (from: Plane, radius: number) =>
    kept((x, y) => {
      const values = square(radius).map(([dx, dy]) =>
        from(within(x + dx, SIZE.width), within(y + dy, SIZE.height)),
      );
      return values.reduce((a, b) => a + b) / values.length;
    });
  // Each radius blurs the result of the one before.
  return radii.reduce(once, plane);
}

describe('the HSL secondary', () => {
  // The range reaches 60 degrees to both sides of 350, so the selection runs from 290 across 0 to
  // 50 and checks that hue wraps round.
  const key = { hslOn: true, hslHue: 350, hslHueRange: 120, hslSoft: 60 };
  // Pixels with an alpha of 0 are never selected, whatever their colour.
  const mask = kept((x, y) =>
    NOISE[4 * (y * SIZE.width + x) + 3] ? plainSecondary(withDefaults(key), colorAt(x, y)).mask : 0,
  );

  // Each case names the colour where the mask is 0 and the one where it is 1; between them the two
  // are mixed in proportion.
  it.each<[Grade, (color: Rgb, values: CorvelaValues) => [outside: Rgb, inside: Rgb]]>([
    [
      { hslHueShift: -100, hslSat: 150, hslTemp: 60, hslTint: -40 },
      (c, values) => [c, plainSecondary(values, c).corrected],
    ],
    [{ hslShowMask: 'color-gray' }, (c) => [eachChannel(() => (Math.max(...c) + Math.min(...c)) / 2), c]],
    [{ hslShowMask: 'color-black' }, (c) => [[0, 0, 0], c]],
  ])('changes what is selected: %j', (grade, ends) => {
    const error = errorOf(graded({ ...key, ...grade }), (x, y) => {
      const [outside, inside] = ends(colorAt(x, y), withDefaults(grade));
      return eachChannel((channel) => outside[channel] + (inside[channel] - outside[channel]) * mask(x, y));
    });
    expect(error).toBeLessThanOrEqual(1);
  });

  const median: Plane = (x, y) => {
    // Neighbours outside the picture are NaN and dropped, not repeated as in the blur. A corner
    // thus has 16 values instead of 49, and the upper of the middle two is taken.
    const values = square(3)
      .map(([dx, dy]) => mask(x + dx, y + dy))
      .filter(Number.isFinite)
      .sort((a, b) => a - b);
    return values[values.length >> 1] as number;
  };
  // A denoise of 80 goes 0.8 of the way to the median. A blur of 15 means a sigma of 3, for which
  // boxRadii gives 2, 2 and 3.
  it.each<[Grade, Plane]>([
    [{}, mask],
    [{ hslDenoise: 80 }, (x, y) => 0.2 * mask(x, y) + 0.8 * median(x, y)],
    [{ hslBlur: 15 }, boxBlurred(mask, [2, 2, 3])],
  ])('shows its mask: %j', (grade, plane) => {
    const data = graded({ ...key, ...grade, hslShowMask: 'white-black' });
    expect(errorOf(data, (x, y) => eachChannel(() => plane(x, y)))).toBeLessThanOrEqual(1);
  });
});

it('sharpens against a blurred copy, but not a small picture', () => {
  const blurred = ([0, 1, 2] as const).map((channel) => boxBlurred((x, y) => colorAt(x, y)[channel], [1, 1]));
  // Adds 0.6 of the difference from the blurred copy: 0.5 beside a blurred 0.4 becomes 0.8 - 0.24
  // = 0.56.
  const error = errorOf(graded({ sharpen: 60 }), (x, y) =>
    eachChannel((channel) => 1.6 * colorAt(x, y)[channel] - 0.6 * (blurred[channel] as Plane)(x, y)),
  );
  expect(error).toBeLessThanOrEqual(1);
  expect(graded({ sharpen: 60 }, { pxScale: 0.35 })).toEqual(NOISE);
});
