import { RecordMigration } from './migration.ts';
import { isRecord, isText, type StoredRecord, without } from './record.ts';
import { mapElements } from './walk.ts';

/** The channels that a binding names, without the kind that their keys show anyway. */
function readBinding(binding: unknown, channels: StoredRecord): [string, unknown][] {
  if (!isRecord(binding) || !isText(binding.path) || !Array.isArray(binding.components)) return [];
  const parts = binding.components
    .filter(isRecord)
    .flatMap(({ key, channelId }): [string, StoredRecord][] => {
      const channel = isText(channelId) ? channels[channelId] : undefined;
      return isText(key) && isRecord(channel) ? [[key, without(channel, 'kind')]] : [];
    });
  const [first] = parts;
  if (!first) return [];
  const isLeaf = parts.length === 1 && first[0] === 'value';
  return [[binding.path, isLeaf ? first[1] : Object.fromEntries(parts)]];
}

/** Keyframes are found by the path of their value. */
export class V29toV30Migration extends RecordMigration {
  readonly from = 29;
  readonly to = 30;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapElements(project, (element) => {
      const { animations } = element;
      if (!isRecord(animations)) return element;
      const { bindings, channels } = animations;
      if (!isRecord(bindings) || !isRecord(channels)) return element;
      const paths = Object.values(bindings).flatMap((binding) => readBinding(binding, channels));
      return { ...element, animations: { ...animations, ...Object.fromEntries(paths) } };
    });
  }
}
