/*
 * Replaces the single scale of an element by one for each axis, both in its transform and in its
 * keyframes. A scale of 1.5 becomes scaleX 1.5 and scaleY 1.5, so the picture looks the same.
 */
import { RecordMigration } from './migration.ts';
import { isRecord, type StoredRecord, without } from './record.ts';
import { mapElements } from './walk.ts';

function splitScaleKeyframes(animations: unknown): unknown {
  if (!isRecord(animations) || !isRecord(animations.channels)) return animations;
  const scale = animations.channels['transform.scale'];
  if (!isRecord(scale) || !Array.isArray(scale.keyframes)) return animations;
  // Each axis gets a deep copy, so that changing a key of one does not change the other.
  const copy = () => ({ ...scale, keyframes: structuredClone(scale.keyframes) });
  return {
    ...animations,
    channels: {
      ...without(animations.channels, 'transform.scale'),
      'transform.scaleX': copy(),
      'transform.scaleY': copy(),
    },
  };
}

/** Width and height scale apart. */
export class V10toV11Migration extends RecordMigration {
  readonly from = 10;
  readonly to = 11;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapElements(project, (element) => {
      const { transform } = element;
      // Without a numeric scale the whole element stays as it is, its scale keyframes included.
      if (!isRecord(transform) || typeof transform.scale !== 'number') return element;
      const converted = {
        ...element,
        transform: { ...without(transform, 'scale'), scaleX: transform.scale, scaleY: transform.scale },
      };
      // The check keeps elements without animations from getting an empty field of that name.
      return 'animations' in element
        ? { ...converted, animations: splitScaleKeyframes(element.animations) }
        : converted;
    });
  }
}
