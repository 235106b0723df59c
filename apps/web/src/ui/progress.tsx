import { Progress as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '../lib/cn.ts';

/** A bar filled to `value` percent. */
export const Progress = ({ value, className, ...props }: ComponentProps<typeof Primitive.Root>) => (
  <Primitive.Root
    value={value}
    className={cn('h-2 w-full overflow-hidden rounded-full bg-foreground/15', className)}
    {...props}
  >
    <Primitive.Indicator
      className="size-full rounded-full bg-primary transition-transform"
      style={{ transform: `translateX(${(value ?? 0) - 100}%)` }}
    />
  </Primitive.Root>
);
