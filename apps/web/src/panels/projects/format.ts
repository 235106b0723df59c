/*
 * Turns dates and lengths into the short texts of cards, rows and the info dialog.
 */
import { formatTimecode, mediaTimeToSeconds } from '../../model/time/media-time.ts';
import type { MediaTime } from '../../model/time/types.ts';

const dates = new Intl.DateTimeFormat('en-US', { month: 'short', day: 'numeric', year: 'numeric' });

export const formatDate = (date: Date): string => dates.format(date);

/** Null for a project without any length yet. */
export function formatDuration(duration: MediaTime): string | null {
  if (!(duration > 0)) return null;
  // Exactly one hour already gets the hours field; 3599 seconds still use MM:SS.
  const isLong = mediaTimeToSeconds({ time: duration }) >= 3600;
  return formatTimecode({ time: duration, format: isLong ? 'HH:MM:SS' : 'MM:SS' }) ?? null;
}
