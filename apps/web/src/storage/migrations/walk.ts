/** The way down through a stored project, in every format: tracks were a list before they became a record. */
import { isRecord, mapRecords, type StoredRecord, withFields } from './record.ts';

type Change = (record: StoredRecord) => StoredRecord;

export const mapScenes = (project: StoredRecord, change: Change): StoredRecord =>
  Array.isArray(project.scenes)
    ? withFields(project, { scenes: mapRecords(project.scenes, change) })
    : project;

export const mapTracks = (project: StoredRecord, change: Change): StoredRecord =>
  mapScenes(project, (scene) => {
    const { tracks } = scene;
    if (Array.isArray(tracks)) return withFields(scene, { tracks: mapRecords(tracks, change) });
    if (!isRecord(tracks)) return scene;
    const changed = Object.entries(tracks).map(([place, value]) => [
      place,
      Array.isArray(value) || !isRecord(value) ? mapRecords(value, change) : change(value),
    ]);
    return withFields(scene, { tracks: withFields(tracks, Object.fromEntries(changed)) });
  });

export const mapElements = (
  project: StoredRecord,
  change: (element: StoredRecord, track: StoredRecord) => StoredRecord,
): StoredRecord =>
  mapTracks(project, (track) =>
    Array.isArray(track.elements)
      ? withFields(track, { elements: mapRecords(track.elements, (element) => change(element, track)) })
      : track,
  );

export const mapMasks = (project: StoredRecord, change: Change): StoredRecord =>
  mapElements(project, (element) =>
    Array.isArray(element.masks)
      ? withFields(element, { masks: mapRecords(element.masks, change) })
      : element,
  );
