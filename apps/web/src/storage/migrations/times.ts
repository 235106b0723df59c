/*
 * Passes the times of a project through a conversion that the caller supplies: project duration,
 * playhead, bookmarks, elements and the keys of their animations. Values of an unexpected shape
 * are handed back as they are, so one damaged part does not stop the rest.
 */
import { isFiniteNumber, isRecord, mapRecords, type StoredRecord, withFields } from './record.ts';
import { mapElements, mapScenes } from './walk.ts';

/**
 * Used for points in time and for lengths alike, so it has to be a scaling without an offset: a
 * shift would be right for startTime and wrong for duration.
 */
type Convert = (time: number) => number;

const convertFields = (value: unknown, keys: readonly string[], convert: Convert): unknown => {
  if (!isRecord(value)) return value;
  // Fields that are missing or not finite numbers are left out here, so no new field appears and
  // no NaN is written.
  const times = keys.flatMap((key) => {
    const time = value[key];
    return isFiniteNumber(time) ? [[key, convert(time)]] : [];
  });
  return withFields(value, Object.fromEntries(times));
};

const convertKey = (key: StoredRecord, convert: Convert) => {
  const timed = convertFields(key, ['time'], convert) as StoredRecord;
  // Only handles that are there are converted; their dt goes through the same scaling as the time
  // of the key.
  const handles = ['leftHandle', 'rightHandle'].filter((name) => isRecord(key[name]));
  return withFields(
    timed,
    Object.fromEntries(handles.map((name) => [name, convertFields(key[name], ['dt'], convert)])),
  );
};

/**
 * Expects the keys of a channel under "keys", not under "keyframes" as the steps up to version 18
 * do. A channel without such a list stays as it is.
 */
function convertAnimations(animations: unknown, convert: Convert): unknown {
  if (!isRecord(animations) || !isRecord(animations.channels)) return animations;
  const channels = Object.entries(animations.channels).map(([id, channel]) => [
    id,
    isRecord(channel) && Array.isArray(channel.keys)
      ? withFields(channel, { keys: mapRecords(channel.keys, (key) => convertKey(key, convert)) })
      : channel,
  ]);
  return withFields(animations, { channels: withFields(animations.channels, Object.fromEntries(channels)) });
}

const ELEMENT_TIMES = ['duration', 'startTime', 'trimStart', 'trimEnd', 'sourceDuration'];

/** Changes every time of a project that has animations of bindings and channels. */
export function mapTimes(project: StoredRecord, convert: Convert): StoredRecord {
  const { metadata, timelineViewState } = project;
  const top = withFields(project, {
    metadata: convertFields(metadata, ['duration'], convert),
    timelineViewState: convertFields(timelineViewState, ['playheadTime'], convert),
  });
  const marked = mapScenes(top, (scene) =>
    withFields(scene, {
      bookmarks: mapRecords(scene.bookmarks, (bookmark) =>
        convertFields(bookmark, ['time', 'duration'], convert),
      ),
    }),
  );
  return mapElements(marked, (element) =>
    withFields(convertFields(element, ELEMENT_TIMES, convert) as StoredRecord, {
      animations: convertAnimations(element.animations, convert),
    }),
  );
}
