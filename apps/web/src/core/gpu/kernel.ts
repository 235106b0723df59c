/** Half a Gaussian bell as the blur shader reads it. */
export interface Kernel {
  readonly centre: number;
  readonly pairs: number;
  /** Distance and weight, one after the other. */
  readonly values: Float32Array;
}

const MOST_PAIRS = 8;

/** The GPU mixes two neighbouring pixels for free when it reads between them, so one read stands for two weights. */
export function blurKernel(sigma: number): Kernel {
  const pairs = Math.min(MOST_PAIRS, Math.ceil((sigma * 3) / 2));
  const bell = Array.from({ length: 2 * pairs + 1 }, (_, distance) =>
    Math.exp(-(distance ** 2) / (2 * sigma ** 2)),
  );
  const sum = bell.reduce((total, weight) => total + 2 * weight, 0) - 1;
  const values = new Float32Array(2 * MOST_PAIRS);
  for (let pair = 0; pair < pairs; pair++) {
    const near = 2 * pair + 1;
    const [first = 0, second = 0] = bell.slice(near, near + 2);
    values.set([near + second / (first + second), (first + second) / sum], 2 * pair);
  }
  return { centre: 1 / sum, pairs, values };
}
