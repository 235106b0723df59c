import { Check, Minus } from 'lucide-react';
import { Checkbox as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '../lib/cn.ts';
import { useFieldName } from './field-name.ts';

/** `checked` is true, false or "indeterminate" (half-ticked). */
export const Checkbox = ({ className, ...props }: ComponentProps<typeof Primitive.Root>) => (
  <Primitive.Root
    {...useFieldName(props)}
    className={cn(
      'peer group flex size-4 shrink-0 items-center justify-center cursor-pointer rounded-sm border border-muted-foreground/50 bg-background outline-none',
      'focus-visible:ring-2 focus-visible:ring-ring disabled:cursor-not-allowed disabled:opacity-50',
      'data-[state=unchecked]:hover:border-muted-foreground',
      'data-[state=checked]:border-primary data-[state=checked]:bg-primary data-[state=checked]:text-primary-foreground',
      'data-[state=indeterminate]:border-primary data-[state=indeterminate]:bg-primary data-[state=indeterminate]:text-primary-foreground',
      className,
    )}
    {...props}
  >
    <Primitive.Indicator className="[&_svg]:size-4">
      <Check className="hidden group-data-[state=checked]:block" strokeWidth={2.5} />
      <Minus className="hidden group-data-[state=indeterminate]:block" strokeWidth={2.5} />
    </Primitive.Indicator>
  </Primitive.Root>
);
