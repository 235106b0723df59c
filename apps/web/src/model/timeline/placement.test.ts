import { describe, expect, test } from 'vitest';
import type { ImageElement, TextElement } from '../elements/types.ts';
import { getDisplayTracks } from '../project/scene-tracks.ts';
import { buildEmptyTrack } from '../project/tracks.ts';
import type { SceneTracks, TrackType } from '../project/types.ts';
import {
  applyPlacement,
  getDefaultInsertIndexForTrack,
  getHighestInsertIndexForTrack,
  type PlacementStrategy,
  resolveTrackPlacement,
} from './placement.ts';

const common = { name: '', startTime: 0, duration: 1000, trimStart: 0, trimEnd: 0, params: {} };
const picture: ImageElement = { ...common, id: 'picture', type: 'image', mediaId: 'm', hidden: false };
const text: TextElement = { ...common, id: 'text', type: 'text' };

/** V1, V2, main, A1 from the top; the picture stands on V1, the text on V2. */
const tracks: SceneTracks = {
  overlay: [
    { ...buildEmptyTrack({ id: 'V1', type: 'video' }), elements: [picture] },
    { ...buildEmptyTrack({ id: 'V2', type: 'text' }), elements: [text] },
  ],
  main: buildEmptyTrack({ id: 'main', type: 'video' }),
  audio: [buildEmptyTrack({ id: 'A1', type: 'audio' })],
};
const place = (trackType: TrackType, strategy: PlacementStrategy, startTime = 500) =>
  resolveTrackPlacement({ tracks, trackType, timeSpans: [{ startTime, duration: 1000 }], strategy });
const over = (trackIndex: number, hoverDirection: 'above' | 'below', rest = {}): PlacementStrategy => ({
  type: 'preferIndex',
  trackIndex,
  hoverDirection,
  ...rest,
});

test('where a new track goes by default, and at the highest', () => {
  const indexes = (trackType: TrackType) => [
    getDefaultInsertIndexForTrack({ tracks, trackType }),
    getHighestInsertIndexForTrack({ tracks, trackType }),
  ];
  expect(indexes('text')).toEqual([2, 0]);
  expect(indexes('effect')).toEqual([0, 0]);
  expect(indexes('audio')).toEqual([4, 3]);
});

describe('a clip lands', () => {
  test.each([
    ['on the named track, even on top of a clip', 'video', { type: 'explicit', trackId: 'V1' }, 'V1'],
    ['on the first track with room, from the top', 'video', { type: 'firstAvailable' }, 'main'],
    ['on the track above the source', 'video', { type: 'aboveSource', sourceTrackIndex: 3 }, 'main'],
    [
      'on the first with room when nothing is above',
      'video',
      { type: 'aboveSource', sourceTrackIndex: 0 },
      'main',
    ],
    ['on the track under the pointer', 'audio', over(3, 'above'), 'A1'],
  ] as const)('%s', (_, trackType, strategy, trackId) => {
    expect(place(trackType, strategy)).toMatchObject({ kind: 'existingTrack', trackId });
  });

  test('right after another clip', () => {
    expect(place('video', { type: 'firstAvailable' }, 1000)).toMatchObject({ trackId: 'V1' });
  });

  test('never on a track of another kind', () => {
    expect(place('text', { type: 'explicit', trackId: 'V1' })).toBeNull();
  });

  test.each([
    [
      'a full track: on the hovered side',
      'video',
      over(0, 'below', { verticalDragDirection: 'up' }),
      1,
      'below',
    ],
    [
      'another kind: where the drag is heading',
      'graphic',
      over(1, 'below', { verticalDragDirection: 'up' }),
      1,
      'above',
    ],
    ['text over sound: just above the main track', 'text', over(3, 'below'), 2, 'above'],
    ['sound over a picture: the first audio place', 'audio', over(0, 'above'), 3, 'below'],
    ['past the last track: beside the last', 'audio', over(9, 'below'), 4, 'below'],
    ['a new track was asked for', 'audio', over(3, 'above', { createNewTrackOnly: true }), 3, 'above'],
    ['no text track has room', 'text', { type: 'firstAvailable' }, 0, null],
  ] as const)('on a new track over %s', (_, trackType, strategy, insertIndex, insertPosition) => {
    expect(place(trackType, strategy)).toEqual({ kind: 'newTrack', trackType, insertIndex, insertPosition });
  });
});

test.each([
  ['audio', 0, ['V1', 'V2', 'main', 'new', 'A1']],
  ['audio', 9, ['V1', 'V2', 'main', 'A1', 'new']],
  ['graphic', 9, ['V1', 'V2', 'new', 'main', 'A1']],
  ['graphic', 1, ['V1', 'new', 'V2', 'main', 'A1']],
] as const)('a new %s track at %i keeps to its section', (trackType, insertIndex, order) => {
  const placementResult = { kind: 'newTrack', trackType, insertIndex, insertPosition: null } as const;
  const placed = applyPlacement({ tracks, placementResult, elements: [] });
  const ids = getDisplayTracks({ tracks: placed?.updatedTracks ?? tracks }).map(({ id }) => id);
  expect(ids.map((id) => (id === placed?.targetTrackId ? 'new' : id))).toEqual(order);
});

test('clips join the end of an existing track', () => {
  const placementResult = place('video', { type: 'explicit', trackId: 'V1' });
  const second = { ...picture, id: 'second' };
  const placed = placementResult && applyPlacement({ tracks, placementResult, elements: [second] });
  expect(placed?.updatedTracks.overlay[0]?.elements).toEqual([picture, second]);
  expect(placed?.updatedTracks.main).toBe(tracks.main);
});
