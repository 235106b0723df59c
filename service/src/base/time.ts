export const MINUTE = 60_000;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

/** Now, or so many milliseconds from now, in UTC. Such texts compare as their times do. */
export const stamp = (fromNow = 0): string => new Date(Date.now() + fromNow).toISOString();
