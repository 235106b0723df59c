/*
 * Styles Radix's switch, whose `data-state` attribute drives both the track colour and the thumb
 * position. Props are spread after the result of the field name hook, so explicit ones win.
 */
import { Switch as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '../lib/cn.ts';
import { useFieldName } from './field-name.ts';

/**
 * The track is 36 by 20 pixels with a 2 pixel border, leaving 32 inside, so the 16 pixel thumb
 * travels 16.
 */
export const Switch = ({ className, ...props }: ComponentProps<typeof Primitive.Root>) => (
  <Primitive.Root
    {...useFieldName(props)}
    className={cn(
      'peer inline-flex h-5 w-9 shrink-0 cursor-pointer items-center rounded-full border-2 border-transparent outline-none transition-colors',
      'focus-visible:ring-2 focus-visible:ring-ring disabled:cursor-not-allowed disabled:opacity-50',
      'data-[state=checked]:bg-primary data-[state=unchecked]:bg-[color-mix(in_oklab,var(--input),var(--foreground)_28%)]',
      className,
    )}
    {...props}
  >
    <Primitive.Thumb className="pointer-events-none block size-4 rounded-full bg-background shadow-sm transition-transform data-[state=checked]:translate-x-4 data-[state=unchecked]:translate-x-0" />
  </Primitive.Root>
);
