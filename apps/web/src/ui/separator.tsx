/*
 * Draws a one pixel line, horizontal or vertical by Radix's orientation attribute, and marks it
 * decorative so that assistive technology passes over it.
 */
import { Separator as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '../lib/cn.ts';

export const Separator = ({ className, ...props }: ComponentProps<typeof Primitive.Root>) => (
  <Primitive.Root
    decorative
    className={cn(
      'shrink-0 bg-border data-[orientation=horizontal]:h-px data-[orientation=vertical]:h-full data-[orientation=horizontal]:w-full data-[orientation=vertical]:w-px',
      className,
    )}
    {...props}
  />
);
