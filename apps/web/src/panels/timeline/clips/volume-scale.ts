/** Loudness as heights: of the volume line and of the waveform's bars. */
import { clampDb } from '../../../audio/gain.ts';
import { clamp } from '../../../lib/numbers.ts';
import { VOLUME_DB_MAX, VOLUME_DB_MIN } from '../../../model/elements/defaults.ts';
import { TIMELINE_CLIP_NAME_HEIGHT_PX, TIMELINE_TRACK_HEIGHTS_PX } from '../../../model/timeline/layout.ts';

/** Where a sound clip shows both: below its name. */
export const SOUND_PLACE = {
  top: TIMELINE_CLIP_NAME_HEIGHT_PX,
  height: TIMELINE_TRACK_HEIGHTS_PX.audio - TIMELINE_CLIP_NAME_HEIGHT_PX,
} as const;

const toGain = (db: number) => 10 ** (db / 20);
const toDb = (gain: number) => 20 * Math.log10(gain);

const LOWEST = toGain(VOLUME_DB_MIN);
const SPAN = toGain(VOLUME_DB_MAX) - LOWEST;
/** Quieter bars are not drawn. */
const QUIETEST_BAR_DB = -40;

/** Percent from the top. */
export function getLinePosFromDb({ db }: { db: number }): number {
  const share = clamp({ value: (toGain(clampDb(db)) - LOWEST) / SPAN, min: 0, max: 1 });
  return (1 - Math.sqrt(share)) * 100;
}

export function getDbFromLinePos({ percent }: { percent: number }): number {
  const height = 1 - clamp({ value: percent, min: 0, max: 100 }) / 100;
  return clampDb(toDb(LOWEST + height ** 2 * SPAN));
}

/** Of the waveform's height; full scale fills it. */
export function getBarFractionFromOutputAmplitude({ outputAmplitude }: { outputAmplitude: number }): number {
  if (outputAmplitude <= 0) return 0;
  const share = 1 - toDb(outputAmplitude) / QUIETEST_BAR_DB;
  return clamp({ value: share, min: 0, max: 1 }) ** 1.5;
}
