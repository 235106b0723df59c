/** Changes to an element's keyframes: each gives back a new record, or the same one when there is nothing to do. */
import { generateUUID } from '../../lib/uuid.ts';
import type { ParamValue } from '../params/types.ts';
import type { MediaTime } from '../time/types.ts';
import {
  getChannelEntriesFromData,
  getChannelsFromData,
  getSegmentForInterpolation,
  hasKeys,
  isAnimationStorageKey,
  isLeafChannelData,
  isScalarChannel,
  normalizeChannel,
  normalizeDiscreteChannel,
  normalizeScalarChannel,
} from './channels.ts';
import { isNamedKey } from './key-names.ts';
import type {
  ChannelComponent,
  ChannelData,
  ChannelLayout,
  DiscreteChannel,
  DiscreteKeyframe,
  ElementAnimations,
  KeyframeCurvePatch,
  KeyframeInterpolation,
  LeafChannel,
  PropertyPath,
  ScalarChannel,
  ScalarKeyframe,
} from './types.ts';

type Animations = ElementAnimations | undefined;
export type Key = ScalarKeyframe | DiscreteKeyframe;

/** Keeps what holds keys; an element with nothing animated has no record at all. */
export function pruneAnimations(
  entries: Iterable<readonly [PropertyPath, ChannelData | undefined]>,
): Animations {
  const kept = [...entries].filter(([key, data]) => isAnimationStorageKey({ key }) && hasKeys(data));
  return kept.length > 0 ? (Object.fromEntries(kept) as ElementAnimations) : undefined;
}

const withData = (animations: Animations, path: PropertyPath, data: ChannelData | undefined): Animations =>
  pruneAnimations(Object.entries({ ...animations, [path]: data }));

export function getComponentChannel(
  data: ChannelData | undefined,
  component: string,
): LeafChannel | undefined {
  return getChannelEntriesFromData({ data }).find(([key]) => key === component)?.[1];
}

/** The component "value" is the whole of a path's data; the others stand side by side. */
export function withComponentChannel(
  data: ChannelData | undefined,
  component: string,
  channel: LeafChannel | undefined,
): ChannelData | undefined {
  if (component === 'value') return channel;
  const channels: Record<string, LeafChannel> = isLeafChannelData(data) ? {} : { ...data };
  if (channel?.keys.length) channels[component] = channel;
  else delete channels[component];
  return Object.keys(channels).length > 0 ? channels : undefined;
}

/** A key of the id, else the key at the time, takes the new value; without either there is a new key. */
function withKey<Kind extends Key>(
  keys: readonly Kind[],
  target: { id: string; time: MediaTime },
  build: (old: Kind | undefined) => Kind,
): Kind[] {
  const old = keys.find(({ id }) => id === target.id) ?? keys.find(({ time }) => time === target.time);
  const key = { ...build(old), id: old?.id ?? target.id, time: target.time };
  return old ? keys.map((one) => (one === old ? key : one)) : [...keys, key];
}

function upsertDiscreteKey(
  old: LeafChannel | undefined,
  target: { id: string; time: MediaTime },
  value: string | boolean,
): DiscreteChannel {
  const keys = old && !isScalarChannel(old) ? old.keys : [];
  return normalizeDiscreteChannel({ channel: { keys: withKey(keys, target, () => ({ ...target, value })) } });
}

function upsertScalarKey(
  old: LeafChannel | undefined,
  target: { id: string; time: MediaTime },
  change: { value: number; component: ChannelComponent; interpolation: KeyframeInterpolation | undefined },
): ScalarChannel {
  const { value, component, interpolation } = change;
  const channel: ScalarChannel =
    old && isScalarChannel(old) ? normalizeScalarChannel({ channel: old }) : { keys: [] };
  const keys = withKey<ScalarKeyframe>(channel.keys, target, (key) => ({
    ...target,
    tangentMode: 'flat',
    ...key,
    value,
    segmentToNext:
      key && !interpolation
        ? key.segmentToNext
        : getSegmentForInterpolation(interpolation ?? component.defaultInterpolation),
  }));
  return normalizeScalarChannel({ channel: { ...channel, keys } });
}

function decomposeValue(
  layout: ChannelLayout,
  value: ParamValue,
): Readonly<Record<string, ParamValue>> | null {
  if (layout.kind === 'leaf') return { [layout.component.key]: value };
  return typeof value === 'string' ? layout.decompose(value) : null;
}

/** Sets one key on every channel of the path; they share its id. */
export function upsertPathKeyframe(input: {
  animations: Animations;
  propertyPath: PropertyPath;
  time: MediaTime;
  value: ParamValue;
  interpolation?: KeyframeInterpolation;
  keyframeId?: string;
  channelLayout: ChannelLayout;
  coerceValue: (input: { value: ParamValue }) => ParamValue | null;
}): Animations {
  const { animations, propertyPath, time, interpolation, keyframeId, channelLayout } = input;
  const coerced = input.coerceValue({ value: input.value });
  const values = coerced === null ? null : decomposeValue(channelLayout, coerced);
  if (!values) return animations;

  const data = animations?.[propertyPath];
  const components = channelLayout.kind === 'leaf' ? [channelLayout.component] : channelLayout.components;
  const keys: readonly Key[] = getComponentChannel(data, components[0]?.key ?? 'value')?.keys ?? [];
  const found = keys.find(({ id }) => id === keyframeId) ?? keys.find((key) => key.time === time);
  const target = { id: found?.id ?? keyframeId ?? generateUUID(), time };

  const updated = components.reduce((result, component) => {
    const value = values[component.key];
    const old = getComponentChannel(data, component.key);
    if (component.valueKind === 'scalar') {
      if (typeof value !== 'number') return result;
      const channel = upsertScalarKey(old, target, { value, component, interpolation });
      return withComponentChannel(result, component.key, channel);
    }
    if (value === undefined || typeof value === 'number') return result;
    return withComponentChannel(result, component.key, upsertDiscreteKey(old, target, value));
  }, data);
  return withData(animations, propertyPath, updated);
}

export const setChannel = (input: {
  animations: Animations;
  propertyPath: PropertyPath;
  channel: LeafChannel | undefined;
}): Animations =>
  withData(
    input.animations,
    input.propertyPath,
    input.channel && normalizeChannel({ channel: input.channel }),
  );

export function updateScalarKeyframeCurve(input: {
  animations: Animations;
  propertyPath: PropertyPath;
  componentKey: string;
  keyframeId: string;
  patch: KeyframeCurvePatch;
}): Animations {
  const { animations, propertyPath, componentKey, keyframeId, patch } = input;
  const data = animations?.[propertyPath];
  const channel = getComponentChannel(data, componentKey);
  if (!channel || !isScalarChannel(channel) || !channel.keys.some(({ id }) => id === keyframeId)) {
    return animations;
  }
  const { leftHandle, rightHandle } = patch;
  const keys = channel.keys.map((key) =>
    key.id === keyframeId
      ? {
          ...key,
          leftHandle: leftHandle === undefined ? key.leftHandle : (leftHandle ?? undefined),
          rightHandle: rightHandle === undefined ? key.rightHandle : (rightHandle ?? undefined),
          segmentToNext: patch.segmentToNext ?? key.segmentToNext,
          tangentMode: patch.tangentMode ?? key.tangentMode,
        }
      : key,
  );
  const updated = normalizeScalarChannel({ channel: { ...channel, keys } });
  return withData(animations, propertyPath, withComponentChannel(data, componentKey, updated));
}

export type KeyChange = (key: Key, index: number, keys: readonly Key[]) => Key | readonly Key[];

/** The same data with its keys changed, on every channel; `change` must keep to the kind of the key. */
export const mapKeys = (data: ChannelData | undefined, change: KeyChange): ChannelData | undefined =>
  getChannelEntriesFromData({ data }).reduce((result, [component, channel]) => {
    const old: readonly Key[] = channel.keys;
    const keys = old.flatMap(change);
    if (keys.length === old.length && keys.every((key, index) => key === old[index])) return result;
    const changed = normalizeChannel({ channel: { ...channel, keys } as LeafChannel });
    return withComponentChannel(result, component, changed);
  }, data);

/** What is animated, changed value by value; the same record when nothing is. */
export function mapAnimations(
  animations: Animations,
  change: (data: ChannelData, path: PropertyPath) => ChannelData | undefined,
): Animations {
  const entries = Object.entries(animations ?? {}).map(([path, data]) => [path, change(data, path)] as const);
  return entries.every(([path, data]) => data === animations?.[path]) ? animations : pruneAnimations(entries);
}

export const mapAnimationKeys = (animations: ElementAnimations, change: KeyChange): Animations =>
  mapAnimations(animations, (data) => mapKeys(data, change));

function changeKey(
  input: { animations: Animations; propertyPath: PropertyPath; keyframeId: string },
  change: (key: Key) => Key | readonly Key[],
): Animations {
  const { animations, propertyPath, keyframeId } = input;
  const data = animations?.[propertyPath];
  const changed = mapKeys(data, (key) => (key.id === keyframeId ? change(key) : key));
  return changed === data ? animations : withData(animations, propertyPath, changed);
}

/** A key that meets another one stays beside it. */
export const retimeElementKeyframe = (input: {
  animations: Animations;
  propertyPath: PropertyPath;
  keyframeId: string;
  time: MediaTime;
}): Animations => changeKey(input, (key) => ({ ...key, time: input.time }));

export const removeElementKeyframe = (input: {
  animations: Animations;
  propertyPath: PropertyPath;
  keyframeId: string;
}): Animations => changeKey(input, () => []);

/**
 * A copy; with new ids the channels of one colour key still share theirs, and presets and fades keep the ones by
 * which they are found again.
 */
export function cloneAnimations(input: {
  animations: Animations;
  shouldRegenerateKeyframeIds?: boolean;
}): Animations {
  const { animations, shouldRegenerateKeyframeIds = false } = input;
  const getCopiedId = (key: Key) =>
    shouldRegenerateKeyframeIds && !isNamedKey(key) ? generateUUID() : key.id;
  const entries = Object.entries(animations ?? {}).map(([path, data]) => {
    const firstKeys: readonly Key[] = getChannelsFromData({ data })[0]?.keys ?? [];
    const ids = new Map(firstKeys.map((key) => [key.id, getCopiedId(key)]));
    return [path, mapKeys(data, (key) => ({ ...key, id: ids.get(key.id) ?? key.id }))] as const;
  });
  return pruneAnimations(entries);
}
