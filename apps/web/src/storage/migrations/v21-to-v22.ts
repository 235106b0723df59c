import { parseColorToLinearRgba } from '../../model/animation/colors.ts';
import { RecordMigration } from './migration.ts';
import { isFiniteNumber, isRecord, isText, type StoredRecord, without } from './record.ts';
import { mapElements } from './walk.ts';

interface Key {
  readonly id: string;
  readonly time: number;
  readonly value: unknown;
  readonly interpolation: unknown;
}

type Numbers = Readonly<Record<string, number>>;

function readKeys({ keyframes }: StoredRecord): Key[] {
  if (!Array.isArray(keyframes)) return [];
  return keyframes
    .filter(isRecord)
    .flatMap(({ id, time, value, interpolation }) =>
      isText(id) && isFiniteNumber(time) ? { id, time, value, interpolation } : [],
    );
}

const channelId = (path: string, component: string) => `${path}:${component}`;

function bind(path: string, kind: string, channels: StoredRecord, extra: StoredRecord = {}) {
  const components = Object.keys(channels).map((key) => ({ key, channelId: channelId(path, key) }));
  return {
    binding: { path, kind, ...extra, components },
    channels: Object.entries(channels).map(([key, channel]) => [channelId(path, key), channel] as const),
  };
}

/** One scalar channel for each component of the values; a value that cannot be read drops its key. */
function splitIntoScalars(
  keys: readonly Key[],
  components: readonly string[],
  read: (value: unknown) => Numbers | null,
) {
  const readable = keys.flatMap((key) => {
    const numbers = read(key.value);
    return numbers ? { key, numbers } : [];
  });
  if (readable.length === 0) return null;
  const channelOf = (component: string) => ({
    kind: 'scalar',
    keys: readable.map(({ key: { id, time, interpolation }, numbers }) => ({
      id,
      time,
      value: numbers[component],
      segmentToNext: interpolation === 'hold' ? 'step' : 'linear',
      tangentMode: 'flat',
    })),
  });
  return Object.fromEntries(components.map((component) => [component, channelOf(component)]));
}

/** How each kind of value becomes a binding and its channels; null when no key can be kept. */
const KINDS: Readonly<
  Record<string, (path: string, keys: readonly Key[]) => ReturnType<typeof bind> | null>
> = {
  number(path, keys) {
    const channels = splitIntoScalars(keys, ['value'], (value) => (isFiniteNumber(value) ? { value } : null));
    return channels && bind(path, 'number', channels);
  },
  discrete(path, keys) {
    const kept = keys
      .filter(({ value }) => isText(value) || typeof value === 'boolean')
      .map(({ id, time, value }) => ({ id, time, value }));
    return kept.length > 0 ? bind(path, 'discrete', { value: { kind: 'discrete', keys: kept } }) : null;
  },
  vector(path, keys) {
    const channels = splitIntoScalars(keys, ['x', 'y'], (value) =>
      isRecord(value) && isFiniteNumber(value.x) && isFiniteNumber(value.y)
        ? { x: value.x, y: value.y }
        : null,
    );
    return channels && bind(path, 'vector2', channels);
  },
  color(path, keys) {
    const channels = splitIntoScalars(keys, ['r', 'g', 'b', 'a'], (value) => {
      const color = isText(value) ? parseColorToLinearRgba({ color: value }) : null;
      return color && { ...color };
    });
    return channels && bind(path, 'color', channels, { colorSpace: 'srgb-linear' });
  },
};

function convertAnimations(animations: StoredRecord) {
  const { channels } = animations;
  const bound = Object.entries(isRecord(channels) ? channels : {}).flatMap(([path, channel]) => {
    if (!isRecord(channel) || !isText(channel.valueKind)) return [];
    return KINDS[channel.valueKind]?.(path, readKeys(channel)) ?? [];
  });
  return bound.length === 0
    ? null
    : {
        bindings: Object.fromEntries(bound.map(({ binding }) => [binding.path, binding])),
        channels: Object.fromEntries(bound.flatMap((one) => one.channels)),
      };
}

/** Keyframes of vectors and colours become one channel of numbers for each component. */
export class V21toV22Migration extends RecordMigration {
  readonly from = 21;
  readonly to = 22;

  protected upgrade(project: StoredRecord): StoredRecord {
    return mapElements(project, (element) => {
      if (!isRecord(element.animations) || isRecord(element.animations.bindings)) return element;
      const animations = convertAnimations(element.animations);
      return animations ? { ...element, animations } : without(element, 'animations');
    });
  }
}
