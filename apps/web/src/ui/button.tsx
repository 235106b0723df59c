/*
 * Renders a button, or gives its look to a child element. Variant and size select class lists from
 * one table, and the caller's className is passed to cn after them.
 */
import { cva, type VariantProps } from 'class-variance-authority';
import { Slot } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '../lib/cn.ts';

/**
 * Icons get a default size only if their class has no "size-" in it, so an icon can set its own.
 */
const buttonVariants = cva(
  [
    'inline-flex shrink-0 cursor-pointer items-center justify-center gap-2 whitespace-nowrap rounded-md',
    'text-sm font-medium outline-none transition-colors focus-visible:ring-2 focus-visible:ring-ring',
    'disabled:pointer-events-none disabled:opacity-50 aria-disabled:pointer-events-none aria-disabled:opacity-50',
    "[&_svg]:pointer-events-none [&_svg]:shrink-0 [&_svg:not([class*='size-'])]:size-4",
  ],
  {
    variants: {
      variant: {
        default: 'bg-foreground text-background hover:bg-foreground/90',
        background: 'bg-background text-foreground hover:bg-background/90',
        destructive: 'bg-destructive text-destructive-foreground hover:bg-destructive/80',
        'destructive-foreground': 'border bg-background text-destructive hover:bg-destructive/15',
        caution: 'text-caution hover:bg-caution/10',
        outline: 'border bg-background hover:bg-accent hover:text-accent-foreground',
        secondary: 'border border-secondary-border bg-secondary text-secondary-foreground',
        text: 'rounded-none hover:opacity-75',
        ghost: 'hover:bg-accent hover:text-accent-foreground',
        link: 'text-primary underline-offset-4 hover:underline',
      },
      size: {
        default: 'h-9 px-4',
        sm: 'h-7 rounded-sm px-2.5',
        lg: 'h-10 px-6',
        icon: "size-8 rounded-sm [&_svg:not([class*='size-'])]:size-5",
        text: 'p-0',
      },
    },
    compoundVariants: [{ variant: 'link', className: 'size-auto p-0' }],
  },
);

export interface ButtonProps extends ComponentProps<'button'>, VariantProps<typeof buttonVariants> {
  /** Gives look and behaviour to the single child, such as a link. */
  asChild?: boolean;
}

export function Button({ variant, size, asChild = false, className, ...props }: ButtonProps) {
  // The variant type also admits null, which ?? treats like undefined. Without a given size, the
  // text variant takes the size without padding; an explicit size still wins.
  const look = cn(
    buttonVariants({
      variant: variant ?? 'default',
      size: size ?? (variant === 'text' ? 'text' : 'default'),
    }),
    className,
  );
  // A plain button inside a form would submit it, hence the type, which props may override as they
  // come later. With asChild no type is set, as the child may be a link.
  return asChild ? (
    <Slot.Root className={look} {...props} />
  ) : (
    <button type="button" className={look} {...props} />
  );
}
