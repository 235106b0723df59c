import type { ComponentProps } from 'react';
import { cn } from '../../../lib/cn.ts';

/** Colour and height of a clip's visible part, as its track type has them. */
export type BandLook = Pick<ComponentProps<'div'>, 'className' | 'style'>;

export interface ContentProps<Element> {
  element: Element;
  look: BandLook;
}

/** What the content of a clip is drawn on. */
export const Band = ({ look, className, style, ...props }: ComponentProps<'div'> & { look: BandLook }) => (
  <div className={cn(look.className, className)} style={{ ...look.style, ...style }} {...props} />
);
