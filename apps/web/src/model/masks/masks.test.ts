/*
 * Checks the registered mask types through the registry, as callers reach them: menu order,
 * default sizes, reading of stored params, drags, snapping and handle places. The masks are
 * registered once at load, and the tests then share one clip box and one canvas size. Most
 * expected numbers follow from that box: a horizontal distance is divided by its width of 1000, a
 * vertical one by its height of 500. Changing the box or the canvas therefore means working out
 * the tables again.
 */
import { describe, expect, test } from 'vitest';
import { maskTypeFromEffectType } from './catalog.ts';
import { registerDefaultMasks } from './default-masks.ts';
import { maskHandleIdKey } from './handles.ts';
import {
  buildDefaultMaskInstance,
  getMaskDefinition,
  getMaskDefinitionsForMenu,
  readMask,
} from './registry.ts';
import type { MaskHandleId, MaskType, StoredMaskParams } from './types.ts';

registerDefaultMasks();

const canvasSize = { width: 1920, height: 1080 };
/** Not in the middle of the canvas: from 200 to 1200, and from 150 to 650. */
const bounds = { cx: 700, cy: 400, width: 1000, height: 500 };

/**
 * Fills up partial params with the type's defaults, so a table row names only what differs. It
 * throws on null, so a mistyped type fails with its name and not at some later property access.
 */
function known(type: MaskType, params: StoredMaskParams = {}) {
  const mask = readMask({ id: 'mask', type, params });
  if (!mask) throw new Error(`Unknown: ${type}`);
  return mask;
}

/**
 * Compares to six decimals, because sums of fractions and turned points are rarely exact. Keys
 * still have to match exactly.
 */
const near = (values: Record<string, number>) =>
  Object.fromEntries(Object.entries(values).map(([key, value]) => [key, expect.closeTo(value, 6)]));

const edge = (side: 'left' | 'right' | 'top' | 'bottom'): MaskHandleId => ({ kind: 'edge', side });
const topLeft: MaskHandleId = { kind: 'corner', corner: { x: 'left', y: 'top' } };
const position: MaskHandleId = { kind: 'position' };
const rotation: MaskHandleId = { kind: 'rotation' };
const feather: MaskHandleId = { kind: 'feather' };

test('the nine types stand in the menu once, each with a soft edge and an outline', () => {
  // A second registration on purpose: the list below would show every type twice if it were not
  // skipped.
  registerDefaultMasks();
  const all = getMaskDefinitionsForMenu();
  expect(all.map(({ type }) => type).join()).toBe(
    'split,cinematic-bars,rectangle,ellipse,heart,diamond,star,text,freeform',
  );
  for (const { params } of all) {
    // The last three params have to be the shared ones, in this order, after whatever the type
    // adds itself.
    expect(params.slice(-3).map(({ key }) => key)).toEqual(['feather', 'strokeWidth', 'strokeColor']);
  }
  expect(() => getMaskDefinition('blob')).toThrow('Unknown mask: blob');
  const types = ['mask:star', 'mask:custom', 'mask:', 'star'].map((effectType) =>
    maskTypeFromEffectType({ effectType }),
  );
  expect(types).toEqual(['star', null, null, null]);
});

// A new rectangle is as wide as it is high in pixels: 0.6 of 1080 is 648, and 648 / 1920 = 0.3375.
// The star's negative width counts by its size: 0.3 of 1000 and 0.6 of 500 are both 300. Without a
// usable size both fractions stay 0.6. Cinematic bars are as wide as the element's diagonal, so
// that they still span it when turned: 500 / 400 = 1.25, or the square root of 2 for a square.
test.each([
  ['rectangle', canvasSize, 0.3375, 0.6],
  ['star', { width: -500, height: 1000 }, 0.6, 0.3],
  ['heart', undefined, 0.6, 0.6],
  ['ellipse', { width: 0, height: 100 }, 0.6, 0.6],
  ['cinematic-bars', { width: 400, height: 300 }, 1.25, 0.6],
  ['cinematic-bars', undefined, Math.SQRT2, 0.6],
])('a new %s on %o', (maskType, elementSize, width, height) => {
  expect(buildDefaultMaskInstance({ maskType, elementSize }).params).toMatchObject(near({ width, height }));
});

test('what a stored mask lacks reads as its default', () => {
  const broken = { centerX: 0.25, width: 'wide', rotation: Number.NaN, path: 'M 0 0' };
  expect(known('ellipse', broken).params).toMatchObject({
    centerX: 0.25,
    width: 0.6,
    rotation: 0,
    feather: 0,
  });
  // The cast lets wrong shapes past the type checker: a string, a list with null and a point
  // without all its coordinates. Each has to read as an empty path, which leaves the mask inactive
  // even though `closed` is true.
  for (const path of ['M 0 0', [null], [{ id: 'a', x: 1 }]] as never[]) {
    const { definition, params } = known('freeform', { path, closed: true });
    expect([params, definition.isActive?.(params)]).toMatchObject([{ path: [] }, false]);
  }
  expect(readMask({ id: 'mask', type: 'blob', params: {} })).toBeNull();
});

describe('a drag', () => {
  type Way = readonly [x: number, y: number];

  // The centre of a split stays on the canvas: its right edge lies (1920 - 700) / 1000 = 1.22 from
  // the clip's middle, its top (0 - 400) / 500 = -0.8. An edge moves both sides about a fixed
  // centre, so 50 pixels add 2 * 50 / 1000 = 0.1 to the width. A corner keeps the proportions: 0.4
  // by 0.6 grows to 0.6 by 0.9. For feather, 11 pixels along the handle's direction make 11 / 0.11
  // = 100.
  test.each<[MaskType, StoredMaskParams, MaskHandleId, Way, Record<string, number>]>([
    ['star', {}, position, [2000, -50], { centerX: 2, centerY: -0.1 }],
    ['split', {}, position, [2000, -500], { centerX: 1.22, centerY: -0.8 }],
    ['rectangle', {}, edge('right'), [50, 99], { width: 0.7 }],
    ['rectangle', { rotation: 90 }, edge('left'), [50, 99], { width: 0.5 }],
    ['cinematic-bars', {}, edge('top'), [0, 900], { height: 0.01 }],
    ['diamond', { width: 0.4, height: 0.6 }, topLeft, [-200, -150], { width: 0.6, height: 0.9 }],
    // The press is 100 pixels right of the mask's middle.
    ['heart', { rotation: 350 }, rotation, [-100, 100], { rotation: 80 }],
    ['freeform', {}, rotation, [-100, -100], { rotation: 270 }],
    ['ellipse', {}, feather, [50, 11], { feather: 100 }],
    ['ellipse', { rotation: 90, feather: 990 }, feather, [-200, 0], { feather: 1000 }],
    ['split', {}, feather, [-11, 50], { feather: 100 }],
    ['split', {}, feather, [5, 0], { feather: 0 }],
    ['text', { scale: 2 }, { kind: 'scale' }, [50, 0], { scale: 3 }],
    ['text', {}, { kind: 'scale' }, [-100, 0], { scale: 0.01 }],
    ['split', {}, edge('left'), [50, 0], {}],
  ])('of %s %j at %j by %j', (type, stored, handleId, [deltaX, deltaY], changed) => {
    const { definition, params: startParams } = known(type, stored);
    const drag = { handleId, startParams, bounds, canvasSize, deltaX, deltaY };
    // toEqual takes the whole update, so a drag that also returned params it should leave alone
    // would fail here.
    expect(definition.computeParamUpdate({ ...drag, startCanvasX: 800, startCanvasY: 400 })).toEqual(
      near(changed),
    );
  });

  // Line positions count from the middle of the canvas: the clip's middle is at 700 - 960 = -260,
  // its right edge at 1200 - 960 = 240. A centerX of 0.005 is 5 pixels off, within the threshold
  // of 8, and snaps to 0. In the second row the star's bottom, 95 + 150 = 245 below the middle, is
  // drawn to the clip's edge at 250, which makes centerY 0.2.
  test.each<[MaskType, MaskHandleId, Record<string, number>, Record<string, number>, string[]]>([
    ['star', position, { centerX: 0.005, centerY: 0.1 }, { centerX: 0, centerY: 0.1 }, ['vertical -260']],
    ['star', position, { centerX: 0.1, centerY: 0.19 }, { centerX: 0.1, centerY: 0.2 }, ['horizontal 110']],
    ['split', position, { centerX: 0.495, centerY: 0.2 }, { centerX: 0.5 }, ['vertical 240']],
    ['rectangle', edge('right'), { width: 0.99 }, { width: 1, height: 0.6 }, ['vertical 240']],
    ['rectangle', edge('bottom'), { height: 0.9 }, { width: 0.6, height: 0.9 }, []],
    [
      'heart',
      topLeft,
      { width: 0.99, height: 0.99 },
      { width: 1, height: 1 },
      ['vertical -760', 'horizontal -390'],
    ],
    ['ellipse', rotation, { rotation: 86 }, { rotation: 90 }, []],
    ['freeform', position, { centerX: 0.005 }, { centerX: 0.005 }, []],
  ])("of %s at %j snaps %j to its clip's lines", (type, handleId, proposed, snapped, lines) => {
    const { definition, params: startParams } = known(type);
    const proposedParams = { ...startParams, ...proposed };
    const input = {
      handleId,
      startParams,
      proposedParams,
      bounds,
      canvasSize,
      snapThreshold: { x: 8, y: 8 },
    };
    const { params, activeLines } = definition.interaction.snap(input);
    expect(params).toMatchObject(near(snapped));
    expect(activeLines.map((line) => `${line.type} ${line.position}`)).toEqual(lines);
  });
});

// At half size the margin of 20 screen pixels is 40 on the canvas. The ellipse is 150 high to each
// side, so its rotation handle stands at 400 - 150 - 40 = 210, and its feather handle at 400 + 190
// + 1000 * 0.11 = 700.
test.each<[MaskType, StoredMaskParams, string]>([
  [
    'ellipse',
    { feather: 1000 },
    'rotation 700 210, feather 700 700, top-left 400 250, top-right 1000 250, bottom-right 1000 550, bottom-left 400 550, left 400 400, right 1000 400, bottom 700 550',
  ],
  [
    'cinematic-bars',
    { rotation: 90, centerX: 0.1 },
    'rotation 990 400, feather 610 400, top 950 400, bottom 650 400',
  ],
  ['split', { feather: 100 }, 'rotation 740 400, feather 649 400'],
])('the handles of %s %j at half size', (type, stored, expected) => {
  const { definition, params } = known(type, stored);
  const { handles } = definition.interaction.getInteraction({ params, bounds, displayScale: 0.5 });
  const places = handles.map((one) => `${maskHandleIdKey(one)} ${Math.round(one.x)} ${Math.round(one.y)}`);
  expect(places.join(', ')).toBe(expected);
});
