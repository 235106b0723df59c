import type { ElementParams } from '../params/types.ts';

export interface MaskInstance {
  readonly id: string;
  readonly type: string;
  readonly params: ElementParams;
}
