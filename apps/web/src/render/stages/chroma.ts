import { editPixels, loops } from '../../core/pixel-block.ts';
import { clamp01, readNumber } from '../../lib/numbers.ts';
import { hexToRgb } from '../../model/color/rgb.ts';
import type { ElementParams } from '../../model/params/types.ts';
import type { Band, PictureStage } from './stage.ts';

/** The key from 0 to 255, the others from 0 to 1. */
interface Chroma {
  readonly keyR: number;
  readonly keyG: number;
  readonly keyB: number;
  readonly similarity: number;
  readonly smoothness: number;
  readonly spill: number;
}

function readChromaFromParams({ params }: { params: ElementParams }): Chroma | undefined {
  if (params['chroma.enabled'] !== true) return undefined;
  const [keyR = 16, keyG = 190, keyB = 112] =
    hexToRgb(params['chroma.color'])?.map((value) => Math.round(255 * value)) ?? [];
  return {
    keyR,
    keyG,
    keyB,
    similarity: clamp01(readNumber(params['chroma.similarity'], 0.25)),
    smoothness: clamp01(readNumber(params['chroma.smoothness'], 0.08)),
    spill: clamp01(readNumber(params['chroma.spill'], 0.5)),
  };
}

function applyChroma({ data }: Pick<Band, 'data'>, chroma: Chroma): void {
  const { keyR, keyG, keyB, similarity, smoothness, spill } = chroma;
  editPixels(data, ({ pixels, count }) =>
    loops.keyOut(pixels, count, keyR, keyG, keyB, similarity, smoothness, spill),
  );
}

export const chromaStage: PictureStage<Chroma> = {
  read: readChromaFromParams,
  steps: (chroma) => [chroma],
  apply: applyChroma,
  makesTransparent: () => true,
};
