import type { EffectDefinition, EffectPass, EffectPassInput } from './types.ts';

/** Up to this deviation one pass each way is smooth; beyond it the blur is built from several. */
const MAX_PASS_SIGMA = 40;
const MAX_PASS_PAIRS = 8;
/** Samples per deviation: wider blurs step over pixels. */
const SAMPLES_PER_SIGMA = 10;

export const intensityToSigma = (input: { intensity: number; resolution: number; reference: number }) =>
  ((input.intensity / 5) * input.resolution) / input.reference;

/** Pairs of a horizontal and a vertical pass; n passes of sigma ÷ √n make one of sigma. */
export function buildGaussianBlurPasses({
  sigmaX,
  sigmaY,
}: {
  sigmaX: number;
  sigmaY: number;
}): EffectPass[] {
  const widest = Math.max(sigmaX, sigmaY);
  if (!(widest >= 0.001)) return [];
  const pairs = Math.min(MAX_PASS_PAIRS, Math.max(1, Math.ceil((widest / MAX_PASS_SIGMA) ** 2)));
  const pass = (sigma: number, direction: readonly number[]): EffectPass => ({
    shader: 'gaussian-blur',
    uniforms: {
      u_sigma: sigma / Math.sqrt(pairs),
      u_step: Math.max(1, sigma / Math.sqrt(pairs) / SAMPLES_PER_SIGMA),
      u_direction: direction,
    },
  });
  const pair = [pass(sigmaX, [1, 0]), pass(sigmaY, [0, 1])];
  return Array.from({ length: pairs }, () => pair).flat();
}

/** One intensity looks the same at every size. */
export function buildIntensityBlurPasses(input: {
  intensity: number;
  width: number;
  height: number;
}): EffectPass[] {
  const { intensity, width, height } = input;
  return buildGaussianBlurPasses({
    sigmaX: intensityToSigma({ intensity, resolution: width, reference: 1920 }),
    sigmaY: intensityToSigma({ intensity, resolution: height, reference: 1080 }),
  });
}

const buildPasses = ({ effectParams, ...size }: EffectPassInput) =>
  buildIntensityBlurPasses({ intensity: Number(effectParams.intensity), ...size });

export const blurEffectDefinition: EffectDefinition = {
  type: 'blur',
  name: '블러',
  keywords: ['blur', 'soft', 'defocus', '흐림'],
  params: [{ key: 'intensity', label: '강도', type: 'number', default: 15, min: 0, max: 100, step: 1 }],
  renderer: { passes: [], buildPasses },
};
