/*
 * Shows a rotating icon announced as "Loading"; callers can override the role and label through
 * props.
 */
import { LoaderCircle } from 'lucide-react';
import type { ComponentProps } from 'react';
import { cn } from '../lib/cn.ts';

export const Spinner = ({ className, ...props }: ComponentProps<typeof LoaderCircle>) => (
  <LoaderCircle
    role="status"
    aria-label="Loading"
    className={cn('size-4 animate-spin', className)}
    {...props}
  />
);
