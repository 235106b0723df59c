import { describe, expect, test } from 'vitest';
import { key } from '../../../testing/keyframes.ts';
import {
  expectTidy,
  film,
  findRef,
  picture,
  randomNumbers,
  read,
  row,
  scene,
} from '../../../testing/timeline.ts';
import { getChannelsFromData, getChannelValueAtTime } from '../animation/channels.ts';
import { getElementKeyframes } from '../animation/queries.ts';
import type { LeafChannel } from '../animation/types.ts';
import type { TrackElement, VideoElement } from '../elements/types.ts';
import { applyElementUpdate } from '../elements/update.ts';
import { updateElementInSceneTracks } from '../project/scene-tracks.ts';
import { getElementEnd } from '../project/tracks.ts';
import type { SceneTracks } from '../project/types.ts';
import { DEFAULT_FPS } from '../time/frame-rate.ts';
import { TICKS_PER_SECOND as SECOND } from '../time/media-time.ts';
import { edgeFadeSpan, listFreeEdges, reanchorTailFade } from './edge-fades.ts';
import {
  buildResizeMembers,
  computeGroupResize,
  getTrimCommit,
  planRippleTrim,
  releaseRightBound,
  snapTrim,
  type TrimSide,
} from './trim.ts';

/** Drags one edge of the clips by seconds and commits. */
function trim(
  tracks: SceneTracks,
  ids: readonly string[],
  side: TrimSide,
  seconds: number,
  isRippleEnabled = false,
): SceneTracks {
  const found = buildResizeMembers({ tracks, refs: ids.map((id) => findRef(tracks, id)) });
  const ripple = planRippleTrim({ tracks, members: found, side });
  const members = releaseRightBound({ members: found, plan: ripple });
  const result = computeGroupResize({ members, side, deltaTime: seconds * SECOND, fps: DEFAULT_FPS });
  return getTrimCommit({ result, ripple, isRippleEnabled }).reduce(
    (current, { patch, ...ref }) =>
      updateElementInSceneTracks({
        tracks: current,
        ...ref,
        update: (element) => applyElementUpdate({ element, patch }),
      }),
    tracks,
  );
}

describe('trimming clips', () => {
  const tracks = scene(row('main', picture('A', 0, 5), picture('B', 5, 8), picture('C', 9, 10)));

  test('clips that touch stay together', () => {
    expect(read(trim(tracks, ['A'], 'right', 1))).toEqual(['main:A 0–6', 'main:B 6–9', 'main:C 10–11']);
    expect(read(trim(tracks, ['A'], 'right', -1))).toEqual(['main:A 0–4', 'main:B 4–7', 'main:C 8–9']);
  });

  test('with ripple editing on, the gap behind a shorter clip is left to it', () => {
    expect(read(trim(tracks, ['A'], 'right', -1, true))).toEqual(['main:A 0–4', 'main:B 5–8', 'main:C 9–10']);
    expect(read(trim(tracks, ['A'], 'right', 1, true))).toEqual(['main:A 0–6', 'main:B 6–9', 'main:C 10–11']);
  });

  test('over a gap a clip only grows up to the next', () => {
    expect(read(trim(tracks, ['B'], 'right', 5))).toEqual(['main:A 0–5', 'main:B 5–9', 'main:C 9–10']);
  });

  test('clips trimmed together do not overlap', () => {
    expect(trim(tracks, ['A', 'B'], 'right', 1)).toBe(tracks);
    expect(read(trim(tracks, ['A', 'B'], 'right', -1))).toEqual(['main:A 0–4', 'main:B 5–7', 'main:C 9–10']);
    expect(read(trim(tracks, ['B', 'C'], 'left', -2))).toEqual(read(tracks));
  });

  test('one frame stays', () => {
    const left = trim(tracks, ['C'], 'left', 9);
    expect(left.main.elements[2]).toMatchObject({ startTime: 10 * SECOND - 4000, duration: 4000 });
  });

  test('a bound off the frame grid is reached exactly', () => {
    const next = { ...picture('B', 6, 8), startTime: 6 * SECOND + 1234 };
    const uneven = scene(row('main', picture('A', 0, 5), next));
    expect(getElementEnd(trim(uneven, ['A'], 'right', 3).main.elements[0] as TrackElement)).toBe(
      next.startTime,
    );
    expect(getElementEnd(trim(uneven, ['A'], 'right', 0.51).main.elements[0] as TrackElement)).toBe(
      5.5 * SECOND,
    );
  });

  const source = { sourceDuration: 20 * SECOND, trimStart: 4 * SECOND, trimEnd: 6 * SECOND };
  const fast = { duration: 5 * SECOND, retime: { rate: 2, maintainPitch: false } };
  test.each([
    ['forwards', {}, { left: [5, 6], right: [4, 7], before: 4, after: 6 }],
    ['at double speed', fast, { left: [6, 6], right: [4, 8], before: 2, after: 3 }],
    ['backwards', { reversed: true }, { left: [4, 7], right: [5, 6], before: 6, after: 4 }],
  ])(
    'a film that plays %s loses the frames at its edge, and has no more than its source',
    (_, fields, expected) => {
      const clip = film('F', 20, 30, { ...source, ...fields });
      const trimmed = (side: TrimSide, by: number) =>
        trim(scene(row('main', clip)), ['F'], side, by).main.elements[0] as VideoElement;
      const trims = ({ trimStart, trimEnd }: VideoElement) => [trimStart / SECOND, trimEnd / SECOND];
      expect(trims(trimmed('left', 1))).toEqual(expected.left);
      expect(trims(trimmed('right', -1))).toEqual(expected.right);
      expect((clip.startTime - trimmed('left', -15).startTime) / SECOND).toBe(expected.before);
      expect((trimmed('right', 15).duration - clip.duration) / SECOND).toBe(expected.after);
    },
  );

  test('a still frame of a film can be any length', () => {
    const still = film('S', 0, 3, { ...source, trimStart: 19 * SECOND, freezeSourceTime: 19 * SECOND });
    expect(read(trim(scene(row('main', still)), ['S'], 'right', 10))).toEqual(['main:S 0–13']);
  });

  test('an edge snaps to the playhead', () => {
    const members = buildResizeMembers({ tracks, refs: [findRef(tracks, 'C')] });
    const view = { tracks, playheadTime: 12 * SECOND, zoomLevel: 1 };
    const snapped = snapTrim({ members, side: 'right', deltaTime: 1.9 * SECOND, ...view });
    expect(snapped).toEqual({ deltaTime: 2 * SECOND, snapPoint: { time: 12 * SECOND, type: 'playhead' } });
  });

  test('a fade-out stays at the end of its clip', () => {
    const key = { segmentToNext: 'linear', tangentMode: 'flat' } as const;
    const keys = [
      { ...key, id: 'own', time: SECOND, value: 0.5 },
      { ...key, id: 'tavo-anim-out-0-fade-out', time: 4 * SECOND, value: 1 },
      { ...key, id: 'tavo-anim-out-1-fade-out', time: 5 * SECOND, value: 0 },
    ];
    const clip = { ...picture('A', 0, 5), animations: { opacity: { keys } } };
    expect(edgeFadeSpan({ element: clip, side: 'tail' })).toBe(SECOND);
    expect(edgeFadeSpan({ element: clip, side: 'head' })).toBeNull();
    const longer = trim(scene(row('main', clip)), ['A'], 'right', 2).main.elements[0];
    expect(longer?.animations?.opacity).toMatchObject({
      keys: [{ time: SECOND }, { time: 6 * SECOND }, { time: 7 * SECOND }],
    });
    const { animations } = clip;
    expect(reanchorTailFade({ animations, oldDuration: 5, newDuration: 5 })).toBe(animations);
  });

  test.each([
    ['a fade-in', 'in', 'right', ['tavo-anim-in-0-fade-in', 'tavo-anim-in-1-fade-in'], [0, 1]],
    ['a fade-out', 'out', 'left', ['tavo-anim-out-0-fade-out', 'tavo-anim-out-1-fade-out'], [4, 5]],
    // Only the silent key had a name once.
    ["a sound's fade-in", 'in', 'right', ['tavo-fade-in', 'loud'], [0, 1]],
    ["a sound's fade-out", 'out', 'left', ['loud', 'tavo-fade-out'], [4, 5]],
  ] as const)(
    '%s becomes shorter when its clip is trimmed to less, and stays whole',
    (_, end, side, ids, times) => {
      const keys = ids.map((id, index) =>
        key((times[index] ?? 0) * SECOND, end === 'in' ? index : 1 - index, { id }),
      );
      const clip = { ...picture('A', 0, 5), animations: { opacity: { keys } } };
      const by = side === 'left' ? 1 : -1;
      const short = trim(scene(row('main', clip)), ['A'], side, 4.5 * by);
      const long = trim(short, ['A'], side, -4 * by);
      const keysOf = (tracks: SceneTracks) =>
        getElementKeyframes(tracks.main.elements[0] ?? {}).map(({ time, value }) => [time / SECOND, value]);
      const [first, last] = keys.map(({ value }) => value);
      expect(keysOf(short)).toEqual([
        [0, first],
        [0.5, last],
      ]);
      expect(keysOf(long)).toEqual(
        end === 'in'
          ? keysOf(short)
          : [
              [4, first],
              [4.5, last],
            ],
      );
    },
  );

  test.each([
    ['right', 2, 7, '-credits-roll'],
    ['right', -2, 3, '-credits-roll'],
    ['left', -2, 7, '-ticker-crawl'],
    // Older projects don't name them.
    ['left', 2, 3, ''],
  ] as const)('credits roll to the end of a clip trimmed on the %s by %i s', (side, by, end, name) => {
    const keys = [0, 1].map((place) =>
      key(place * 5 * SECOND, place, { id: `tavo-anim-loop-${place}${name}` }),
    );
    const clip = { ...picture('A', 5, 10), animations: { 'transform.positionY': { keys } } };
    const [trimmed] = trim(scene(row('main', clip)), ['A'], side, by).main.elements;
    expect(getElementKeyframes(trimmed ?? {}).map(({ time, value }) => [time / SECOND, value])).toEqual([
      [0, 0],
      [end, 1],
    ]);
  });

  test('keyframes keep to the picture when the start is trimmed, but an entrance stays at the start', () => {
    const key = { segmentToNext: 'linear', tangentMode: 'flat' } as const;
    const fadeOut = [
      { ...key, id: 'a', time: 0, value: 1 },
      { ...key, id: 'b', time: 4 * SECOND, value: 1 },
      { ...key, id: 'c', time: 5 * SECOND, value: 0 },
    ];
    const entrance = { ...key, id: 'tavo-anim-in-0-zoom', time: SECOND, value: 2 };
    const clip = {
      ...picture('A', 5, 10),
      animations: {
        opacity: { keys: fadeOut },
        'transform.scaleX': { keys: [entrance, { ...key, id: 'd', time: 3 * SECOND, value: 1 }] },
      },
    };
    const keyTimes = (by: number) =>
      Object.values(trim(scene(row('main', clip)), ['A'], 'left', by).main.elements[0]?.animations ?? {})
        .flatMap((data) => getChannelsFromData({ data }))
        .map(({ keys }) => keys.map(({ time }) => time / SECOND));
    expect(keyTimes(2)).toEqual([
      [0, 2, 3],
      [1, 1],
    ]);
    expect(keyTimes(-1)).toEqual([
      [1, 5, 6],
      [1, 4],
    ]);
  });

  test.each([
    ['left', 6, [1, 0.3], [0, 1, 3, 4], [0, 0.3, 0.3, 0]],
    ['right', -6, [1, 0.3], [0, 1, 3, 4], [0, 1, 1, 0]],
    ['left', 2, [0.2, 1], [0, 1, 2, 3], [0, 0.6, 0.4, 0.2]],
    ['right', -2, [0.2, 1], [5, 6, 7, 8], [0.2, 0.4, 0.6, 0]],
  ] as const)(
    "fades lead to what the user's own keys show: cut on the %s by %i s, keys %j",
    (side, by, [from, to], times, values) => {
      const keys = [
        ...[0, 1].map((at) => key(at * SECOND, at, { id: `tavo-anim-in-${at}-fade-in` })),
        key(5 * SECOND, from),
        ...(to < 1 ? [key(5.5 * SECOND, to)] : []),
        ...[9, 10].map((at) => key(at * SECOND, to * (10 - at), { id: `tavo-anim-out-${at - 9}-fade-out` })),
      ];
      const clip = { ...picture('A', 0, 10), animations: { opacity: { keys } } };
      const [trimmed] = trim(scene(row('main', clip)), ['A'], side, by).main.elements;
      const channel = trimmed?.animations?.opacity as LeafChannel;
      const shown = times.map((at) =>
        getChannelValueAtTime({ channel, time: at * SECOND, fallbackValue: 1 }),
      );
      expect(shown).toEqual(values.map((value) => expect.closeTo(value, 6)));
    },
  );

  test('random trims never make clips overlap', () => {
    const random = randomNumbers(7);
    let current = scene(
      row('main', ...[0, 3, 6, 9, 12].map((at, index) => picture(`${index}`, at, at + 2 + (index % 2)))),
    );
    for (let step = 0; step < 500; step++) {
      const ids = [...new Set(Array.from({ length: 1 + random(3) }, () => `${random(5)}`))];
      current = trim(current, ids, random(2) ? 'left' : 'right', (random(400) - 200) / 70);
      expectTidy(current);
    }
  });
});

test('free edges are those that nothing touches', () => {
  const { elements } = row('main', picture('A', 0, 5), picture('B', 5, 8), picture('C', 9, 10));
  expect(listFreeEdges({ elements }).map(({ element, side }) => `${element.id} ${side}`)).toEqual([
    'A head',
    'B tail',
    'C head',
    'C tail',
  ]);
});
