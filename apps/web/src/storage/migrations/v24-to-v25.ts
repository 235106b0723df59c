import { RecordMigration } from './migration.ts';
import { isRecord, type StoredRecord, without } from './record.ts';
import { mapElements } from './walk.ts';

const OLD_PATH = 'transform.position';

function splitPosition(
  animations: StoredRecord,
  bindings: StoredRecord,
  channels: StoredRecord,
): StoredRecord {
  const axes = [
    { path: 'transform.positionX', old: `${OLD_PATH}:x` },
    { path: 'transform.positionY', old: `${OLD_PATH}:y` },
  ];
  const newBindings = axes.map(({ path }) => [
    path,
    { path, kind: 'number', components: [{ key: 'value', channelId: `${path}:value` }] },
  ]);
  const newChannels = axes.flatMap(({ path, old }) =>
    isRecord(channels[old]) ? [[`${path}:value`, channels[old]]] : [],
  );
  return {
    ...animations,
    bindings: { ...without(bindings, OLD_PATH), ...Object.fromEntries(newBindings) },
    channels: { ...without(channels, ...axes.map(({ old }) => old)), ...Object.fromEntries(newChannels) },
  };
}

/** The axes of a position have their own keyframes again. */
export class V24toV25Migration extends RecordMigration {
  readonly from = 24;
  readonly to = 25;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapElements(project, (element) => {
      const { animations } = element;
      if (!isRecord(animations)) return element;
      const { bindings, channels } = animations;
      if (!isRecord(bindings) || !isRecord(channels)) return element;
      const binding = bindings[OLD_PATH];
      if (!isRecord(binding) || binding.kind !== 'vector2') return element;
      return { ...element, animations: splitPosition(animations, bindings, channels) };
    });
  }
}
