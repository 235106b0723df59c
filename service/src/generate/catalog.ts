/*
 * Lists the sample models, decides which of them this server can offer, and prices and describes
 * them. A model that needs a program is offered only where that program is installed, and both
 * `modelNamed` and `catalogOf` go through that test, so a page isn't shown a model that a job
 * would then be refused.
 */
import { isInstalled } from '../base/programs.ts';
import type { Model, ModelCatalog, NodeType } from '../base/records.ts';
import { refuse } from '../base/refusal.ts';
import { type Price, priceOf, unitCostOf } from '../credits/prices.ts';
import type { Database } from '../store/database.ts';
import { CONTROLS, optionsOf, type Params } from './controls.ts';
import type { SampleModel } from './model.ts';
import { beeps } from './samples/beeps.ts';
import { chat } from './samples/chat.ts';
import { edit } from './samples/edit.ts';
import { image } from './samples/image.ts';
import { tune } from './samples/tune.ts';
import { upscale } from './samples/upscale.ts';
import { video } from './samples/video.ts';
import { vision } from './samples/vision.ts';

/** The first of a modality is its default. */
export const MODELS: readonly SampleModel[] = [chat, vision, image, edit, upscale, video, tune, beeps];

/**
 * Asked afresh on each call, so the answer follows what `isInstalled` says at that moment.
 */
export const offeredModels = (): SampleModel[] =>
  MODELS.filter(({ program }) => !program || isInstalled(program));

/**
 * An unknown id is the caller's mistake and gives 400; a known model whose program is absent gives
 * 503.
 */
export function modelNamed(id: string): SampleModel {
  const model = MODELS.find((one) => one.id === id) ?? refuse(400, '그런 모델은 없어요.');
  if (!offeredModels().includes(model))
    refuse(503, `서버에 ${model.program} 프로그램이 없어 이 모델을 쓸 수 없어요.`);
  return model;
}

/** What a job with these values costs. Before there is a prompt, `chars` stands for its length. */
export function priceOfJob(
  db: Database,
  model: SampleModel,
  params: Params,
  chars = params.prompt?.trim().length ?? 0,
): Price {
  // Defaults are filled in first, so a missing count is priced as the job would run it. An empty
  // prompt counts as 1 character, and a model without `units` as 1 unit.
  return priceOf(db, model, model.units?.({ ...optionsOf(model, params), chars: Math.max(1, chars) }) ?? 1);
}

/**
 * Credits are quoted for a job with default options and a one-character prompt; for models priced
 * by letters `cost_exact` is therefore false.
 */
export function catalogOf(db: Database, modality: NodeType): ModelCatalog {
  const models = offeredModels().filter((model) => model.modality === modality);
  return {
    controls: [...CONTROLS[modality]],
    models: models.map(
      (model): Model => ({
        id: model.id,
        name: model.name,
        capabilities: [...model.takes],
        credits: priceOfJob(db, model, {}).credits,
        cost_exact: !model.pricedByLetters,
        unit_cost_usd: unitCostOf(db, model),
        ...(model.pricedByLetters && { cost_unit: 'char' }),
        ...(model.durations && { duration_snap: [...model.durations] }),
      }),
    ),
  };
}
