/*
 * Pins down how stored colour params become a grade and how curves turn into tables. Short field
 * names get the "color." prefix, pass through migration and readCorvelaValues, and are compared
 * with CORVELA_DEFAULTS plus the expected changes. A case therefore also fails when a field it
 * does not name moves away from its default. Curve tables are compared with a tolerance, as they
 * hold 32-bit floats.
 */
import { describe, expect, it } from 'vitest';
import type { ElementParams } from '../params/types.ts';
import { curveLut, STRAIGHT_CURVE, serializeCurve, wrappedCurveLut } from './curves.ts';
import { CORVELA_DEFAULTS, isNeutralCorvela, readCorvelaValues } from './grade.ts';
import { migrateLegacyColorParams } from './legacy-params.ts';
import { hslToRgb, rgbToHex } from './rgb.ts';

const read = (fields: ElementParams) =>
  readCorvelaValues(
    Object.fromEntries(Object.entries(fields).map(([field, value]) => [`color.${field}`, value])),
  );
/**
 * Plain JSON.parse, so expected points skip the clamping and checking that parseCurve does.
 */
const curve = (text: string) => JSON.parse(text);

describe('reading a grade', () => {
  // Old and new scales are told apart here: saturation -20 alone is an old value and becomes 100 -
  // 20 = 80, but -3 beside basicOn is a new one and is clamped to 0. Old exposure 50 and
  // brightness 50 give 50 / 50 + 50 / 100 = 1.5.
  it.each<[ElementParams, object]>([
    [
      { exposure: 7, temperature: 'abc', hslOn: 'true', look: 'x', hslShowMask: 3, inputLut: 1 },
      { exposure: 5 },
    ],
    [{ basicOn: true, saturation: -3, vignette: 100 }, { saturation: 0 }],
    [{ shadowTint: ' 5C8599', highlightTint: '#fff' }, { shadowTint: ' 5C8599' }],
    [{ wheelMidtonesX: 3, wheelMidtonesY: -0.5 }, { wheelMidtones: [1, -0.5] }],
    [
      { curveLuma: '[[0,"0.5"],[2,-1]]', curveRed: '[]' },
      { curveLuma: curve('[[0,0.5],[1,0]]'), curveRed: [] },
    ],
    [{ curveLuma: '[[0,0],[1]]', curveRed: 'no', hueVsSat: '[[null,1]]', hueVsHue: '{}', satVsSat: 4 }, {}],
    [{ saturation: -20 }, { saturation: 80 }],
    [{ saturation: 20 }, { saturation: 20 }],
    [
      { vignette: 100, exposure: 50, brightness: 50, fade: 30 },
      { vignetteAmount: -2.5, exposure: 1.5, fadedFilm: 30 },
    ],
  ])('%j', (fields, changed) => expect(read(fields)).toEqual({ ...CORVELA_DEFAULTS, ...changed }));

  it('drops the old keys and leaves new params as they are', () => {
    const migrated = migrateLegacyColorParams({ 'color.grain': 4, 'color.hue': 9, opacity: 0.5 });
    expect(migrated).toMatchObject({ opacity: 0.5, 'color.basicOn': true });
    expect(Object.keys(migrated).join()).not.toMatch(/grain|hue/);
    expect(migrateLegacyColorParams(migrated)).toBe(migrated);
  });

  // A group that is switched off may hold any change. '#7f7f7f' is 0.002 from the middle and still
  // neutral, '#818080' is 0.006 away in red and is not.
  it.each<[ElementParams, boolean]>([
    [{ lookIntensity: 20, curveRed: '[[0.3,0.3]]', curveBlue: '[]', shadowTint: '#7f7f7f', hslHue: 9 }, true],
    [
      { basicOn: false, exposure: 1, creativeOn: false, look: 'night', vignetteOn: false, vignetteAmount: 1 },
      true,
    ],
    [{ curvesOn: false, hueVsSat: '[[0,1]]', wheelsOn: false, wheelShadowsL: 1 }, true],
    ...Object.entries({
      hslOn: true,
      inputLut: 'lib:a',
      blacks: 1,
      sharpen: 1,
      highlightTint: '#818080',
      hueVsHue: '[[0,0.5]]',
      curveGreen: '[[0,0.1]]',
      wheelShadowsY: 0.01,
      wheelHighlightsL: 1,
      vignetteAmount: -0.1,
    }).map(([field, value]): [ElementParams, boolean] => [{ [field]: value }, false]),
  ])('%j is neutral: %s', (fields, isNeutral) => expect(isNeutralCorvela(read(fields))).toBe(isNeutral));
});

describe('a curve', () => {
  // In the fourth case the slopes are 1.4, 1 and 0.6, which adds a bend of 0.025 to 0.35 at a
  // quarter and gives 0.375.
  it.each([
    ['[[1,1],[0,0]]', [0, 0.25, 0.5, 0.75, 1]],
    ['[]', [0, 0.5, 1]],
    ['[[0.5,0.75],[0.5,0.1]]', [0.75, 0.75, 0.75]],
    ['[[0,0],[0.5,0.7],[1,1]]', [0, 0.375, 0.7, 0.875, 1]],
    ['[[0.25,0],[0.5,1],[0.75,0.5]]', [0, 0, 1, 0.5, 0.5]],
  ])('through %s is %j', (points, values) =>
    expect([...curveLut(curve(points), values.length)]).toEqual(
      values.map((value) => expect.closeTo(value, 5)),
    ),
  );

  it('never swings back between rising points', () => {
    const values = [...curveLut(curve('[[0,0],[0.1,0.9],[0.5,0.91],[0.6,0.91],[1,1]]'), 200)];
    expect(values).toEqual(values.toSorted((a, b) => a - b));
  });

  // Unwrapped, the curve would start flat at 0.1; the point at 0.6 of the turn before lifts it to
  // about 0.31.
  it('of hues ends where it begins', () => {
    const values = wrappedCurveLut(curve('[[0.2,0.1],[0.6,0.9]]'), 1024);
    expect(values[0]).toBeCloseTo(values[1023] as number, 2);
    expect(values[0]).toBeGreaterThan(0.2);
  });

  it('is stored with four decimals', () =>
    expect(serializeCurve([...STRAIGHT_CURVE, [16 / 255, 0.5]])).toBe('[[0,0],[1,1],[0.0627,0.5]]'));
});

// Half of 255 is 127.5, so float error decides between 7f and 80.
it('writes hues as hex', () =>
  expect([1 / 12, 1 / 3, 2 / 3].map((hue) => rgbToHex(hslToRgb(hue, 1, 0.5)))).toEqual([
    expect.stringMatching(/#ff(80|7f)00/),
    '#00ff00',
    '#0000ff',
  ]));
