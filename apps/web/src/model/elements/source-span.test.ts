import { describe, expect, it } from 'vitest';
import { getTrimsOfPart } from './source-span.ts';

const clip = { duration: 1200000, trimStart: 120000, trimEnd: 240000 };

describe('the trims of a part of a clip', () => {
  it.each([
    ['at normal speed', clip, [600000, 240000], [120000, 960000]],
    [
      'at double speed',
      { ...clip, retime: { rate: 2, maintainPitch: false } },
      [1080000, 240000],
      [120000, 1680000],
    ],
    ['reversed', { ...clip, reversed: true }, [120000, 720000], [840000, 240000]],
  ])('%s', (_name, element, rest, firstPart) => {
    const cut = 480000;
    const trims = (from: number, to: number) => Object.values(getTrimsOfPart({ element, from, to }));
    expect(trims(cut, element.duration)).toEqual(rest);
    expect(trims(0, cut)).toEqual(firstPart);
    expect(trims(0, element.duration)).toEqual([element.trimStart, element.trimEnd]);
  });

  it('reaches into the spare media on the side where the clip shows it', () => {
    const longer = { from: -120000, to: clip.duration };
    expect(getTrimsOfPart({ element: clip, ...longer })).toEqual({ trimStart: 0, trimEnd: 240000 });
    expect(getTrimsOfPart({ element: { ...clip, reversed: true }, ...longer })).toEqual({
      trimStart: 120000,
      trimEnd: 120000,
    });
  });

  it.each([false, true])('loses no tick however often a clip is cut (reversed: %s)', (reversed) => {
    const sourceDuration = 1000003;
    const retime = { rate: 0.37, maintainPitch: false };
    let rest = {
      duration: Math.round(sourceDuration / 0.37),
      trimStart: 0,
      trimEnd: 0,
      sourceDuration,
      retime,
      reversed,
    };
    let met = reversed ? sourceDuration : 0;
    while (rest.duration > 100001) {
      const left = { ...rest, duration: 100001, ...getTrimsOfPart({ element: rest, from: 0, to: 100001 }) };
      const trims = getTrimsOfPart({ element: rest, from: 100001, to: rest.duration });
      expect(reversed ? sourceDuration - left.trimEnd : left.trimStart).toBe(met);
      met = reversed ? left.trimStart : sourceDuration - left.trimEnd;
      rest = { ...rest, duration: rest.duration - 100001, ...trims };
    }
    expect(reversed ? sourceDuration - rest.trimEnd : rest.trimStart).toBe(met);
  });
});
