import { twoDigits } from '../../lib/base/times.ts';

export const WON_PER_CREDIT = 14;

/** "2026-03-07 14:05" in local time. A time that names no zone is shown as it stands. */
export function formatTime(time = ''): string {
  const date = new Date(time);
  if (!/T.*(Z|[+-]\d\d:?\d\d)$/.test(time) || Number.isNaN(date.getTime()))
    return time.slice(0, 16).replace('T', ' ');
  const [month, day, hour, minute] = [
    date.getMonth() + 1,
    date.getDate(),
    date.getHours(),
    date.getMinutes(),
  ].map(twoDigits);
  return `${date.getFullYear()}-${month}-${day} ${hour}:${minute}`;
}

export const grouped = (value: number): string => value.toLocaleString('ko-KR');

export const formatWon = (value: number | null | undefined): string =>
  value === null || value === undefined ? '—' : `${grouped(Number(value))}원`;

/** A whole number, also one that is written as "1,000"; 0 for anything else. */
export const readAmount = (text: string): number =>
  /^[+-]?(\d+|\d{1,3}(,\d{3})+)$/.test(text.trim()) ? Number(text.replaceAll(',', '')) : 0;

export const marginPercent = (margin: number): number =>
  margin > 1 ? Math.round((1 - 1 / margin) * 1000) / 10 : 0;

/** Nothing for what is no percentage below 100. */
export const marginOfPercent = (percent: number): number | undefined =>
  percent >= 0 && percent < 100 ? Math.round(100 / (1 - percent / 100)) / 100 : undefined;

/** The credits for one unit: whole from 1 on, else with two digits that count. */
export function creditPrice(cost: number, rate: number, margin: number, wonPerCredit: number): number {
  if (!(cost > 0 && margin >= 1)) return 0;
  // Rid of the dust of binary fractions as at the service, or a half could round down here and up there.
  const credits = Number(((cost * rate * margin) / wonPerCredit).toPrecision(12));
  return credits >= 1 ? Math.round(credits) : Number(credits.toPrecision(2));
}
