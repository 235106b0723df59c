/*
 * Runs the migrations against an in-memory IndexedDB, which the first import installs as a global.
 * The first group stores projects of many versions, migrates them all in one run and then reads
 * each result back, so its tests share one database and only look at it. The second group calls
 * single steps directly on small records, without storing anything, to pin down conversions and
 * reasons for skipping.
 */
import 'fake-indexeddb/auto';
import { beforeAll, describe, expect, test } from 'vitest';
import * as old from '../../../testing/old-projects.ts';
import { IndexedDBAdapter } from '../indexed-db.ts';
import { isWholeProject } from '../project-check.ts';
import { CURRENT_PROJECT_VERSION, migrations } from './index.ts';
import type { StoredRecord } from './record.ts';
import { PROJECTS_STORE, runStorageMigrations } from './run.ts';

// biome-ignore lint/suspicious/noExplicitAny: the formats of old projects have no types
type Untyped = any;

/**
 * Uses the address that the migration runner exports, so that the runner finds what is stored
 * here.
 */
const projects = new IndexedDBAdapter<Untyped>(PROJECTS_STORE);
const store = (project: { id: string }) => projects.set({ key: project.id, value: project });
/**
 * The name follows the legacy scheme: "v1" alone is the project-wide timeline, while a scene's own
 * would need the scene id after it.
 */
const storeTimeline = (name: string, timeline: object) =>
  new IndexedDBAdapter({ dbName: `video-editor-timelines-${name}`, storeName: 'timeline' }).set({
    key: 'timeline',
    value: { ...timeline },
  });
const databases = async () => (await indexedDB.databases()).map(({ name }) => name);

// With a current version of 31 the expected pairs run from [0, 1] to [30, 31], so a gap, a swap or
// a forgotten step fails here.
test('one step leads to each version', () => {
  expect(migrations.map(({ from, to }) => [from, to])).toEqual(
    Array.from({ length: CURRENT_PROJECT_VERSION }, (_, version) => [version, version + 1]),
  );
});

describe('projects of old versions', () => {
  // Every project read this way must have reached the current version and pass the check for a
  // whole project, before a test looks at its details.
  const read = async (id: string) => {
    const project = await projects.get(id);
    expect(project.version).toBe(CURRENT_PROJECT_VERSION);
    expect(isWholeProject(project), `${id} can be opened`).toBe(true);
    return { project, scene: project.scenes[0], tracks: project.scenes[0].tracks };
  };

  // Everything has to be stored before the run, because the tests below only read. The timeline
  // and the media description lie in databases of their own, where the first steps look for them.
  beforeAll(async () => {
    await storeTimeline('v1', old.version1Timeline);
    // Only this file is described as a picture. Media without a description become videos.
    await new IndexedDBAdapter({ dbName: 'video-editor-media-v1', storeName: 'media-metadata' }).set({
      key: 'picture',
      value: { type: 'image' },
    });
    const all = [
      old.version0,
      old.version1,
      old.version2,
      old.version10,
      old.version17,
      ...old.latestVersions,
    ];
    for (const project of all) await store(project);
    await runStorageMigrations({ migrations });
  });

  test('0: a name becomes a project with an empty scene', async () => {
    const { project, scene, tracks } = await read('v0');
    expect(project.metadata).toMatchObject({ id: 'v0', name: 'Film v0', duration: 0 });
    expect(project.metadata.createdAt).toBe('2024-05-01T09:30:00.000Z');
    expect(project.settings.background).toEqual({ type: 'color', color: '#112233' });
    expect(project.currentSceneId).toBe(scene.id);
    expect(tracks).toMatchObject({ overlay: [], main: { name: 'Main', elements: [] }, audio: [] });
  });

  test('1: the timeline moves in from its own database', async () => {
    const { project, scene, tracks } = await read('v1');
    expect(project.metadata).toMatchObject({ name: 'Old', duration: 720_000 });
    expect(project.settings).toMatchObject({
      fps: { numerator: 24, denominator: 1 },
      background: { type: 'blur', blurIntensity: 50 },
    });
    expect(scene.bookmarks).toEqual([{ time: 360_000 }]);
    expect(tracks.main.elements).toMatchObject([
      {
        id: 'e1',
        type: 'video',
        startTime: 180_000,
        duration: 240_000,
        sourceDuration: 240_000,
        params: { volume: 0, muted: false, 'transform.scaleX': 1 },
      },
      { id: 'e2', type: 'image', startTime: 480_000 },
    ]);
    expect(tracks.overlay[0].elements[0].params).toMatchObject({
      content: '안녕',
      'transform.positionX': 10,
    });
    // The timeline now lives in the project, so its old database must be gone after the run.
    expect(await databases()).not.toContain('video-editor-timelines-v1');
  });

  test('2: texts, stickers and the frame rate', async () => {
    const { project, scene, tracks } = await read('v2');
    const [texts, stickers] = tracks.overlay;
    expect(project.metadata.duration).toBe(420_000);
    expect(project.settings.fps).toEqual({ numerator: 30000, denominator: 1001 });
    expect(scene.bookmarks).toEqual([{ time: 300_000 }]);
    expect(tracks.main).toMatchObject({ id: 't3', elements: [{ id: 'clip', isSourceAudioEnabled: true }] });
    // In the new layout the main track is known by its place, `tracks.main`, and no longer needs a
    // flag.
    expect(tracks.main).not.toHaveProperty('isMain');
    expect(texts.elements[0].params).toMatchObject({
      fontWeight: 'bold',
      opacity: 0.5,
      'background.enabled': true,
      'background.color': '#ff0000',
      'transform.scaleY': 2,
      'transform.positionY': 6,
      'transform.rotate': 10,
    });
    expect(stickers.type).toBe('graphic');
    expect(stickers.elements[0]).toMatchObject({ stickerId: 'icons:star', intrinsicWidth: 200 });
    expect(stickers.elements[0]).not.toHaveProperty('iconName');
  });

  test('10: keyframes of scale and position, and a split mask', async () => {
    const { tracks } = await read('v10');
    const [clip] = tracks.main.elements;
    expect(clip).toMatchObject({ trimStart: 60_000, trimEnd: 30_000 });
    // One scale became two axes, so both must carry the same keys.
    for (const path of ['transform.scaleX', 'transform.scaleY'])
      expect(clip.animations[path].keys).toMatchObject([
        { time: 0, value: 1, segmentToNext: 'step' },
        { time: 120_000, value: 2, segmentToNext: 'linear' },
      ]);
    const keysOf = (path: string) => clip.animations[path].keys.map((key: Untyped) => [key.time, key.value]);
    // Each axis has a key wherever one of them had.
    expect(keysOf('transform.positionX')).toEqual([
      [0, 0],
      [120_000, 50],
      [180_000, 75],
      [240_000, 75],
    ]);
    // Y has no change of its own at 180,000, so the key there repeats the 50 before it; likewise X
    // repeats its 75 at 240,000.
    expect(keysOf('transform.positionY')).toEqual([
      [0, 50],
      [120_000, 50],
      [180_000, 50],
      [240_000, 90],
    ]);
    // The position is taken out first, so that the remaining parameters can be compared exactly:
    // `toEqual` would report a leftover field of the old shape.
    const { x, y, centerX, centerY, ...params } = clip.masks[0].params;
    expect([x, y]).toEqual([expect.closeTo(0), 0.25]);
    expect([centerX, centerY]).toEqual([x, y]);
    expect(params).toEqual({
      rotation: 90,
      feather: 4,
      inverted: true,
      strokeColor: '#00ff00',
      strokeWidth: 2,
      strokeAlign: 'center',
    });
  });

  test('17: volume, colours and positions', async () => {
    const { project, scene, tracks } = await read('v17');
    const [clip] = tracks.main.elements;
    const [title] = tracks.overlay[0].elements;
    expect(project.settings.background.blurIntensity).toBe(20);
    expect(scene.bookmarks).toEqual([{ time: 150_000, note: '여기' }]);
    // Volumes end up in decibels: 20 · log10(0.5) is about -6.02, half the amplitude. Silence has
    // no finite value on this scale, and the lowest one expected here is -60.
    expect(clip.params.volume).toBeCloseTo(-6.02);
    expect(clip.animations.volume.keys.map((key: Untyped) => key.value)).toEqual([0, -60]);
    expect(clip.animations['transform.positionY'].keys).toMatchObject([{ id: 'k6', time: 30_000, value: 2 }]);
    expect(title.animations.color.a.keys).toMatchObject([{ value: 1 }, { value: 1 }]);
    // Colour channels are animated in linear light: the sRGB value 128 of 255 is about 0.2159
    // there, not 0.5.
    expect(title.animations.color.g.keys).toMatchObject([{ value: 1 }, { value: expect.closeTo(0.2159, 4) }]);
    expect(title.animations).not.toHaveProperty('odd');
    // An array in `toMatchObject` must also agree in length, so this allows exactly one audio
    // track.
    expect(tracks.audio).toMatchObject([{ id: 't3', muted: true }]);
  });

  // All late formats describe one project, so each must end up like the last of the list. Id and
  // name differ between them and are evened out before the comparison.
  test.each(old.latestVersions)('$version: the same project in every late format', async ({ id }) => {
    const { project, scene, tracks } = await read(id);
    const newest = old.latestVersions.at(-1);
    expect({ ...project, id, metadata: { ...project.metadata, name: '' } }).toMatchObject({
      ...newest,
      id,
      metadata: { ...newest?.metadata, id, name: '' },
    });
    expect(scene.tracks).toMatchObject(newest?.scenes[0]?.tracks ?? {});
    expect(tracks.main).not.toHaveProperty('isMain');
  });
});

describe('details of single steps', () => {
  // Runs one step alone, found by its position in the list. The given fields are spread last, so a
  // case can replace the default id and version, as the cases for skipping do.
  const run = async (from: number, project: StoredRecord) => {
    const step = migrations[from];
    if (!step) throw new Error(`No step from ${from}`);
    return step.run({ projectId: 'p', project: { id: 'p', version: from, ...project } });
  };
  // Wraps an element in the older layout, where a scene's tracks are a list; the case for step 27
  // uses it too.
  const inTracks = (element: StoredRecord, type: string) => ({
    scenes: [{ tracks: [{ type, elements: [element] }] }],
  });

  // Weights are trimmed and read without regard to case, so " Bold " becomes "700", while unknown
  // ones such as "Heavy" or 650 stay. Stickers get the prefix "icons:" unless theirs is a known
  // one like "emoji:". In step 27 halves round away from zero: -2.5 becomes -3, where `Math.round`
  // alone would give -2.
  test.each([
    [3, { type: 'text', fontWeight: 600 }, { fontWeight: '600' }],
    [3, { type: 'text', fontWeight: ' Bold ' }, { fontWeight: '700' }],
    [3, { type: 'text', fontWeight: 'Heavy' }, { fontWeight: 'Heavy' }],
    [3, { type: 'text', fontWeight: 650 }, { fontWeight: 650 }],
    [4, { type: 'sticker', stickerId: 'emoji:smile' }, { stickerId: 'emoji:smile' }],
    [4, { type: 'sticker', stickerId: 'foo:bar' }, { stickerId: 'icons:foo:bar' }],
    [14, { type: 'sticker', intrinsicWidth: 300 }, { intrinsicWidth: 200, intrinsicHeight: 200 }],
    [17, { type: 'audio' }, { volume: 0 }],
    [17, { type: 'audio', volume: -1 }, { volume: -60 }],
    [17, { type: 'audio', volume: 20 }, { volume: 20 }],
    [19, { type: 'video', isSourceAudioEnabled: false }, { isSourceAudioEnabled: false }],
    [
      27,
      { type: 'video', startTime: -2.5, duration: 2.5, trimStart: -0.4 },
      { startTime: -3, duration: 3, trimStart: 0 },
    ],
  ])('from %i: %o', async (from, element, expected) => {
    const { project } = await run(from, inTracks(element, element.type));
    const scenes = project.scenes as Untyped;
    expect(scenes[0].tracks[0].elements[0]).toMatchObject(expected);
  });

  // Rates turn into fractions: 23.976 is matched to 24000/1001, which is 23.97602…, and 12.5 is
  // reduced to 25/2. A rate of 0 cannot be expressed this way and stays as it is.
  test.each([
    [23.976, { numerator: 24000, denominator: 1001 }],
    [12.5, { numerator: 25, denominator: 2 }],
    [100, { numerator: 100, denominator: 1 }],
    [0, 0],
  ])('%d frames a second', async (fps, expected) => {
    const { project } = await run(22, { settings: { fps } });
    expect(project.settings).toEqual({ fps: expected });
  });

  // The mark decides, not the order: "a" comes first but moves to the overlay, behind the text
  // that stood before it, and "b" loses its flag.
  test('of several film tracks the marked one becomes the main track', async () => {
    const tracks = [
      { type: 'text' },
      { type: 'video', id: 'a' },
      { type: 'video', id: 'b', isMain: true },
      { type: 'audio' },
    ];
    const { project } = await run(23, { scenes: [{ tracks }] });
    expect(project.scenes).toEqual([
      {
        tracks: {
          overlay: [{ type: 'text' }, { type: 'video', id: 'a' }],
          main: { type: 'video', id: 'b' },
          audio: [{ type: 'audio' }],
        },
      },
    ]);
  });

  // From step 20 on the version must be a number and match exactly; earlier steps refuse only
  // records that are already new enough. The empty id replaces the default one, and with no
  // metadata to fall back on the project has none. The reason about scenes is peculiar to step 0.
  test.each([
    [20, { version: '20' }, 'invalid version'],
    [20, { version: 19 }, 'not v20'],
    [20, { version: 21 }, 'already v21'],
    [14, { version: 15 }, 'already v15'],
    [14, { id: '' }, 'no project id'],
    [0, { scenes: [{}] }, 'already has scenes'],
  ])('the step from %i skips %o', async (from, project, reason) => {
    expect(await run(from, project)).toMatchObject({ skipped: true, reason });
  });
});
