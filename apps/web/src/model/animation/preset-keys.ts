/**
 * A preset on a clip is ordinary keys, marked by their ids. A clip carries at most one preset of each kind.
 *
 *     tavo-anim-in-2-zoom-in       kind, place in the preset, preset
 */
import type { TrackElement } from '../elements/types.ts';
import { roundMediaTime } from '../time/media-time.ts';
import type { MediaTime } from '../time/types.ts';
import { getChannelsFromData } from './channels.ts';
import { removeNamedKeys, writeNamedKeys } from './named-keys.ts';
import type { AnimationPreset, PresetKind, PresetValue } from './presets.ts';
import type { ElementAnimations } from './types.ts';

const presetKeyframeId = (input: { kind: PresetKind; index: number; presetId: string }) =>
  `tavo-anim-${input.kind}-${input.index}-${input.presetId}` as const;

/** Of any kind, unless one is named. */
export const isPresetKeyframeId = ({ id, kind }: { id: string; kind?: PresetKind }): boolean =>
  id.startsWith(kind ? `tavo-anim-${kind}-` : 'tavo-anim-');

/** Null also for the keys of older projects, which name no preset. */
const presetIdFromKeyframeId = ({ id }: { id: string }): string | null =>
  /^tavo-anim-(?:in|out|loop)-\d+-(.+)$/.exec(id)?.[1] ?? null;

export const stripPresetKeyframes = (input: {
  animations: ElementAnimations | undefined;
  kind?: PresetKind;
}): ElementAnimations | undefined =>
  removeNamedKeys({ ...input, isNamed: (id) => isPresetKeyframeId({ id, kind: input.kind }) });

/** The keys that the clip's preset of a kind has written. */
export const getPresetKeys = (input: {
  animations?: ElementAnimations;
  kind: PresetKind;
}): { readonly id: string; readonly time: MediaTime }[] =>
  Object.values(input.animations ?? {})
    .flatMap((data) => getChannelsFromData({ data }))
    .flatMap(({ keys }) => keys.filter(({ id }) => isPresetKeyframeId({ id, kind: input.kind })));

/** The kinds of which the clip has a preset, each with the preset's id if its keys name one. */
export function appliedPresets(input: {
  element: Pick<TrackElement, 'animations'>;
}): Map<PresetKind, string | null> {
  const applied = new Map<PresetKind, string | null>();
  for (const kind of ['in', 'out', 'loop'] as const) {
    const ids = getPresetKeys({ animations: input.element.animations, kind }).map(presetIdFromKeyframeId);
    if (ids.length > 0) applied.set(kind, ids.find((id) => id !== null) ?? null);
  }
  return applied;
}

interface Canvas {
  readonly canvasWidth: number;
  readonly canvasHeight: number;
}

function resolvePresetValue({ value, canvasWidth, canvasHeight }: Canvas & { value: PresetValue }): number {
  if (typeof value === 'number') return value;
  return 'ofCanvasWidth' in value ? value.ofCanvasWidth * canvasWidth : value.ofCanvasHeight * canvasHeight;
}

export interface PresetApplication extends Canvas {
  readonly preset: AnimationPreset;
  /** How long an entrance or exit lasts, if the clip is that long. */
  readonly span: MediaTime;
}

/** The clip's keys with this preset in place of any other of its kind. */
export function applyPreset(
  input: PresetApplication & { element: TrackElement },
): ElementAnimations | undefined {
  const { element, preset } = input;
  const { id: presetId, kind } = preset;
  const { duration } = element;
  const span = kind === 'loop' ? duration : Math.max(0, Math.min(input.span, duration));
  const timeAt = (at: number) =>
    kind === 'out'
      ? duration - roundMediaTime({ time: span * (1 - at) })
      : roundMediaTime({ time: span * at });
  return writeNamedKeys({
    element: { ...element, animations: stripPresetKeyframes({ animations: element.animations, kind }) },
    keys: preset.keyframes.map(({ propertyPath, at, value }, index) => ({
      keyframeId: presetKeyframeId({ kind, index, presetId }),
      propertyPath,
      time: timeAt(at),
      value: resolvePresetValue({ ...input, value }),
      // What runs across the canvas does so wherever the clip stands.
      isFixed: kind === 'loop' && typeof value !== 'number',
    })),
  });
}
