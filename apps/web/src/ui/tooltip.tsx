/*
 * Styles Radix's tooltip in several colour variants and renders its content through a portal into
 * the shared place for floating elements. Root, trigger and provider are passed on as they are;
 * only the content adds classes, an offset and, for one variant, an arrow.
 */
import { cva, type VariantProps } from 'class-variance-authority';
import { Tooltip as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '../lib/cn.ts';
import { useFloatingLayer, useFloatingPlace } from './layers.tsx';

export const Tooltip = Primitive.Root;
export const TooltipTrigger = Primitive.Trigger;
/**
 * Radix requires this provider somewhere above each tooltip and throws without it.
 */
export const TooltipProvider = Primitive.Provider;

/**
 * An omitted variant falls back to `default`. The base classes come first, so a variant may set
 * padding or text colour again, as `sidebar` does.
 */
const tooltipVariants = cva(
  'max-w-80 rounded-sm px-3 py-1.5 text-foreground text-sm shadow-md backdrop-blur-md',
  {
    variants: {
      variant: {
        default: 'border bg-popover text-popover-foreground',
        destructive:
          'border-[0.5px] border-destructive bg-destructive/10 text-destructive dark:bg-destructive/20',
        outline: 'border',
        important:
          'border-[0.5px] border-amber-800 bg-amber-100/90 text-amber-800 dark:bg-amber-800/20 dark:text-amber-200',
        promotions:
          'border-[0.5px] border-red-800 bg-red-100/90 text-red-800 dark:bg-red-800/20 dark:text-red-200',
        personal:
          'border-[0.5px] border-green-800 bg-green-100/90 text-green-800 dark:bg-green-800/20 dark:text-green-200',
        updates:
          'border-[0.5px] border-purple-800 bg-purple-100/90 text-purple-800 dark:bg-purple-800/20 dark:text-purple-200',
        forums:
          'border-[0.5px] border-blue-800 bg-blue-100/90 text-blue-800 dark:bg-blue-800/20 dark:text-blue-200',
        sidebar: 'flex flex-col gap-2 bg-white p-2.5 text-foreground dark:bg-[#413F3E]',
      },
    },
    defaultVariants: { variant: 'default' },
  },
);

/**
 * The `sidebar` arrow is 6 pixels wide, shifted 6 pixels out of the left edge and centred
 * vertically. It points left whatever side Radix picks, so this variant suits a tooltip standing
 * to the right of its trigger.
 */
export const TooltipContent = ({
  variant,
  sideOffset = 4,
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content> & VariantProps<typeof tooltipVariants>) => (
  <Primitive.Portal container={useFloatingPlace()}>
    <Primitive.Content
      sideOffset={sideOffset}
      className={cn(tooltipVariants({ variant }), useFloatingLayer(), className)}
      {...props}
    >
      {variant === 'sidebar' && (
        <svg
          viewBox="0 0 6 10"
          aria-hidden="true"
          className="-left-1.5 -translate-y-1/2 absolute top-1/2 h-2.5 w-1.5 fill-white/80 dark:fill-[#413F3E]"
        >
          <path d="M6 0L0 5L6 10Z" />
        </svg>
      )}
      {children}
    </Primitive.Content>
  </Primitive.Portal>
);
