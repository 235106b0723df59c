/** The most that the blur shader reads to each side. */
const MOST = 7;

/** Half a bell: the weights from the centre outwards, which with both sides add up to 1. */
export function blurKernel(sigma: number): number[] {
  const radius = Math.min(MOST, Math.ceil(sigma * 2.7));
  const bell = Array.from({ length: radius + 1 }, (_, distance) =>
    Math.exp(-(distance ** 2) / (2 * sigma ** 2)),
  );
  const sum = bell.reduce((total, weight) => total + 2 * weight, -1);
  return bell.map((weight) => weight / sum);
}
