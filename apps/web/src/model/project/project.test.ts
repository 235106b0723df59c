/*
 * Checks the pure functions that build a project, its scenes and its tracks, and those that look
 * up, replace and measure what they hold. The tests share one small set of tracks and never change
 * it: updates return new objects. Many assertions use toBe rather than toEqual, because keeping
 * the same object for whatever did not change is part of what is tested.
 */
import { expect, test } from 'vitest';
import type { ImageElement, TrackElement } from '../elements/types.ts';
import { buildNewProject } from './project.ts';
import {
  calculateTotalDuration,
  findElementInSceneTracks,
  updateElementInSceneTracks,
  updateTrackInSceneTracks,
} from './scene-tracks.ts';
import {
  buildDefaultScene,
  ensureMainScene,
  findCurrentScene,
  getFallbackSceneAfterDelete,
  getProjectDurationFromScenes,
} from './scenes.ts';
import { buildEmptyTrack, canPlaceTimeSpansOnTrack, validateElementTrackCompatibility } from './tracks.ts';
import type { SceneTracks, TrackType } from './types.ts';

/**
 * An image clip with only its id and place in time left open; the id serves as its name too.
 */
const picture = (id: string, startTime: number, duration: number): ImageElement => ({
  id,
  type: 'image',
  name: id,
  mediaId: 'm',
  hidden: false,
  startTime,
  duration,
  trimStart: 0,
  trimEnd: 0,
  params: {},
});
const videoTrack = (id: string, ...elements: ImageElement[]) => ({
  ...buildEmptyTrack({ id, type: 'video' }),
  elements,
});
/**
 * On the main track, b takes 0 to 1000 and c 2000 to 3000, which leaves a gap of 1000 between
 * them. The hidden clip a ends at 240,000 + 360,000 = 600,000, far later than both, so it decides
 * the length of the scene.
 */
const tracks: SceneTracks = {
  overlay: [{ ...videoTrack('top', picture('a', 240_000, 360_000)), hidden: true }],
  main: videoTrack('main', picture('b', 0, 1000), picture('c', 2000, 1000)),
  audio: [],
};

test('a new project holds one empty main scene', () => {
  const project = buildNewProject({ name: 'Film', version: 31 });
  expect(project.scenes).toHaveLength(1);
  expect(project.currentSceneId).toBe(project.scenes[0]?.id);
  expect(project.scenes[0]?.tracks.main).toMatchObject({ name: 'Main Track', elements: [], muted: false });
  expect(project.metadata).toMatchObject({ name: 'Film', duration: 0 });
});

test('each kind of track carries its own switches', () => {
  expect(buildEmptyTrack({ id: 'x', type: 'audio' })).toEqual({
    id: 'x',
    name: 'Audio track',
    type: 'audio',
    elements: [],
    muted: false,
  });
  expect(buildEmptyTrack({ id: 'x', type: 'text', name: 'Titles' })).toMatchObject({
    name: 'Titles',
    hidden: false,
  });
  expect(buildEmptyTrack({ id: 'x', type: 'text' })).not.toHaveProperty('muted');
  // Every plain object inherits a toString, so looking the name up in the table without an
  // own-property check would find a function instead of failing.
  expect(() => buildEmptyTrack({ id: 'x', type: 'toString' as TrackType })).toThrow(
    'Unsupported track type: toString',
  );
});

test('clips go only on tracks of their kind', () => {
  const check = (element: TrackElement['type'], track: TrackType) =>
    validateElementTrackCompatibility({ element: { type: element }, track: { type: track } });
  expect(check('sticker', 'graphic')).toEqual({ isValid: true });
  expect(check('image', 'video')).toEqual({ isValid: true });
  expect(check('text', 'video')).toEqual({
    isValid: false,
    errorMessage: 'text elements cannot be placed on video tracks',
  });
});

// The gap runs from 1000 to 2000. A span from 1000 to 2000 touches both neighbours and fits, while
// one that starts at 999 still meets b. The span from 500 to 1500 meets b alone, which is
// excluded. The one from 2200 to 2210 crosses neither edge of c, but lies within it.
test.each([
  ['fills the gap exactly', { startTime: 1000, duration: 1000 }, true],
  ['overlaps by one tick', { startTime: 999, duration: 1000 }, false],
  ['overlaps only itself', { startTime: 500, duration: 1000, excludeElementId: 'b' }, true],
  ['lies inside a clip', { startTime: 2200, duration: 10 }, false],
])('a span that %s', (_, span, fits) => {
  expect(canPlaceTimeSpansOnTrack({ track: tracks.main, timeSpans: [span] })).toBe(fits);
});

test('the last clip ends the scene, on a hidden track too', () => {
  expect(calculateTotalDuration({ tracks })).toBe(600_000);
  expect(calculateTotalDuration({ tracks: { ...tracks, overlay: [], main: videoTrack('main') } })).toBe(0);
});

test('changing a clip leaves everything else the same object', () => {
  const change = { tracks, trackId: 'main', elementId: 'b' };
  const changed = updateElementInSceneTracks({
    ...change,
    update: (element) => ({ ...element, name: 'new' }),
  });
  expect(findElementInSceneTracks({ ...change, tracks: changed })?.name).toBe('new');
  expect(changed.overlay).toBe(tracks.overlay);
  expect(changed.main.elements[1]).toBe(tracks.main.elements[1]);

  // This update makes a new object whenever it runs, so getting the very same tracks back proves
  // that it was not applied.
  const refused = { ...change, update: (element: TrackElement) => ({ ...element, name: 'new' }) };
  expect(updateElementInSceneTracks({ ...refused, elementPredicate: () => false })).toBe(tracks);
  expect(updateElementInSceneTracks({ ...refused, elementId: 'gone' })).toBe(tracks);
  expect(updateTrackInSceneTracks({ tracks, trackId: 'gone', update: (track) => ({ ...track }) })).toBe(
    tracks,
  );
});

test('the main scene stands in for a missing one', () => {
  const extra = buildDefaultScene({ name: 'B', isMain: false });
  const scenes = ensureMainScene({ scenes: [extra] });
  const main = scenes[0];
  expect(main).toMatchObject({ name: 'Main scene', isMain: true });
  // A list that has a main scene already comes back as the same array, so a second call adds
  // nothing.
  expect(ensureMainScene({ scenes })).toBe(scenes);
  expect(findCurrentScene({ scenes, currentSceneId: 'gone' })).toBe(main);
  // Without a main scene the first of the list is taken.
  expect(findCurrentScene({ scenes: [extra], currentSceneId: '' })).toBe(extra);
  const fallback = (deletedSceneId: string) =>
    getFallbackSceneAfterDelete({ scenes, deletedSceneId, currentSceneId: extra.id });
  // Only deleting the current scene moves the choice to the main one; deleting another leaves the
  // current scene in place.
  expect(fallback(extra.id)).toBe(main);
  expect(fallback('other')).toBe(extra);
  // The scene is not a main one, so this also covers measuring the first scene instead.
  expect(getProjectDurationFromScenes({ scenes: [{ ...extra, tracks }] })).toBe(600_000);
  expect(getProjectDurationFromScenes({ scenes: [] })).toBe(0);
});
