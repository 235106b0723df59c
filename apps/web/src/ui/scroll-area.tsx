/*
 * A div with native scrolling once its content overflows.
 */
import type { ComponentProps } from 'react';
import { cn } from '../lib/cn.ts';

export const ScrollArea = ({ className, ...props }: ComponentProps<'div'>) => (
  <div className={cn('overflow-auto', className)} {...props} />
);
