import { AspectRatio as Primitive } from 'radix-ui';

/** A box that keeps `ratio` (width ÷ height). */
export const AspectRatio = Primitive.Root;
