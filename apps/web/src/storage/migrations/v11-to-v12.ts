/*
 * Merges the separate x and y keyframes of a position into one channel whose keys hold both
 * values. The keys of each axis are read and sorted, their times are united, and an axis without a
 * key at some time gets the value it had there by interpolation. An axis without keys takes its
 * value from the element's transform.
 */
import { generateUUID } from '../../lib/uuid.ts';
import { RecordMigration } from './migration.ts';
import { isRecord, isText, numberOr, type StoredRecord, textOr, without } from './record.ts';
import { mapElements } from './walk.ts';

const X = 'transform.position.x';
const Y = 'transform.position.y';

/** Keys of the two axes closer than this, in seconds, are one key. */
const SAME_TIME = 0.001;

interface Key {
  readonly id: string;
  readonly time: number;
  readonly value: number;
  readonly interpolation: string;
}

interface Axis {
  readonly base: number;
  /** In order of time. */
  readonly keys: readonly Key[];
}

/**
 * Keys lacking an id, a time or a value are dropped. The order by time is what valueAt relies on;
 * filter has made a new list, so sorting leaves the stored one alone.
 */
function readKeys(channel: unknown): Key[] {
  if (!isRecord(channel) || !Array.isArray(channel.keyframes)) return [];
  return channel.keyframes
    .filter(isRecord)
    .flatMap(({ id, time, value, interpolation }) =>
      isText(id) && typeof time === 'number' && typeof value === 'number'
        ? { id, time, value, interpolation: textOr(interpolation, 'linear') }
        : [],
    )
    .sort((a, b) => a.time - b.time);
}

/**
 * With keys of value 0 at 0 s and 100 at 2 s, the value at 0.5 s is 0 + 100 * 0.5 / 2 = 25.
 */
function valueAt({ base, keys }: Axis, time: number): number {
  const next = keys.findIndex((key) => key.time >= time);
  // Past the last key findIndex gives -1, and the last key is taken instead.
  const after = keys[next] ?? keys.at(-1);
  if (!after) return base;
  const before = keys[next - 1];
  // Before the first key and after the last one the value stays constant.
  if (next <= 0 || !before) return after.value;
  if (before.interpolation === 'hold') return before.value;
  // No division by zero: before lies earlier than time, and after does not.
  return before.value + ((after.value - before.value) * (time - before.time)) / (after.time - before.time);
}

function joinAxes(x: Axis, y: Axis) {
  const times = [...x.keys, ...y.keys].map(({ time }) => time).sort((a, b) => a - b);
  // Else a key of one axis that meets two of the other would appear twice, under one id.
  const distinct: number[] = [];
  // Compares with the last time kept: 1, 1.0005 and 2 become 1 and 2. -Infinity lets the first one
  // through.
  for (const time of times) if (time - (distinct.at(-1) ?? -Infinity) > SAME_TIME) distinct.push(time);
  return distinct.map((time) => {
    // A key may lie slightly beside the kept time, so it is found with the same tolerance.
    const [keyX, keyY] = [x, y].map(({ keys }) => keys.find((key) => Math.abs(key.time - time) <= SAME_TIME));
    // Where both axes have a key, x supplies the id and the interpolation, and the value of each
    // axis is its own.
    return {
      id: keyX?.id ?? keyY?.id ?? generateUUID(),
      time,
      value: { x: keyX?.value ?? valueAt(x, time), y: keyY?.value ?? valueAt(y, time) },
      interpolation: keyX?.interpolation ?? keyY?.interpolation ?? 'linear',
    };
  });
}

/** The two axes of a position share their keyframes. */
export class V11toV12Migration extends RecordMigration {
  readonly from = 11;
  readonly to = 12;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapElements(project, (element) => {
      const { animations, transform } = element;
      if (!isRecord(animations) || !isRecord(animations.channels)) return element;
      const { channels } = animations;
      // One animated axis is enough; the other is filled in from its base.
      if (!(X in channels) && !(Y in channels)) return element;
      const position = isRecord(transform) && isRecord(transform.position) ? transform.position : {};
      const keyframes = joinAxes(
        { base: numberOr(position.x, 0), keys: readKeys(channels[X]) },
        { base: numberOr(position.y, 0), keys: readKeys(channels[Y]) },
      );
      return {
        ...element,
        animations: {
          ...animations,
          channels: {
            ...without(channels, X, Y),
            'transform.position': { valueKind: 'vector', keyframes },
          },
        },
      };
    });
  }
}
