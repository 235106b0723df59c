import { chromaStage } from './chroma.ts';
import { colorStage } from './color.ts';
import { effectsStage } from './effects/clip-effects.ts';
import { mosaicStage } from './mosaic.ts';
import type { PictureStage } from './stage.ts';

/** In the order in which they are run, after the crop. */
const STAGES = { mosaic: mosaicStage, color: colorStage, chroma: chromaStage, effects: effectsStage };

export type StageName = keyof typeof STAGES;

export const STAGE_NAMES = Object.keys(STAGES) as StageName[];

/** What a stage has made goes back to the same stage. */
export interface Step {
  readonly stage: StageName;
  readonly data: unknown;
}

export const getStage = (name: StageName): PictureStage<unknown> => STAGES[name];
