import { describe, expect, test } from 'vitest';
import { findRef, picture, row, scene, sound, soundRow } from '../../../testing/timeline.ts';
import type { ElementRef, TrackElement } from '../elements/types.ts';
import { TICKS_PER_SECOND as SECOND } from '../time/media-time.ts';
import { computeDropTarget, getDropLineY } from './drop-target.ts';
import { computeTrackExpansionHeight, getExpandedRows } from './lanes.ts';
import { expandSelectionToGroups, resolveTimelineElementIntersections } from './selection.ts';

describe('dropping onto the timeline', () => {
  const tracks = scene(row('main', picture('A', 0, 5)), {
    overlay: [row('top', picture('B', 2, 4))],
    audio: [soundRow('a1')],
  });
  const drop = (elementType: TrackElement['type'], seconds: number, mouseY: number, rest = {}) =>
    computeDropTarget({
      tracks,
      elementType,
      elementDuration: 3 * SECOND,
      mouseX: seconds * 50,
      mouseY,
      zoomLevel: 1,
      playheadTime: 7 * SECOND,
      isExternalDrop: false,
      ...rest,
    });

  // Rows: top 0–65, main 71–136, a1 142–192.
  test.each([
    ['free room on its row', drop('video', 4, 10), [0, false, null]],
    ['no room, upper half', drop('video', 1, 10), [0, true, 'above']],
    ['no room, lower half', drop('video', 1, 50), [1, true, 'below']],
    ['a sound over a picture row', drop('audio', 1, 10), [2, true, 'below']],
    ['between two rows', drop('video', 8, 68), [1, true, 'above']],
    [
      'between two rows, coming from below',
      drop('video', 8, 68, { verticalDragDirection: 'up' }),
      [0, false, null],
    ],
    ['above all rows', drop('text', 1, -5), [0, true, 'above']],
    ['below all rows', drop('text', 1, 500), [1, true, 'above']],
    ['a clip in the way that may slide', drop('video', 1, 10, { slideOnOverlap: true }), [0, false, null]],
  ])('%s', (_, target, expected) => {
    expect([target.trackIndex, target.isNewTrack, target.insertPosition]).toEqual(expected);
  });

  test('a clip of a wanted kind takes the payload', () => {
    const rest = { targetElementTypes: ['image'] };
    expect(drop('effect', 3, 10, rest).targetElement).toEqual({ trackId: 'top', elementId: 'B' });
    expect(drop('effect', 4, 10, rest).targetElement).toBeNull();
  });

  test('files from outside start at the playhead, and open an empty main row', () => {
    expect(drop('video', 1, 500, { isExternalDrop: true })).toMatchObject({
      xPosition: 7 * SECOND,
      isNewTrack: true,
    });
    const empty = { isExternalDrop: true, tracks: { ...tracks, main: row('main') } };
    expect(drop('video', 1, 500, empty)).toMatchObject({ trackIndex: 1, isNewTrack: false });
  });

  test('opened keyframe lanes move the rows below', () => {
    const getExtraHeight = ({ id }: { id: string }) => (id === 'top' ? 40 : 0);
    const target = drop('video', 8, 100, { getExtraHeight });
    expect(target.trackIndex).toBe(0);
    expect(getDropLineY({ dropTarget: { ...target, trackIndex: 1 }, tracks, getExtraHeight })).toBe(111);
  });
});

test('a group is selected as a whole, a box takes what it touches', () => {
  const tracks = scene(row('main', { ...picture('A', 0, 5), groupId: 'g' }, picture('B', 5, 8)), {
    audio: [soundRow('a1', { ...sound('S', 0, 5), groupId: 'g' })],
  });
  const ids = (refs: readonly ElementRef[]) => refs.map(({ elementId }) => elementId);
  const expand = (id: string) => expandSelectionToGroups({ tracks, selection: [findRef(tracks, id)] });
  expect([ids(expand('S')), ids(expand('B'))]).toEqual([['S', 'A'], ['B']]);
  const box = (x1: number, y1: number, x2: number, y2: number) =>
    ids(
      resolveTimelineElementIntersections({
        tracks,
        zoomLevel: 1,
        corners: [
          { x: x1, y: y1 },
          { x: x2, y: y2 },
        ],
      }),
    );
  expect(box(300, 10, 250, 0)).toEqual(['A', 'B']);
  expect(box(100, 60, 120, 71)).toEqual(['A', 'S']);
});

test('the lanes of an opened clip stand in groups', () => {
  const channel = {
    keys: [{ id: 'k', time: 0, value: 1, segmentToNext: 'linear', tangentMode: 'flat' }],
  } as const;
  const paths = [
    'effects.a.params.size',
    'params.sides',
    'volume',
    'opacity',
    'transform.scaleX',
    'fontSize',
  ];
  const animations = Object.fromEntries(paths.map((path) => [path, channel]));
  expect(getExpandedRows({ animations }).map(({ label }) => label)).toEqual([
    '불투명도',
    '크기 X',
    '볼륨',
    'sides',
    'size',
  ]);
  const track = row('main', { ...picture('A', 0, 5), animations });
  const height = (id: string) => computeTrackExpansionHeight({ track, expandedElementIds: new Set([id]) });
  expect([height('A'), height('B')]).toEqual([100, 0]);
});
