export const twoDigits = (value: number): string => String(value).padStart(2, '0');

/** Seconds as "0:07", "12:30". */
export const formatElapsed = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${twoDigits(seconds % 60)}`;

/** In local time: "3.7 9:05" within this year, else "2024.12.31"; empty for what is no date. */
export function shortDate(time: string | undefined, now = new Date()): string {
  const date = new Date(time ?? '');
  if (Number.isNaN(date.getTime())) return '';
  const day = `${date.getMonth() + 1}.${date.getDate()}`;
  return date.getFullYear() === now.getFullYear()
    ? `${day} ${date.getHours()}:${twoDigits(date.getMinutes())}`
    : `${date.getFullYear()}.${day}`;
}
