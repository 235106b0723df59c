/*
 * Styles the Radix select and ties it to the app's overlays and field labels. Open changes pass
 * through useOverlayOpenChange, the trigger takes its accessible name from the surrounding field,
 * and the list is portalled to the place and layer that the layers.tsx hooks return. The value and
 * the choosing of items stay with Radix.
 */
import { cva, type VariantProps } from 'class-variance-authority';
import { Check, ChevronDown } from 'lucide-react';
import { Select as Primitive } from 'radix-ui';
import type { ComponentProps, ReactNode } from 'react';
import { useOverlayOpenChange } from '../actions/use-overlay-open-change.ts';
import { cn } from '../lib/cn.ts';
import { useFieldName } from './field-name.ts';
import { useFloatingLayer, useFloatingPlace } from './layers.tsx';

/**
 * Both props are taken out before the spread, so the caller's handler can't replace the wrapped
 * one.
 */
export const Select = ({ open, onOpenChange, ...props }: ComponentProps<typeof Primitive.Root>) => (
  <Primitive.Root open={open} onOpenChange={useOverlayOpenChange({ open, onOpenChange })} {...props} />
);

/** The chosen item's text, or `placeholder`. */
export const SelectValue = Primitive.Value;

/**
 * Radix marks the trigger with data-placeholder while nothing is chosen, which mutes the text. The
 * span selector truncates a long value instead of letting it push the chevron out.
 */
const triggerVariants = cva(
  [
    'flex min-w-0 cursor-pointer items-center justify-between gap-1.5 rounded-md border text-sm outline-none transition-colors',
    'focus-visible:ring-2 focus-visible:ring-ring disabled:cursor-not-allowed disabled:opacity-50',
    'data-placeholder:text-muted-foreground [&>span]:truncate',
  ],
  {
    variants: {
      variant: {
        default: 'bg-accent hover:bg-accent/80',
        outline: 'bg-background hover:bg-accent',
      },
      size: { default: 'h-9 px-3', sm: 'h-7 px-2.5' },
    },
    defaultVariants: { variant: 'default', size: 'sm' },
  },
);

/**
 * Props are spread after the field's name, so a label given by the caller wins over it.
 */
export const SelectTrigger = ({
  variant,
  size,
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.Trigger> & VariantProps<typeof triggerVariants>) => (
  <Primitive.Trigger
    {...useFieldName(props)}
    className={cn(triggerVariants({ variant, size }), className)}
    {...props}
  >
    {children}
    <Primitive.Icon asChild>
      <ChevronDown className="size-3.5 shrink-0 text-muted-foreground" />
    </Primitive.Icon>
  </Primitive.Trigger>
);

/**
 * Popper positioning provides the two Radix variables used below. The list is at least as wide as
 * its trigger and at most 24rem high, or less where the window has less room: with 300 px
 * available it stops at 300.
 */
export const SelectContent = ({
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content>) => (
  <Primitive.Portal container={useFloatingPlace()}>
    <Primitive.Content
      position="popper"
      sideOffset={4}
      collisionPadding={8}
      className={cn(
        'fade-zoom max-h-[min(24rem,var(--radix-select-content-available-height))] min-w-(--radix-select-trigger-width) overflow-hidden',
        'rounded-lg border bg-popover text-popover-foreground shadow-lg',
        useFloatingLayer(),
        className,
      )}
      {...props}
    >
      <Primitive.Viewport className="p-1">{children}</Primitive.Viewport>
    </Primitive.Content>
  </Primitive.Portal>
);

/**
 * Radix shows the content of ItemText in the trigger once the item is chosen, so the check mark
 * stays outside it. The right padding keeps room for that mark, and the text doesn't shift when it
 * appears.
 */
export const SelectItem = ({ className, children, ...props }: ComponentProps<typeof Primitive.Item>) => (
  <Primitive.Item
    className={cn(
      'relative flex cursor-pointer select-none items-center rounded-sm py-1.5 pr-8 pl-2.5 text-foreground/85 text-sm outline-none',
      'data-highlighted:bg-popover-hover data-disabled:pointer-events-none data-disabled:opacity-50',
      className,
    )}
    {...props}
  >
    <Primitive.ItemText>{children}</Primitive.ItemText>
    <Primitive.ItemIndicator className="absolute right-2">
      <Check className="size-4" />
    </Primitive.ItemIndicator>
  </Primitive.Item>
);

/**
 * The label has to be inside the Radix group, which is named by it for screen readers.
 */
export const SelectGroup = ({ label, children }: { label: string; children: ReactNode }) => (
  <Primitive.Group>
    <Primitive.Label className="px-2.5 pt-2 pb-1 font-medium text-muted-foreground text-xs">
      {label}
    </Primitive.Label>
    {children}
  </Primitive.Group>
);

/**
 * The negative margin cancels the viewport's padding, so the line runs from edge to edge.
 */
export const SelectSeparator = () => <Primitive.Separator className="-mx-1 my-1 h-px bg-border" />;
