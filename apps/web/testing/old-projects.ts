/** Projects as earlier versions of the editor stored them, for tests: one for each time the format changed much. */
const created = '2024-05-01T09:30:00.000Z';
/**
 * Text, not Date objects as in `version0`; the two times are equal.
 */
const dates = { createdAt: created, updatedAt: created };
/**
 * The id also ends the name, so 'v2' gives 'Film v2', and each project can be told apart by
 * either.
 */
const metadata = (id: string) => ({ id, name: `Film ${id}`, ...dates });
/**
 * Spread first into the scenes below, so that fields written after it, such as `bookmarks`,
 * replace the ones here. It has no tracks of its own; each user adds them.
 */
const scene = { id: 's1', name: 'Main scene', isMain: true, bookmarks: [], ...dates };
/**
 * In seconds: an element with this span covers 1.5 to 3.5 on the timeline and skips the first 0.5
 * of its source.
 */
const span = { startTime: 1.5, duration: 2, trimStart: 0.5, trimEnd: 0 };
/**
 * The same span at 120,000 ticks a second: 1.5 s is 180,000, 2 s is 240,000 and 0.5 s is 60,000.
 * Change both together, or the older and newer projects no longer describe the same cut.
 */
const ticks = { startTime: 180_000, duration: 240_000, trimStart: 60_000, trimEnd: 0 };

/** The oldest: a name, and one timeline for the whole project in a database of its own. */
export const version0 = {
  id: 'v0',
  name: 'Film v0',
  createdAt: new Date(created),
  backgroundColor: '#112233',
};

/**
 * Its scene carries no tracks: those are in `version1Timeline`, and the two have to be stored
 * together to make a whole project.
 */
export const version1 = {
  id: 'v1',
  version: 1,
  name: 'Old',
  fps: 24,
  backgroundType: 'blur',
  bookmarks: [3],
  scenes: [{ id: 's1', name: 'Main', isMain: true }],
};
/**
 * Fields after the spread win over those of `span`. So the first element is untrimmed and ends at
 * 3.5, and the second starts at 4, which leaves a gap of half a second between them.
 */
export const version1Timeline = {
  id: 'timeline',
  tracks: [
    {
      id: 't1',
      name: 'V',
      type: 'media',
      elements: [
        { type: 'media', id: 'e1', name: 'c', mediaId: 'm1', ...span, trimStart: 0 },
        { type: 'media', id: 'e2', name: 'p', mediaId: 'picture', ...span, startTime: 4 },
      ],
    },
    {
      id: 't2',
      name: 'T',
      type: 'text',
      elements: [{ type: 'text', id: 'e3', content: '안녕', x: 10, ...span }],
    },
  ],
};

/**
 * `version10` and `version17` spread this object and replace its id, version, metadata and scenes,
 * but keep `currentSceneId`. That id must therefore stay the one in `scene`. A change to the
 * settings here reaches both of them too, except for the background, which `version17` sets
 * itself.
 */
export const version2 = {
  id: 'v2',
  version: 2,
  metadata: metadata('v2'),
  currentSceneId: 's1',
  settings: {
    fps: 29.97,
    canvasSize: { width: 1280, height: 720 },
    background: { type: 'color', color: '#000000' },
  },
  scenes: [
    {
      ...scene,
      bookmarks: [2.5],
      tracks: [
        {
          id: 't1',
          name: 'Text',
          type: 'text',
          hidden: false,
          elements: [
            {
              ...span,
              id: 'title',
              type: 'text',
              content: '제목',
              fontWeight: 'Bold',
              backgroundColor: '#ff0000',
              transform: { scale: 2, position: { x: 5, y: 6 }, rotate: 10 },
              opacity: 0.5,
            },
          ],
        },
        {
          id: 't2',
          name: 'Stickers',
          type: 'sticker',
          elements: [{ ...span, id: 'star', type: 'sticker', iconName: 'star', color: '#ffffff' }],
        },
        {
          id: 't3',
          name: 'Film',
          type: 'video',
          isMain: true,
          elements: [{ ...span, id: 'clip', type: 'video', mediaId: 'm1' }],
        },
      ],
    },
  ],
};

/**
 * The value is left untyped because channels of this age hold numbers, colours as text and points
 * with x and y. Times count in seconds, like those of `span`, and the way to the next keyframe is
 * linear unless 'hold' is passed.
 */
const key = (id: string, time: number, value: unknown, interpolation = 'linear') => ({
  id,
  time,
  value,
  interpolation,
});

/** The axes of a position had keyframes of their own, and a split mask one place on its way. */
export const version10 = {
  ...version2,
  id: 'v10',
  version: 10,
  metadata: { ...metadata('v10'), duration: 3.5 },
  scenes: [
    {
      ...scene,
      tracks: [
        {
          id: 't1',
          name: 'Film',
          type: 'video',
          isMain: true,
          muted: false,
          hidden: false,
          elements: [
            {
              ...span,
              trimEnd: 0.25,
              id: 'clip',
              type: 'video',
              mediaId: 'm1',
              transform: { scale: 1, position: { x: 0, y: 7 }, rotate: 0 },
              animations: {
                channels: {
                  'transform.scale': {
                    valueKind: 'number',
                    keyframes: [key('k1', 0, 1, 'hold'), key('k2', 1, 2)],
                  },
                  'transform.position.x': {
                    valueKind: 'number',
                    keyframes: [key('k3', 0, 0), key('k4', 1.5, 75)],
                  },
                  'transform.position.y': {
                    valueKind: 'number',
                    keyframes: [key('k5', 1, 50, 'hold'), key('k6', 2, 90)],
                  },
                },
              },
              masks: [
                {
                  id: 'm',
                  type: 'split',
                  params: { position: 0.75, rotation: 90 },
                  feather: 4,
                  inverted: true,
                  stroke: { color: '#00ff00', width: 2 },
                },
              ],
            },
          ],
        },
      ],
    },
  ],
};

/** Volume was a factor, vectors and colours had keyframes of one value. */
export const version17 = {
  ...version2,
  id: 'v17',
  version: 17,
  metadata: { ...metadata('v17'), duration: 3.5 },
  settings: { ...version2.settings, background: { type: 'blur', blurIntensity: 4 } },
  scenes: [
    {
      ...scene,
      bookmarks: [{ time: 1.25, note: '여기' }],
      tracks: [
        {
          id: 't1',
          name: 'Text',
          type: 'text',
          hidden: false,
          elements: [
            {
              ...span,
              id: 'title',
              type: 'text',
              content: '제목',
              color: '#ffffff',
              animations: {
                channels: {
                  color: {
                    valueKind: 'color',
                    keyframes: [key('k1', 0, '#ffffff'), key('k2', 1, 'rgb(128 128 128)')],
                  },
                  odd: { valueKind: 'unknown', keyframes: [key('k3', 0, 1)] },
                },
              },
            },
          ],
        },
        {
          id: 't2',
          name: 'Film',
          type: 'video',
          muted: false,
          hidden: false,
          elements: [
            {
              ...span,
              id: 'clip',
              type: 'video',
              mediaId: 'm1',
              volume: 0.5,
              animations: {
                channels: {
                  volume: { valueKind: 'number', keyframes: [key('k4', 0, 1), key('k5', 1, 0)] },
                  'transform.position': { valueKind: 'vector', keyframes: [key('k6', 0.25, { x: 1, y: 2 })] },
                },
              },
            },
          ],
        },
        { id: 't3', name: 'Sound', type: 'audio', muted: true, elements: [] },
      ],
    },
  ],
};

/**
 * The channel id made here has to equal a name under `channels`: 'opacity' leads to
 * 'opacity:value'. If one is renamed without the other, the binding points at nothing.
 */
const bound = (path: string) => ({
  path,
  kind: 'number',
  components: [{ key: 'value', channelId: `${path}:value` }],
});
/**
 * A function, because the handle's length differs between formats: 29,999.5 ticks up to `clip27`
 * and a whole 30,000 from `clip28` on. The keyframe itself stays at 60,000 ticks, half a second.
 */
const opacityKeys = (handle: number) => [
  { id: 'k1', time: 60_000, value: 1, segmentToNext: 'bezier', rightHandle: { dt: handle, dv: 0.2 } },
];
/**
 * Its value of 9 differs from the 3 in the clip's own position, so a test can tell an animated
 * position from a fixed one.
 */
const positionKeys = [{ id: 'k2', time: 0, value: 9, segmentToNext: 'step' }];
/**
 * All the handle fields are present and zero, in contrast to the 'half' entry in `clip26`, which
 * has only an id and a place.
 */
const point = { x: 1, y: 0, inX: 0, inY: 0, outX: 0, outY: 0 };
/**
 * Both lie at the same place, so only their ids and their order tell them apart.
 */
const points = [
  { ...point, id: 'a' },
  { ...point, id: 'b' },
];

/** Fields of its own, keyframes in bindings and channels, a path as text, parts of ticks. */
const clip26 = {
  ...ticks,
  startTime: 179_999.6,
  id: 'clip',
  type: 'video',
  mediaId: 'm1',
  volume: -6,
  muted: true,
  opacity: 0.8,
  transform: { scaleX: 1.5, scaleY: 1.5, position: { x: 3, y: 4 }, rotate: 0 },
  animations: {
    bindings: { opacity: bound('opacity'), 'transform.positionX': bound('transform.positionX') },
    channels: {
      'opacity:value': { kind: 'scalar', keys: opacityKeys(29_999.5) },
      'transform.positionX:value': { kind: 'scalar', keys: positionKeys },
    },
  },
  masks: [
    { id: 'm', type: 'custom', params: { path: JSON.stringify([...points, { id: 'half', x: 1, y: 1 }]) } },
  ],
};
/**
 * The path is now a list instead of JSON text, and the incomplete 'half' point is gone. Start time
 * and handle still have their fractions, since everything but the masks comes from `clip26`.
 */
const clip27 = { ...clip26, masks: [{ id: 'm', type: 'custom', params: { path: points } }] };
/**
 * Here the fractions go: `ticks` is spread after the clip, so 179,999.6 becomes 180,000 again.
 * Spreading copies one level only, so `animations` and `channels` are each spread anew; otherwise
 * the bindings and the position channel would be lost.
 */
const clip28 = {
  ...clip27,
  ...ticks,
  animations: {
    ...clip27.animations,
    channels: {
      ...clip27.animations.channels,
      'opacity:value': { kind: 'scalar', keys: opacityKeys(30_000) },
    },
  },
};
/**
 * The values are repeated under flat names, and the old fields such as `transform` and `opacity`
 * remain beside them through the spread. Both sets agree, so keep them equal when changing one.
 */
const clip29 = {
  ...clip28,
  params: {
    'transform.positionX': 3,
    'transform.positionY': 4,
    'transform.scaleX': 1.5,
    'transform.scaleY': 1.5,
    'transform.rotate': 0,
    opacity: 0.8,
    volume: -6,
    muted: true,
  },
};
/**
 * `animations` is replaced as a whole, not merged: bindings and channels disappear, and each
 * property's path leads straight to its keys.
 */
const clip30 = {
  ...clip29,
  animations: { opacity: { keys: opacityKeys(30_000) }, 'transform.positionX': { keys: positionKeys } },
};
/**
 * Only the mask's type differs from `clip30`, 'freeform' in place of 'custom'; its points are the
 * same.
 */
const clip31 = { ...clip30, masks: [{ id: 'm', type: 'freeform', params: { path: points } }] };

/**
 * Holds exactly one clip. There is no `isMain` here, because from version 26 on the place under
 * `main` says so; the version 25 entry adds the flag itself.
 */
const film = (clip: object) => ({
  id: 't1',
  name: 'Film',
  type: 'video',
  muted: false,
  hidden: false,
  elements: [clip],
});
/**
 * Left empty, so that a track without elements is covered as well.
 */
const sound = { id: 't2', name: 'Sound', type: 'audio', muted: false, elements: [] };

/**
 * The duration is the end of the clip in ticks: 180,000 + 240,000 = 420,000, or 3.5 seconds.
 * `tracks` is typed loosely because version 25 passes a record keyed by position and the later
 * ones an object with named parts.
 */
const since25 = (version: number, tracks: object) => ({
  id: `v${version}`,
  version,
  metadata: { ...metadata(`v${version}`), duration: 420_000 },
  currentSceneId: 's1',
  timelineViewState: { zoomLevel: 2, scrollLeft: 10, playheadTime: 120_000 },
  settings: {
    fps: { numerator: 30, denominator: 1 },
    canvasSize: { width: 1920, height: 1080 },
    canvasSizeMode: 'preset',
    lastCustomCanvasSize: null,
    originalCanvasSize: null,
    background: { type: 'color', color: '#000000' },
  },
  scenes: [{ ...scene, tracks }],
});
/**
 * `main` is a single track, while `overlay` and `audio` are lists, even when empty.
 */
const sceneTracks = (clip: object) => ({ overlay: [], main: film(clip), audio: [sound] });

/** The same project in each of the last formats. */
export const latestVersions = [
  // A fault of that time turned some track lists into records of their positions.
  since25(25, { 0: { ...film(clip26), isMain: true }, 1: sound }),
  since25(26, sceneTracks(clip26)),
  since25(27, sceneTracks(clip27)),
  since25(28, sceneTracks(clip28)),
  since25(29, sceneTracks(clip29)),
  since25(30, sceneTracks(clip30)),
  since25(31, sceneTracks(clip31)),
];
