/** What a model takes, and what becomes of the options' values. */
import type { Model, ModelControl } from '../../../lib/api/index.ts';

/** Values by the key of their control. */
export type Params = Readonly<Record<string, unknown>>;

export interface Settings {
  controls: readonly ModelControl[];
  model: Model | undefined;
  params: Params;
}

const PICTURE_SLOTS = ['init_image', 'start_frame', 'end_frame', 'ref_images'];

export const accepts = (model: Model | undefined, key: string): boolean =>
  model?.capabilities.includes(key) ?? false;

/** A model that takes references is sent no `init_image` beside them. */
const isSent = (model: Model | undefined, key: string): boolean =>
  accepts(model, key) && !(key === 'init_image' && accepts(model, 'ref_images'));

export const takesPrompt = (model: Model | undefined): boolean => !model || accepts(model, 'prompt');

/** The shared control with the model's own changes laid over it. */
export function effectiveControl({ controls, model }: Omit<Settings, 'params'>, key: string) {
  const shared = controls.find((control) => control.key === key);
  return shared && { ...shared, ...model?.ctl?.[key] };
}

const acceptedControls = ({ controls, model }: Settings): ModelControl[] =>
  controls
    .filter(({ key }) => key !== 'prompt' && accepts(model, key))
    .map((control) => ({ ...control, ...model?.ctl?.[control.key] }));

/** The two columns of the options panel. */
export function optionControls(settings: Settings): { pictures: ModelControl[]; others: ModelControl[] } {
  const all = acceptedControls(settings);
  const spare = accepts(settings.model, 'ref_images') && !settings.params.init_image ? 'init_image' : '';
  return {
    pictures: PICTURE_SLOTS.flatMap((key) => all.filter((control) => control.key === key && key !== spare)),
    others: all.filter(({ key }) => !PICTURE_SLOTS.includes(key)),
  };
}

export const paramsWhere = (params: Params, keep: (key: string, value: unknown) => boolean): Params =>
  Object.fromEntries(Object.entries(params).filter(([key, value]) => keep(key, value)));

export const defaultParams = (controls: readonly ModelControl[]): Params =>
  Object.fromEntries(controls.flatMap(({ key, default: value }) => (value == null ? [] : [[key, value]])));

/** The library keeps this in place of a picture that was sent as data, and an order nothing. */
export const isOmitted = (value: unknown): boolean =>
  value === null || (typeof value === 'string' && value.startsWith('<media omitted'));

export const restorableParams = (stored: Params | undefined): Params =>
  paramsWhere(stored ?? {}, (key, value) => key !== 'prompt' && ![value].flat().some(isOmitted));

/** Whether `now` holds something that was neither there `before` nor is one of `others`. */
export const hasNews = (before: Params, now: Params, others: readonly unknown[]): boolean =>
  Object.entries(now).some(([key, value]) =>
    [value].flat().some((one) => ![before[key]].flat().includes(one) && !others.includes(one)),
  );

/** The params without the choices that the model doesn't offer. */
export const offeredParams = (settings: Settings): Params =>
  paramsWhere(settings.params, (key, value) => {
    const control = effectiveControl(settings, key);
    return control?.type !== 'enum' || (control.options ?? []).map(String).includes(String(value));
  });

/** Of the durations that a model allows, the one that counts. */
export const markedDuration = (allowed: readonly number[], value: unknown, preset: unknown) =>
  [value, preset].map(Number).find((seconds) => allowed.includes(seconds)) ?? allowed[0];

/** What a job is sent and priced by, beside the prompt. */
export function sentParams(settings: Settings): Params {
  const { model, params } = settings;
  const values = acceptedControls(settings).map(({ key, default: preset }) => [
    key,
    key === 'duration' && model?.duration_snap?.length
      ? markedDuration(model.duration_snap, params[key], preset)
      : params[key],
  ]);
  return paramsWhere(
    Object.fromEntries(values),
    (key, value) => value != null && value !== '' && isSent(model, key),
  );
}

export const textList = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : [];

/** Makes a result the picture that the next call works on; nothing when the model takes none. */
export function feedPicture(model: Model | undefined, url: string | undefined): Params | undefined {
  if (!url) return undefined;
  if (accepts(model, 'init_image')) return { init_image: url };
  return accepts(model, 'ref_images') ? { ref_images: [url] } : undefined;
}

export const hasSamePictures = (before: Params, now: Params): boolean =>
  PICTURE_SLOTS.every((key) => before[key] === now[key]);

/** Where pictures go that the user brings; nothing when the model takes none. */
export function placePictures(settings: Settings, sources: readonly string[]): Params | undefined {
  const { model, params } = settings;
  if (accepts(model, 'ref_images')) {
    const most = effectiveControl(settings, 'ref_images')?.max ?? 9;
    return { ref_images: [...textList(params.ref_images), ...sources].slice(0, most) };
  }
  if (accepts(model, 'init_image')) return { init_image: sources[0] };
  if (!accepts(model, 'start_frame')) return undefined;
  const endIsNext = params.start_frame && accepts(model, 'end_frame') && !params.end_frame;
  return { [endIsNext ? 'end_frame' : 'start_frame']: sources[0] };
}

/** The params with the pictures where the model is sent them. Where it takes none, they wait for another model. */
export function withPicturesPlaced(settings: Settings): Params {
  const { model, params } = settings;
  const strays = PICTURE_SLOTS.filter((key) => params[key] && !isSent(model, key));
  const kept = paramsWhere(params, (key) => !strays.includes(key));
  const sources = strays.flatMap((key) => textList([params[key]].flat()));
  const placed = sources.length > 0 && placePictures({ ...settings, params: kept }, sources);
  return placed ? { ...kept, ...placed } : params;
}

/** The params without pictures that no longer exist: a job that is sent one fails. */
export const withoutPictures = (params: Params, gone: readonly unknown[]): Params =>
  Object.fromEntries(
    Object.entries(params)
      .filter(([, value]) => !gone.includes(value))
      .map(([key, value]) => [
        key,
        Array.isArray(value) ? value.filter((url) => !gone.includes(url)) : value,
      ]),
  );

/** Empty for a model that names no price. */
export const priceText = ({ credits, cost_exact }: Model): string =>
  credits == null ? '' : `${cost_exact === false ? '약 ' : ''}${credits} 크레딧`;
