import { describe, expect, it } from 'vitest';
import type { TrackElement } from '../../model/elements/types.ts';
import type { MediaAsset, OverlayTrack, ProjectBackground, SceneTracks } from '../../model/project/types.ts';
import { buildScene } from './build-scene.ts';
import { getVisibleElementsWithBounds } from './element-bounds.ts';
import { readBlendModeFromParams } from './element-readers.ts';
import { getFirstVisualStartTime } from './first-visual.ts';
import { BlurBackgroundNode, ColorNode, GraphicNode, ImageNode, VideoNode } from './nodes.ts';

const SECOND = 120000;
const canvasSize = { width: 1920, height: 1080 };
const file = {} as File;
const mediaAssets: MediaAsset[] = [
  { id: 'film', name: '', type: 'video', file, url: 'blob:film' },
  { id: 'photo', name: '', type: 'image', file, url: 'blob:photo', width: 1080, height: 1080 },
  { id: 'lost', name: '', type: 'video', file, url: '' },
];

const element = (type: TrackElement['type'], id: string, startTime = 0, more: object = {}) =>
  ({
    type,
    id,
    name: id,
    startTime,
    duration: 2 * SECOND,
    trimStart: 0,
    trimEnd: 0,
    params: {},
    ...more,
  }) as TrackElement;
const track = (id: string, elements: TrackElement[], more: object = {}) =>
  ({ id, name: '', type: 'video', hidden: false, muted: false, elements, ...more }) as OverlayTrack;
const scene = (main: TrackElement[], overlay: OverlayTrack[] = []): SceneTracks => ({
  main: track('main', main) as SceneTracks['main'],
  overlay,
  audio: [],
});

const black: ProjectBackground = { type: 'color', color: '#000000' };
const build = (tracks: SceneTracks, background: ProjectBackground = black, more = {}) =>
  buildScene({ canvasSize, tracks, mediaAssets, duration: 10 * SECOND, background, ...more }).children;
/** What is drawn, from bottom to top. */
const names = (nodes: ReturnType<typeof build>) =>
  nodes.map(({ params }) => ('name' in params ? params.name : 'background'));

const film = (id: string, startTime = 0, more = {}) =>
  element('video', id, startTime, { mediaId: 'film', ...more });
const shape = (id: string, startTime = 0, more = {}) =>
  element('graphic', id, startTime, { definitionId: 'rectangle', ...more });

describe('a scene', () => {
  it('is drawn from the main track up, within a track by start and id', () => {
    const overlay = [track('top', [shape('top')]), track('low', [shape('low b'), shape('low a')])];
    const tracks = scene([film('later', 2 * SECOND), film('first')], overlay);
    expect(names(build(tracks))).toEqual(['background', 'first', 'later', 'low a', 'low b', 'top']);
  });

  it('leaves out what is hidden or of another kind than its file, but not what is missing', () => {
    const tracks = scene(
      [film('shown'), film('hidden', 0, { hidden: true }), film('gone', 0, { mediaId: 'none' })],
      [
        track('hidden', [shape('on a hidden track')], { hidden: true }),
        track('shown', [
          film('no address', 0, { mediaId: 'lost' }),
          film('a photo', 0, { mediaId: 'photo' }),
        ]),
      ],
    );
    expect(names(build(tracks, { type: 'color', color: 'transparent' }))).toEqual([
      'gone',
      'shown',
      'no address',
    ]);
  });

  it('has one blurred copy of each main clip behind it, read under names of their own', () => {
    const photo = element('image', 'photo', 2 * SECOND, { mediaId: 'photo' });
    const nodes = build(scene([film('film'), photo]), { type: 'blur' }, { requester: 'export' });
    expect(nodes.map((node) => node.constructor)).toEqual([
      BlurBackgroundNode,
      BlurBackgroundNode,
      VideoNode,
      ImageNode,
    ]);
    expect(nodes[0]?.params).toMatchObject({ instanceId: 'export:film:backdrop', blurIntensity: 10 });
    expect(nodes[2]?.params).toMatchObject({ instanceId: 'export:film' });
  });

  it('widens clips for their transition and caps pictures for the preview only', () => {
    const photo = element('image', 'b', 2 * SECOND, { mediaId: 'photo' });
    const tracks = scene([film('a', 0, { transitionOut: { type: 'dissolve', duration: SECOND } }), photo]);
    expect(build(tracks)[2]?.params).toMatchObject({
      timeOffset: 1.5 * SECOND,
      duration: 2.5 * SECOND,
      maxSourceSize: undefined,
    });
    expect(build(tracks, black, { isPreview: true })[2]?.params).toMatchObject({ maxSourceSize: 2048 });
  });

  it('has nodes that can be taken out again', () => {
    const [background] = build(scene([]));
    const root = buildScene({ canvasSize, tracks: scene([]), mediaAssets, duration: 0, background: black });
    const color = new ColorNode({ color: 'red' });
    expect(root.add(color).add(new GraphicNode()).add(color).remove(color).children).toHaveLength(2);
    expect(background).toBeInstanceOf(ColorNode);
  });

  it('begins where its first shown picture does, on a hidden track too', () => {
    const overlay = [track('hidden', [shape('early', SECOND)], { hidden: true })];
    expect(getFirstVisualStartTime({ tracks: scene([film('late', 2 * SECOND)], overlay) })).toBe(SECOND);
    expect(getFirstVisualStartTime({ tracks: scene([film('hidden', 0, { hidden: true })]) })).toBeNull();
  });
});

describe('boxes of clips', () => {
  const boxes = (elements: TrackElement[], currentTime = 0) =>
    getVisibleElementsWithBounds({ tracks: scene(elements), currentTime, canvasSize, mediaAssets }).map(
      ({ bounds }) => bounds,
    );

  it('fit the source into the canvas', () => {
    const moved = { mediaId: 'photo', params: { 'transform.positionX': 100, 'transform.scaleX': '2' } };
    expect(boxes([element('image', 'photo', 0, moved), film('film'), element('audio', 'sound')])).toEqual([
      { cx: 960, cy: 540, width: 1920, height: 1080, rotation: 0 },
      { cx: 1060, cy: 540, width: 1080, height: 1080, rotation: 0 },
    ]);
  });

  it('end with their clip', () => {
    expect(boxes([film('film')], 2 * SECOND)).toEqual([]);
  });
});

it.each([
  ['screen', 'screen'],
  ['add', 'normal'],
  [1, 'normal'],
])('reads the blend mode %s as %s', (blendMode, mode) => {
  expect(readBlendModeFromParams({ params: { blendMode } })).toBe(mode);
});
