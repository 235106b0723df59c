/*
 * Defines the input fields of each modality and turns what a client sent into checked values for a
 * model. `checkControls` keeps and checks the model's own controls, `checkParams` adds the
 * required picture and the prompt, and `optionsOf` later fills in the defaults. Checked params
 * hold only what was really given, so defaults are not mixed in before `optionsOf` runs.
 */
import type { ModelControl, NodeType } from '../base/records.ts';
import { refuse } from '../base/refusal.ts';
import type { Options, PictureKey, SampleModel } from './model.ts';

const RATIO: ModelControl = {
  key: 'aspect_ratio',
  type: 'enum',
  label: '비율',
  options: ['9:16', '3:4', '1:1', '4:3', '16:9'],
  default: '1:1',
};
const STYLES = [
  'none',
  'photorealistic',
  'cinematic',
  'watercolor',
  'anime',
  '3D render',
  'digital art',
  'abstract',
  'cyberpunk',
];

/** The pages draw their fields from these, and jobs are checked against them. */
export const CONTROLS: Readonly<Record<NodeType, readonly ModelControl[]>> = {
  text: [{ key: 'images', type: 'images', label: '첨부 이미지', max: 9 }],
  image: [
    { key: 'init_image', type: 'image', label: '바탕 이미지' },
    { key: 'ref_images', type: 'images', label: '참고 이미지', max: 9 },
    RATIO,
    { key: 'count', type: 'int', label: '장수', min: 1, max: 4, default: 1 },
    { key: 'style_preset', type: 'enum', label: '스타일', options: STYLES, default: 'none' },
    { key: 'seed', type: 'int', label: '시드', min: 0, max: 4_294_967_295 },
    { key: 'strength', type: 'float', label: '세기', min: 0, max: 5, default: 2 },
    { key: 'mono', type: 'bool', label: '흑백', default: false },
  ],
  video: [
    { key: 'start_frame', type: 'image', label: '시작 프레임' },
    { key: 'end_frame', type: 'image', label: '끝 프레임' },
    RATIO,
    { key: 'duration', type: 'int', label: '길이', hint: '초', min: 2, max: 5, default: 2 },
  ],
  audio: [{ key: 'duration', type: 'int', label: '길이', hint: '초', min: 1, max: 10, default: 3 }],
};

/**
 * The lowest layer in `optionsOf`: it gives a value to options for which the model has no control
 * or the control has no default, such as `seed`.
 */
const UNSET: Options = {
  prompt: '',
  aspect_ratio: '1:1',
  style_preset: 'none',
  count: 1,
  seed: 0,
  strength: 0,
  mono: false,
  duration: 0,
};

/**
 * A control without `min` or `max` is open on that side. NaN fails both comparisons and so is
 * never in range.
 */
const isInRange = (value: unknown, { min = -Infinity, max = Infinity }: ModelControl) =>
  typeof value === 'number' && value >= min && value <= max;

/**
 * Keyed by control type; `checkControls` refuses a value whose type has no entry.
 */
const FITS: Readonly<Record<string, (value: unknown, control: ModelControl) => boolean>> = {
  enum: (value, { options = [] }) => options.some((option) => option === value),
  int: (value, control) => Number.isInteger(value) && isInRange(value, control),
  float: isInRange,
  bool: (value) => typeof value === 'boolean',
  // Just the type is checked here. Whether the address leads to a readable picture shows when the
  // job is carried out.
  image: (value) => typeof value === 'string',
  // For a list, the range limits its length: with `max: 9`, ten pictures are refused.
  images: (value, control) =>
    Array.isArray(value) && isInRange(value.length, control) && value.every((one) => typeof one === 'string'),
};

export type Params = Partial<Options> & Partial<Record<PictureKey, string | string[]>>;

const takes = (model: SampleModel, key: string) => model.takes.some((one) => one === key);
const controlsOf = (model: SampleModel) => CONTROLS[model.modality].filter(({ key }) => takes(model, key));

/** Of what was sent, the values of the model's controls. One out of range is refused. */
export function checkControls(model: SampleModel, sent: Readonly<Record<string, unknown>>): Params {
  const params: Record<string, unknown> = {};
  // Goes through the controls, not through what was sent, so unknown keys drop out silently.
  for (const control of controlsOf(model)) {
    // Null, a missing key, '' and an empty list all count as not given, and leave the default to
    // apply.
    const given = sent[control.key] ?? '';
    if (given === '' || (Array.isArray(given) && given.length === 0)) continue;
    // Form fields may send numbers as text: '3' becomes 3, and 'abc' becomes NaN, which then
    // doesn't fit.
    const value =
      typeof given === 'string' && ['int', 'float'].includes(control.type) ? Number(given) : given;
    // A model may offer fewer lengths than its control's range: 3 seconds lies within 2 to 5, yet
    // is refused if `durations` lacks it.
    const isOffered = control.key !== 'duration' || (model.durations?.includes(Number(value)) ?? true);
    if (!FITS[control.type]?.(value, control) || !isOffered)
      refuse(400, `'${control.label}' 값이 이 모델이 받는 범위를 벗어났어요.`);
    params[control.key] = value;
  }
  return params;
}

/**
 * Gives a list in each case: nothing becomes [], 'a' becomes ['a'], and a list stays flat.
 */
export const addressesIn = (params: Params, key: PictureKey): string[] => [params[key] ?? []].flat();

export const pictureKeysOf = (model: SampleModel) =>
  controlsOf(model)
    .filter(({ type }) => type.startsWith('image'))
    .map(({ key }) => key as PictureKey);

/** All that a job runs with. */
export function checkParams(model: SampleModel, sent: Readonly<Record<string, unknown>>): Params {
  const params = checkControls(model, sent);
  if (model.requires && !params[model.requires]) refuse(400, '바탕 이미지를 넣어 주세요.');
  // The prompt isn't a control, so `checkControls` has dropped it, and a model that doesn't take
  // one runs without it.
  if (!takes(model, 'prompt')) return params;
  const prompt = sent.prompt ?? '';
  const longest = model.modality === 'text' ? 20_000 : 4000;
  // A picture can stand in for words, but a prompt that isn't text is refused even then.
  if (typeof prompt !== 'string' || (!prompt.trim() && !pictureKeysOf(model).some((key) => params[key])))
    refuse(400, '프롬프트를 적어 주세요.');
  if (prompt.length > longest)
    refuse(400, `프롬프트는 ${longest.toLocaleString('ko-KR')}자까지 쓸 수 있어요.`);
  return { prompt, ...params };
}

export function optionsOf(model: SampleModel, params: Params): Options {
  const defaults = controlsOf(model).flatMap((control) =>
    'default' in control ? [[control.key, control.default]] : [],
  );
  // Later layers win: for a model that takes `strength`, 0 becomes the control's default of 2, and
  // a sent 0.5 replaces that.
  return { ...UNSET, ...Object.fromEntries(defaults), ...params };
}
