import type { ComponentProps, CSSProperties, ReactNode } from 'react';
import { cn } from '../../../lib/cn.ts';

/** Colour and height of a clip's visible part, as its track type has them. */
export interface BandLook {
  readonly className: string;
  readonly style: CSSProperties;
  /** Only its colour or picture. */
  readonly isPlain: boolean;
}

export interface ContentProps<Element> {
  element: Element;
  look: BandLook;
}

interface BandProps extends ComponentProps<'div'> {
  look: BandLook;
  /** One line of text, cut off at the clip's end. */
  text: ReactNode;
}

/** What the content of a clip is drawn on. */
export const Band = ({ look, text, className, style, children }: BandProps) => (
  <div
    className={cn(look.className, !look.isPlain && cn('truncate px-2', className))}
    style={{ ...look.style, ...style }}
  >
    {!look.isPlain && (
      <>
        {text}
        {children}
      </>
    )}
  </div>
);
