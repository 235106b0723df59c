/*
 * Builds the one list of values shared by video, image, text, sticker and graphic clips:
 * transform, mosaic, colour grade, chroma key, crop, opacity and blending. Helpers produce the
 * common shapes of definition, and the colour grade is spread in as a block after the mosaic.
 * Array order is what the panel follows.
 */
import { BLEND_MODE_OPTIONS } from '../elements/blend-modes.ts';
import { DEFAULTS, MIN_TRANSFORM_SCALE } from '../elements/defaults.ts';
import { CORVELA_PARAM_DEFS } from './color-params.ts';
import type { ParamDefinition } from './types.ts';

/** Far enough outside any canvas. */
export const MIN_POSITION = -100_000;

const { transform, opacity, blendMode } = DEFAULTS.element;

/**
 * A fraction from 0 to `max`. The crop passes 0.45, so two opposite sides take at most 0.9
 * together and a tenth of the picture remains.
 */
const share = (key: string, label: string, defaultValue: number, max = 1): ParamDefinition => ({
  key,
  label,
  type: 'number',
  default: defaultValue,
  min: 0,
  max,
  step: 0.01,
});
/**
 * Has no `max`, so only the lower end is bounded.
 */
const position = (key: string, label: string, defaultValue: number): ParamDefinition => ({
  key,
  label,
  type: 'number',
  default: defaultValue,
  min: MIN_POSITION,
  step: 1,
});
/**
 * The lower limit is shared with the other code that uses `MIN_TRANSFORM_SCALE`; there is no upper
 * one.
 */
const scale = (key: string, label: string, defaultValue: number): ParamDefinition => ({
  key,
  label,
  type: 'number',
  default: defaultValue,
  min: MIN_TRANSFORM_SCALE,
  step: 0.01,
});
/**
 * Does not set `keyframable: false`, so unlike the switches of the colour grade these can be
 * keyframed.
 */
const toggle = (key: string, label: string): ParamDefinition => ({
  key,
  label,
  type: 'boolean',
  default: false,
});

/** Of everything that is drawn. Mosaic and crop are shares of the picture's size. */
export const VISUAL_PARAMS: readonly ParamDefinition[] = [
  position('transform.positionX', '위치 X', transform.position.x),
  position('transform.positionY', '위치 Y', transform.position.y),
  scale('transform.scaleX', '크기 X', transform.scaleX),
  scale('transform.scaleY', '크기 Y', transform.scaleY),
  toggle('mosaic.enabled', '모자이크'),
  share('mosaic.x', '모자이크 X', 0.25),
  share('mosaic.y', '모자이크 Y', 0.25),
  share('mosaic.width', '모자이크 너비', 0.5),
  share('mosaic.height', '모자이크 높이', 0.5),
  {
    key: 'mosaic.blockSize',
    label: '모자이크 칸 크기',
    type: 'number',
    default: 16,
    min: 2,
    max: 128,
    step: 1,
  },
  ...CORVELA_PARAM_DEFS,
  toggle('chroma.enabled', '크로마키(배경 제거)'),
  { key: 'chroma.color', label: '지울 색', type: 'color', default: '#10be70' },
  share('chroma.similarity', '허용 범위', 0.25),
  share('chroma.smoothness', '경계 부드럽게', 0.08),
  share('chroma.spill', '초록기 빼기', 0.5),
  share('crop.top', '자르기 위', 0, 0.45),
  share('crop.bottom', '자르기 아래', 0, 0.45),
  share('crop.left', '자르기 왼쪽', 0, 0.45),
  share('crop.right', '자르기 오른쪽', 0, 0.45),
  toggle('transform.flipX', '좌우 반전'),
  toggle('transform.flipY', '상하 반전'),
  {
    key: 'transform.rotate',
    label: '회전',
    type: 'number',
    default: transform.rotate,
    min: -360,
    max: 360,
    step: 1,
  },
  share('opacity', '불투명도', opacity),
  {
    key: 'blendMode',
    label: '혼합 모드',
    type: 'select',
    default: blendMode,
    keyframable: false,
    options: BLEND_MODE_OPTIONS,
  },
];

/**
 * Picked from the list by prefix, so a new "chroma." value joins by itself. Now these are enabled,
 * color, similarity, smoothness and spill, in that order.
 */
export const CHROMA_PARAM_KEYS = VISUAL_PARAMS.map(({ key }) => key).filter((key) =>
  key.startsWith('chroma.'),
);
