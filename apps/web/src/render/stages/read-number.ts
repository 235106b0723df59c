/*
 * Gives a finite number as it is, and the fallback for anything else, even text such as '5'.
 */
import type { ParamValue } from '../../model/params/types.ts';

export const readNumber = (value: ParamValue | undefined, fallback: number): number =>
  Number.isFinite(value) ? Number(value) : fallback;
