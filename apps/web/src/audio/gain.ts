import { clamp } from '../lib/numbers.ts';
import { hasKeyframesForPath, resolveNumberAtTime } from '../model/animation/values.ts';
import { VOLUME_DB_MAX, VOLUME_DB_MIN } from '../model/elements/defaults.ts';
import type { TrackElement } from '../model/elements/types.ts';
import { TICKS_PER_SECOND } from '../model/time/media-time.ts';
import { evalOpacityRamp } from '../model/transitions/evaluate.ts';
import type { TransitionRamp } from '../model/transitions/types.ts';

type Audible = Pick<TrackElement, 'params' | 'animations' | 'duration'>;

/** Local times are seconds from the clip's start. */
interface GainPoint {
  readonly localTime: number;
  readonly gain: number;
}

export const clampDb = (value: number): number =>
  Number.isFinite(value) ? clamp({ value, min: VOLUME_DB_MIN, max: VOLUME_DB_MAX }) : 0;

export function getElementVolume({ element }: { element: Pick<Audible, 'params'> }): number {
  const { volume } = element.params;
  return typeof volume === 'number' ? volume : 0;
}

export const isElementMuted = ({ element }: { element: Pick<Audible, 'params'> }): boolean =>
  element.params.muted === true;

export const hasAnimatedVolume = ({ element }: { element: Pick<Audible, 'animations'> }): boolean =>
  hasKeyframesForPath({ animations: element.animations, propertyPath: 'volume' });

/** The factor on a clip's samples: its volume, silenced by a mute and shaped by a transition. */
export function resolveEffectiveAudioGain(input: {
  element: Audible;
  trackMuted?: boolean;
  localTime: number;
  gainRamp?: TransitionRamp;
}): number {
  const { element, trackMuted = false, localTime, gainRamp } = input;
  if (trackMuted || isElementMuted({ element })) return 0;
  const ticks = Math.round(localTime * TICKS_PER_SECOND);
  const volume = resolveNumberAtTime({
    baseValue: getElementVolume({ element }),
    animations: element.animations,
    propertyPath: 'volume',
    localTime: ticks - (gainRamp?.clipStart ?? 0),
  });
  return 10 ** (clampDb(volume) / 20) * evalOpacityRamp({ ramp: gainRamp, localTime: ticks });
}

/** Gains at the centres of `count` equal parts of the clip, for its drawn waveform. */
export function buildWaveformGainSamples({ element, count }: { element: Audible; count: number }): number[] {
  const seconds = element.duration / TICKS_PER_SECOND;
  return Array.from({ length: count }, (_, index) =>
    resolveEffectiveAudioGain({ element, localTime: ((index + 0.5) / count) * seconds }),
  );
}

/** Points between which the gain runs straight; the last one stands exactly at the end. */
export function buildAudioGainAutomation(input: {
  element: Audible;
  trackMuted?: boolean;
  fromLocalTime: number;
  toLocalTime: number;
  stepSeconds?: number;
  gainRamp?: TransitionRamp;
}): GainPoint[] {
  const { fromLocalTime, toLocalTime, stepSeconds = 0 } = input;
  const step = Number.isFinite(stepSeconds) && stepSeconds > 0 ? stepSeconds : 1 / 60;
  const start = Math.max(0, fromLocalTime);
  const end = Math.max(start, toLocalTime);
  // At its very end a transition no longer applies.
  const last = Math.max(start, end - 1 / TICKS_PER_SECOND);
  const gainAt = (time: number) => resolveEffectiveAudioGain({ ...input, localTime: Math.min(time, last) });
  const points: GainPoint[] = [];
  for (let time = start; time < end; time += step) points.push({ localTime: time, gain: gainAt(time) });
  return [...points, { localTime: end, gain: gainAt(end) }];
}
