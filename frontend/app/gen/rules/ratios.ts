export const ORIENTATIONS = ['세로', '정사각', '가로'] as const;

function ratioOf(option: string): number {
  const [width, height] = option.split(':');
  // A choice such as "auto" has no shape of its own.
  return Number(width) / Number(height) || 1;
}

export const orientationOf = (option: string) => ORIENTATIONS[Math.sign(ratioOf(option) - 1) + 1];

/** The aspect ratios as a track from tall to wide, and where on it the chosen one stands. */
export function ratioTrack(options: readonly string[], value: unknown, preset: unknown) {
  const sorted = options.toSorted((a, b) => ratioOf(a) - ratioOf(b));
  const current = options.find((option) => option === value) ?? String(preset ?? '1:1');
  const last = sorted.length - 1;
  const middle = sorted.includes('1:1') ? sorted.indexOf('1:1') : last >> 1;
  const ratio = ratioOf(current);
  return {
    sorted,
    current,
    position: Math.max(0, sorted.indexOf(current)),
    ticks: last < 0 ? [] : [...new Set([0, middle, last])],
    preview:
      ratio >= 68 / 54
        ? { width: 68, height: Math.round(68 / ratio) }
        : { width: Math.round(54 * ratio), height: 54 },
  };
}

/** The middle one of the sorted options that have the orientation. */
export function typicalRatio(sorted: readonly string[], orientation: string): string | undefined {
  const alike = sorted.filter((option) => orientationOf(option) === orientation);
  return alike[alike.length >> 1];
}
