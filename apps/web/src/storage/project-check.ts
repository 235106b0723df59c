/** Whether a stored project has the shape that the editor relies on without looking. */
import { isFiniteNumber, isRecord, isText, without } from './migrations/record.ts';

export class DamagedProjectError extends Error {
  constructor(options?: ErrorOptions) {
    super('프로젝트가 손상돼서 열 수 없어요. 저장된 내용은 그대로 남아 있어요.', options);
  }
}

type Check = (value: unknown) => boolean;

const shape = (fields: Readonly<Record<string, Check>>): Check => {
  const checks = Object.entries(fields);
  return (value) => isRecord(value) && checks.every(([name, check]) => check(value[name]));
};
const listOf =
  (check: Check): Check =>
  (value) =>
    Array.isArray(value) && value.every(check);
const optional =
  (check: Check): Check =>
  (value) =>
    value === undefined || value === null || check(value);
const oneOf =
  (...values: readonly unknown[]): Check =>
  (value) =>
    values.includes(value);
const isPositive: Check = (value) => isFiniteNumber(value) && value > 0;
const isTime: Check = Number.isSafeInteger;

const hasKeys = shape({ keys: listOf(shape({ time: isFiniteNumber })) });
/** A channel, or a record of them: all animations of a clip, or the parts of one colour. */
const isAnimation: Check = (value) =>
  isRecord(value) && ('keys' in value ? hasKeys(value) : Object.values(value).every(optional(isAnimation)));

/** Projects of older versions keep their `bindings` and `channels` beside the paths; nothing reads them. */
const areAnimations: Check = (value) =>
  isRecord(value) && isAnimation(without(value, 'bindings', 'channels'));

const attachments = optional(listOf(shape({ type: isText, params: isRecord })));

const isElement = shape({
  id: isText,
  name: optional(isText),
  type: oneOf('video', 'image', 'audio', 'text', 'sticker', 'graphic', 'effect'),
  startTime: isTime,
  duration: isTime,
  trimStart: optional(isFiniteNumber),
  trimEnd: optional(isFiniteNumber),
  params: isRecord,
  animations: optional(areAnimations),
  effects: attachments,
  masks: attachments,
  retime: optional(shape({ rate: isFiniteNumber })),
});

const isTrack = shape({
  id: isText,
  name: optional(isText),
  type: oneOf('video', 'text', 'audio', 'graphic', 'effect'),
  elements: listOf(isElement),
});

const isScene = shape({
  id: isText,
  name: optional(isText),
  tracks: shape({ main: isTrack, overlay: listOf(isTrack), audio: listOf(isTrack) }),
});

const isColor = shape({ type: oneOf('color'), color: isText });
const isBlur = shape({ type: oneOf('blur'), blurIntensity: optional(isFiniteNumber) });

export const isWholeProject = shape({
  scenes: optional(listOf(isScene)),
  settings: shape({
    fps: shape({ numerator: isPositive, denominator: isPositive }),
    canvasSize: shape({ width: isPositive, height: isPositive }),
    background: (value) => isColor(value) || isBlur(value),
  }),
});

export const isViewState = shape({ zoomLevel: isPositive, scrollLeft: isFiniteNumber, playheadTime: isTime });
