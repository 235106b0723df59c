import type { MaskInstance } from '../../model/masks/types.ts';
import type { TransitionWipe } from '../../model/transitions/types.ts';

/** A wipe is drawn as the mask that splits a clip along a line. */
export const buildWipeMask = ({ wipe }: { wipe: TransitionWipe }): MaskInstance => ({
  id: 'tavo-transition-wipe',
  type: 'split',
  params: { feather: 0, strokeColor: '#ffffff', strokeWidth: 0, strokeAlign: 'center', ...wipe },
});
