import { BLEND_MODES } from '../../core/frame.ts';
import { readNumber } from '../../lib/numbers.ts';
import type { BlendMode } from '../../model/elements/blend-modes.ts';
import type { ElementTransform } from '../../model/elements/transform.ts';
import type { ElementParams } from '../../model/params/types.ts';

export const buildTransformFromParams = ({ params }: { params: ElementParams }): ElementTransform => ({
  scaleX: readNumber(params['transform.scaleX'], 1),
  scaleY: readNumber(params['transform.scaleY'], 1),
  position: {
    x: readNumber(params['transform.positionX'], 0),
    y: readNumber(params['transform.positionY'], 0),
  },
  rotate: readNumber(params['transform.rotate'], 0),
  flipX: params['transform.flipX'] === true,
  flipY: params['transform.flipY'] === true,
});

export const readOpacityFromParams = ({ params }: { params: ElementParams }): number =>
  readNumber(params.opacity, 1);

export const readBlendModeFromParams = ({ params }: { params: ElementParams }): BlendMode =>
  BLEND_MODES.find((mode) => mode === params.blendMode) ?? 'normal';
