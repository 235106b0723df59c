/*
 * Builds a message box from three parts: a frame, a title and a description. The frame sets the
 * colours and, for the destructive variant, adds an icon before the content.
 */
import { CircleAlert } from 'lucide-react';
import type { ComponentProps } from 'react';
import { cn } from '../lib/cn.ts';

/**
 * The other props are spread after the role, so a caller can replace it; className is taken out
 * first and goes through cn with the built-in classes.
 */
export const Alert = ({
  variant = 'default',
  className,
  children,
  ...props
}: ComponentProps<'div'> & { variant?: 'default' | 'destructive' }) => (
  <div
    role="alert"
    className={cn(
      'flex gap-3 rounded-lg border p-4 text-sm',
      variant === 'destructive'
        ? 'border-destructive/40 bg-destructive/10 text-destructive'
        : 'bg-background text-foreground',
      className,
    )}
    {...props}
  >
    {variant === 'destructive' && <CircleAlert className="mt-0.5 size-4 shrink-0 text-destructive" />}
    <div className="flex min-w-0 flex-col gap-1">{children}</div>
  </div>
);

export const AlertTitle = ({ className, children, ...props }: ComponentProps<'h5'>) => (
  <h5 className={cn('font-semibold leading-5', className)} {...props}>
    {children}
  </h5>
);

export const AlertDescription = ({ className, ...props }: ComponentProps<'div'>) => (
  <div className={cn('text-sm leading-relaxed', className)} {...props} />
);
