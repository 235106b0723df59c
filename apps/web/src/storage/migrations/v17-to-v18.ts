/*
 * Converts the volume of audio and video elements, and of their volume keyframes, from a linear
 * factor to decibels between -60 and 20.
 */
import { clamp } from '../../lib/numbers.ts';
import { RecordMigration } from './migration.ts';
import { isFiniteNumber, isRecord, mapRecords, type StoredRecord } from './record.ts';
import { mapElements } from './walk.ts';

function toDecibels(gain: unknown): number {
  // A missing or unusable volume becomes 0 dB, the same as a factor of 1.
  if (!isFiniteNumber(gain)) return 0;
  // A factor of 0.5 gives about -6, and 10 reaches the upper limit of 20. Zero and below are
  // caught first, as their logarithm is -Infinity or NaN.
  return gain <= 0 ? -60 : clamp({ value: 20 * Math.log10(gain), min: -60, max: 20 });
}

function convertVolumeKeyframes(animations: unknown): unknown {
  if (!isRecord(animations) || !isRecord(animations.channels)) return animations;
  const { volume } = animations.channels;
  if (!isRecord(volume)) return animations;
  // Only the values change; times and other fields of the keys stay.
  const keyframes = mapRecords(volume.keyframes, (key) => ({ ...key, value: toDecibels(key.value) }));
  return { ...animations, channels: { ...animations.channels, volume: { ...volume, keyframes } } };
}

/** Volume counts in decibels, not as a factor. */
export class V17toV18Migration extends RecordMigration {
  readonly from = 17;
  readonly to = 18;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapElements(project, (element) => {
      if (element.type !== 'audio' && element.type !== 'video') return element;
      const converted = { ...element, volume: toDecibels(element.volume) };
      return 'animations' in element
        ? { ...converted, animations: convertVolumeKeyframes(element.animations) }
        : converted;
    });
  }
}
