/** A sound that comes out of silence, or ends in it: two keys on its volume. */
import { DEFAULTS, VOLUME_DB_MIN } from '../elements/defaults.ts';
import type { TrackElement } from '../elements/types.ts';
import type { MediaTime } from '../time/types.ts';
import { removeNamedKeys, writeNamedKeys } from './named-keys.ts';
import { getKeyframeById } from './queries.ts';
import type { ElementAnimations } from './types.ts';

export type FadeSide = 'in' | 'out';

export const FADE_PRESET_SECONDS = [0.5, 1, 2];

const propertyPath = 'volume';
const silentId = (side: FadeSide) => `tavo-fade-${side}` as const;
const loudId = (side: FadeSide) => `tavo-fade-${side}-level` as const;

interface Fade {
  readonly element: TrackElement;
  readonly side: FadeSide;
}

export const hasFade = ({ element: { animations }, side }: Fade): boolean =>
  getKeyframeById({ animations, propertyPath, keyframeId: silentId(side) }) !== null;

export const removeFade = ({ element: { animations }, side }: Fade): ElementAnimations | undefined =>
  removeNamedKeys({ animations, isNamed: (id) => id === silentId(side) || id === loudId(side) });

/** The clip's keys with this fade in place of an earlier one of its side, between silence and the clip's volume. */
export function applyFade(input: Fade & { duration: MediaTime }): ElementAnimations | undefined {
  const { element, side } = input;
  const span = Math.min(input.duration, element.duration);
  const [silentAt, loudAt] = side === 'in' ? [0, span] : [element.duration, element.duration - span];
  return writeNamedKeys({
    element: { ...element, animations: removeFade(input) },
    keys: [
      { keyframeId: silentId(side), propertyPath, time: silentAt, value: VOLUME_DB_MIN },
      { keyframeId: loudId(side), propertyPath, time: loudAt, value: DEFAULTS.element.volume },
    ],
  });
}
