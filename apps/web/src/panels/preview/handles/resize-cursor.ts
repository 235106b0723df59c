/** The cursor that resizes along a line at this angle. */
export function getResizeCursor({ angleDeg }: { angleDeg: number }): string {
  const angle = ((angleDeg % 180) + 180) % 180;
  if (angle < 22.5 || angle >= 157.5) return 'ew-resize';
  if (angle < 67.5) return 'nwse-resize';
  return angle < 112.5 ? 'ns-resize' : 'nesw-resize';
}
