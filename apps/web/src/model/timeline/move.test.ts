import { describe, expect, test } from 'vitest';
import {
  expectTidy,
  film,
  findRef,
  picture,
  randomNumbers,
  read,
  row,
  scene,
  sound,
  soundRow,
} from '../../../testing/timeline.ts';
import type { TrackElement } from '../elements/types.ts';
import {
  getDisplayTracks,
  getSceneElements,
  updateTrackInSceneTracks,
  withElements,
} from '../project/scene-tracks.ts';
import type { SceneTracks } from '../project/types.ts';
import { TICKS_PER_SECOND as SECOND } from '../time/media-time.ts';
import {
  buildMoveGroup,
  changesTracks,
  type GroupMovePlan,
  planElementMove,
  snapGroupEdges,
} from './move.ts';
import { candidateStarts, planRippleInsert } from './room.ts';

/** What the move command does with a plan whose rows exist. */
function carryOut(tracks: SceneTracks, { moves }: GroupMovePlan): SceneTracks {
  const all = getSceneElements({ tracks });
  const arrivals = moves.map(({ elementId, newStartTime, targetTrackId }) => {
    const element = all.find(({ id }) => id === elementId) as TrackElement;
    return { targetTrackId, element: { ...element, startTime: newStartTime } };
  });
  const isMoving = ({ id }: TrackElement) => arrivals.some(({ element }) => element.id === id);
  return getDisplayTracks({ tracks }).reduce(
    (current, { id }) =>
      updateTrackInSceneTracks({
        tracks: current,
        trackId: id,
        update: (track) =>
          withElements(track, [
            ...track.elements.filter((one) => !isMoving(one)),
            ...arrivals.filter(({ targetTrackId }) => targetTrackId === id).map(({ element }) => element),
          ]),
      }),
    tracks,
  );
}

/** Drags a clip, the others following, to a start on a row that the pointer is over. */
function drag(tracks: SceneTracks, ids: readonly string[], to: { start: number; row: number }) {
  const [anchor = ''] = ids;
  const selectedElements = ids.map((id) => findRef(tracks, id));
  const group = buildMoveGroup({ anchorRef: findRef(tracks, anchor), selectedElements, tracks });
  if (!group) throw new Error(`No clip ${anchor}`);
  const dropTarget = {
    trackIndex: to.row,
    isNewTrack: false,
    insertPosition: null,
    xPosition: 0,
    targetElement: null,
  };
  return planElementMove({
    group,
    tracks,
    anchorStartTime: to.start * SECOND,
    dropTarget,
    newTrackIds: ['n1', 'n2'],
  });
}

describe('moving clips', () => {
  const tracks = scene(row('main', picture('A', 0, 5), picture('B', 5, 8), picture('C', 9, 10)));

  test('on the main row, a clip pushes the others aside', () => {
    const { plan, shownTarget } = drag(tracks, ['C'], { start: 6, row: 0 });
    expect(read(carryOut(tracks, plan as GroupMovePlan))).toEqual(['main:A 0–5', 'main:C 5–6', 'main:B 6–9']);
    expect(plan?.targetSelection).toEqual([{ trackId: 'main', elementId: 'C' }]);
    expect(shownTarget).toBeNull();
  });

  test('on another row it finds the nearest free place', () => {
    const above = scene(row('main'), {
      overlay: [row('top', picture('X', 0, 4), picture('Y', 6, 9), picture('Z', 20, 22))],
    });
    const { plan } = drag(above, ['Z'], { start: 5, row: 0 });
    expect(plan?.moves).toEqual([
      { sourceTrackId: 'top', targetTrackId: 'top', elementId: 'Z', newStartTime: 4 * SECOND },
    ]);
  });

  test('a group stops when its first clip reaches the beginning', () => {
    const apart = scene(row('main', picture('A', 4, 5)), { overlay: [row('top', picture('B', 1, 2))] });
    const { plan } = drag(apart, ['A', 'B'], { start: 0, row: 1 });
    expect(read(carryOut(apart, plan as GroupMovePlan))).toEqual(['top:B 0–1', 'main:A 3–4']);
  });

  test('on other rows, each clip of a group takes one of its own, the nearest first', () => {
    const linked = scene(row('main', picture('A', 0, 2)), {
      overlay: [row('top')],
      audio: [soundRow('a1'), soundRow('a2', sound('S', 0, 2))],
    });
    const { plan } = drag(linked, ['A', 'S'], { start: 3, row: 0 });
    expect(read(carryOut(linked, plan as GroupMovePlan))).toEqual(['top:A 3–5', 'a1:S 3–5']);
  });

  const busy = scene(
    row('main', picture('A', 0, 5), picture('B', 5, 8), picture('C', 8, 10), picture('D', 10, 14)),
    {
      overlay: [row('top', picture('X', 0, 2), picture('Y', 4, 6), picture('Z', 9, 11))],
      audio: [soundRow('song', sound('M', 0, 30)), soundRow('voice', sound('S', 10, 14), sound('T', 17, 20))],
    },
  );
  test.each([
    ['beside other clips', ['X', 'Y'], 1, 0, ['top:X 1', 'top:Y 5']],
    ['up to the next clip', ['Y', 'X'], 9, 0, ['top:X 3', 'top:Y 7']],
    ['with a sound', ['D', 'S'], 12, 1, ['main:D 12', 'voice:S 12']],
    ['until one of them meets another clip', ['X', 'S'], 7, 0, ['top:X 2', 'voice:S 12']],
    ['between other clips', ['A', 'B'], 9, 1, ['main:A 10', 'main:B 15', 'main:D 18']],
    ['with a clip between them', ['A', 'C'], 1, 1, ['main:A 1', 'main:B 6', 'main:C 9', 'main:D 11']],
    ['past a clip between them', ['A', 'C'], 9, 1, ['main:A 9', 'main:C 17', 'main:D 19']],
    ['no farther than a song', ['D', 'M'], 0, 1, []],
  ])('sideways, a group keeps its rows and distances: %s', (_, ids, start, index, moved) => {
    const { plan } = drag(busy, ids, { start, row: index });
    const before = read(busy);
    expect(plan?.createTracks).toEqual([]);
    const after = read(carryOut(busy, plan as GroupMovePlan));
    expect(after.filter((clip) => !before.includes(clip)).map((clip) => clip.split('–')[0])).toEqual(moved);
    expect(plan && changesTracks({ plan, tracks: busy })).toBe(moved.length > 0);
  });

  test('films are pushed on with their sounds', () => {
    const takes = [0, 4, 8].map((from) => [from, from + 4] as const);
    const fields = { mediaId: 'recording', sourceType: 'upload' } as const;
    const films = takes.map(([from, to]) =>
      film(`F${from}`, from, to, { trimStart: from * SECOND, ...fields }),
    );
    const sounds = takes.map(([from, to]) => ({
      // Moved a little, to fit the lips.
      ...sound(`S${from}`, from + 0.25, to + 0.25),
      trimStart: from * SECOND,
      ...fields,
    }));
    const separated = scene(row('main', ...films), {
      audio: [soundRow('a1', ...sounds.slice(0, 1)), soundRow('a2', ...sounds.slice(1))],
    });
    const dragTo = (start: number, ...ids: readonly string[]) => {
      const { plan } = drag(separated, ids, { start, row: 0 });
      return read(carryOut(separated, plan as GroupMovePlan));
    };
    expect(dragTo(0, 'F8', 'S8')).toEqual([
      'main:F8 0–4',
      'main:F0 4–8',
      'main:F4 8–12',
      'a1:S0 4.25–8.25',
      'a2:S8 0.25–4.25',
      'a2:S4 8.25–12.25',
    ]);
    expect(dragTo(4, 'F8', 'S8')).toEqual([
      'main:F0 0–4',
      'main:F8 4–8',
      'main:F4 8–12',
      'a1:S0 0.25–4.25',
      'a2:S8 4.25–8.25',
      'a2:S4 8.25–12.25',
    ]);
  });

  test('the nearest edge of the group snaps', () => {
    const group = buildMoveGroup({ anchorRef: findRef(tracks, 'C'), selectedElements: [], tracks });
    if (!group) throw new Error('No group');
    const snap = (anchorStartTime: number) =>
      snapGroupEdges({ group, anchorStartTime, tracks, playheadTime: 12 * SECOND, zoomLevel: 1 });
    expect(snap(11.1 * SECOND)).toMatchObject({
      snappedAnchorStartTime: 11 * SECOND,
      snapPoint: { type: 'playhead' },
    });
    expect(snap(10 * SECOND)).toEqual({ snappedAnchorStartTime: 10 * SECOND, snapPoint: null });
  });

  test('no move makes clips overlap or start before 0', () => {
    const random = randomNumbers(1);
    const busyRow = (id: string, line: number) =>
      row(
        id,
        ...[0, 1, 2, 3, 4].map((index) => picture(`${line}${index}`, index * 4, index * 4 + 1 + random(3))),
      );
    let current = scene(busyRow('main', 0), { overlay: [busyRow('top', 1), busyRow('low', 2)] });
    for (let step = 0; step < 500; step++) {
      const ids = Array.from({ length: 1 + random(3) }, () => `${random(3)}${random(5)}`);
      const to = { start: random(25) - 3, row: random(3) };
      const { plan } = drag(current, ids, to);
      if (!plan || plan.createTracks.length > 0) continue;
      current = carryOut(current, plan);
      expectTidy(current);
    }
  });
});

describe('room between clips', () => {
  const neighbors = [
    { id: 'a', startTime: 10, duration: 10 },
    { id: 'b', startTime: 25, duration: 10 },
  ];

  test.each([
    [0, 10, [0]],
    [12, 5, [5, 20, 35]],
    [22, 5, [20, 35, 5]],
    [12, 6, [4, 35]],
    [-3, 5, [5, 20, 35]],
  ])('a clip wanted at %i of length %i', (start, duration, starts) => {
    expect(candidateStarts({ start, duration, neighbors })).toEqual(starts);
  });

  test.each([
    ['free', 20, 5, 20, []],
    [
      'the first half of a clip',
      14,
      5,
      10,
      [
        { id: 'a', newStartTime: 15 },
        { id: 'b', newStartTime: 30 },
      ],
    ],
    ['its exact middle', 15, 7, 20, [{ id: 'b', newStartTime: 27 }]],
    ['just before a clip', 22, 5, 22, [{ id: 'b', newStartTime: 27 }]],
    ['before the beginning', -5, 3, 0, []],
  ])('inserted where it is %s', (_, wanted, duration, start, shifts) => {
    expect(planRippleInsert({ wanted, duration, neighbors })).toEqual({ start, shifts });
  });
});
