/** Timelines as they were kept before they became part of the project: a database for each scene. */
import { IndexedDBAdapter } from '../indexed-db.ts';
import { isRecord, isText, numberOr, type StoredRecord, textOr } from './record.ts';

/**
 * For project "p" and scene "s" this gives "video-editor-timelines-p-s", and without a scene
 * "video-editor-timelines-p".
 */
const timelineDatabase = (...ids: string[]) => ['video-editor-timelines', ...ids].join('-');

/**
 * Names of both layouts, one for each scene and then the one for the whole project, whether or not
 * such databases exist.
 */
export const timelineDatabasesOf = (projectId: string, sceneIds: readonly string[]): string[] => [
  ...sceneIds.map((sceneId) => timelineDatabase(projectId, sceneId)),
  timelineDatabase(projectId),
];

/**
 * Opening a database that does not exist creates it with an empty store, so a missing timeline
 * reads as null and leaves an empty database behind.
 */
async function readTimeline(dbName: string): Promise<StoredRecord | null> {
  return new IndexedDBAdapter<StoredRecord>({ dbName, storeName: 'timeline' }).get('timeline');
}

/** The oldest layout had one timeline for the whole project: that of the main scene. */
export async function readLegacyTracks(projectId: string, scene: StoredRecord): Promise<StoredRecord[]> {
  // The project-wide timeline is asked for only when the scene has no record of its own, and only
  // for the main scene; otherwise several scenes would receive the same tracks.
  const timeline =
    (await readTimeline(timelineDatabase(projectId, String(scene.id)))) ??
    (scene.isMain === true ? await readTimeline(timelineDatabase(projectId)) : null);
  return Array.isArray(timeline?.tracks) ? timeline.tracks.filter(isRecord) : [];
}

/**
 * An element counts only if its type is that of its track: a text inside a "media" track is
 * dropped.
 */
const elementsOf = ({ elements, type }: StoredRecord): StoredRecord[] =>
  Array.isArray(elements) ? elements.filter(isRecord).filter((element) => element.type === type) : [];

/** "media" elements do not say whether they are pictures or films: the media's descriptions do. */
export async function readMediaTypes(
  projectId: string,
  tracks: readonly StoredRecord[],
): Promise<ReadonlyMap<string, unknown>> {
  const media = tracks.filter(({ type }) => type === 'media').flatMap(elementsOf);
  // A file that several clips use is looked up once.
  const ids = new Set(media.map(({ mediaId }) => mediaId).filter(isText));
  const descriptions = new IndexedDBAdapter<StoredRecord>({
    dbName: `video-editor-media-${projectId}`,
    storeName: 'media-metadata',
  });
  // An id without a description is kept with the value undefined, which `convertMedia` turns into
  // a video.
  return new Map(
    await Promise.all([...ids].map(async (id) => [id, (await descriptions.get(id))?.type] as const)),
  );
}

const common = (element: StoredRecord) => ({
  id: textOr(element.id, ''),
  name: textOr(element.name, ''),
  duration: numberOr(element.duration, 0),
  startTime: numberOr(element.startTime, 0),
  trimStart: numberOr(element.trimStart, 0),
  trimEnd: numberOr(element.trimEnd, 0),
});

/**
 * Only place and rotation are taken over; the scale starts at 1. Called without an argument it
 * gives the neutral transform.
 */
const transform = ({ x = 0, y = 0, rotate = 0 } = {}) => ({ scale: 1, position: { x, y }, rotate });

/**
 * The first option is also the default: an alignment of "justify" becomes "left".
 */
const oneOf = (value: unknown, allowed: readonly string[]) =>
  allowed.find((option) => option === value) ?? allowed[0];

function convertMedia(element: StoredRecord, mediaTypes: ReadonlyMap<string, unknown>): StoredRecord[] {
  const { mediaId } = element;
  // A clip without a media id has nothing to show; the empty list makes `flatMap` drop it.
  if (!isText(mediaId)) return [];
  const clip = { ...common(element), mediaId, hidden: false, transform: transform(), opacity: 1 };
  return mediaTypes.get(mediaId) === 'image'
    ? [{ ...clip, type: 'image' }]
    : [{ ...clip, type: 'video', muted: element.muted === true }];
}

/**
 * A background colour is kept, but the background itself starts switched off.
 */
const convertText = (element: StoredRecord): StoredRecord => ({
  ...common(element),
  type: 'text',
  content: textOr(element.content, ''),
  fontSize: numberOr(element.fontSize, 16),
  fontFamily: textOr(element.fontFamily, 'Arial'),
  color: textOr(element.color, '#000000'),
  background: {
    enabled: false,
    color: textOr(element.backgroundColor, 'transparent'),
    cornerRadius: 0,
    paddingX: 8,
    paddingY: 4,
    offsetX: 0,
    offsetY: 0,
  },
  textAlign: oneOf(element.textAlign, ['left', 'center', 'right']),
  fontWeight: oneOf(element.fontWeight, ['normal', 'bold']),
  fontStyle: oneOf(element.fontStyle, ['normal', 'italic']),
  textDecoration: oneOf(element.textDecoration, ['none', 'underline', 'line-through']),
  hidden: false,
  transform: transform({
    x: numberOr(element.x, 0),
    y: numberOr(element.y, 0),
    rotate: numberOr(element.rotation, 0),
  }),
  opacity: numberOr(element.opacity, 1),
});

const convertAudio = (element: StoredRecord): StoredRecord[] =>
  isText(element.mediaId)
    ? [{ ...common(element), type: 'audio', sourceType: 'upload', mediaId: element.mediaId, volume: 1 }]
    : [];

export function convertLegacyTracks(
  tracks: readonly StoredRecord[],
  mediaTypes: ReadonlyMap<string, unknown>,
): StoredRecord[] {
  // Later the tracks are compared with this one by identity, so at most one becomes the main
  // track, even if two have the same id.
  const mainTrack = tracks.find(({ type }) => type === 'media');
  return tracks.flatMap((track): StoredRecord[] => {
    const { type } = track;
    const names = { id: textOr(track.id, ''), name: textOr(track.name, '') };
    const old = elementsOf(track);
    if (type === 'media') {
      const elements = old.flatMap((element) => convertMedia(element, mediaTypes));
      return [
        { ...names, type: 'video', elements, isMain: track === mainTrack, muted: false, hidden: false },
      ];
    }
    if (type === 'text') return [{ ...names, type, elements: old.map(convertText), hidden: false }];
    if (type === 'audio') return [{ ...names, type, elements: old.flatMap(convertAudio), muted: false }];
    // Tracks of any other type are dropped together with their elements.
    return [];
  });
}
