/*
 * Styled parts of a dropdown menu on top of Radix. The root passes open changes through a hook,
 * and the panel is rendered in a portal with a layer class. Panel and items work together through
 * CSS: the panel is a named group, and an item with an icon marks itself so that its neighbours
 * make room too.
 */
import { cva, type VariantProps } from 'class-variance-authority';
import { Check } from 'lucide-react';
import { DropdownMenu as Primitive } from 'radix-ui';
import { Children, type ComponentProps, cloneElement, isValidElement, type ReactNode } from 'react';
import { useOverlayOpenChange } from '../actions/use-overlay-open-change.ts';
import { cn } from '../lib/cn.ts';
import { leaveFocus, useFloatingLayer, useFloatingPlace } from './layers.tsx';

/**
 * Both props are named here so that the spread can't replace the wrapped callback.
 */
export const DropdownMenu = ({ open, onOpenChange, ...props }: ComponentProps<typeof Primitive.Root>) => (
  <Primitive.Root open={open} onOpenChange={useOverlayOpenChange({ open, onOpenChange })} {...props} />
);

export const DropdownMenuTrigger = Primitive.Trigger;

/**
 * `group/menu` is what the items' icon slots refer to; without it they would stay hidden. The
 * spread comes last, so a caller can replace `onCloseAutoFocus`.
 */
export const DropdownMenuContent = ({
  sideOffset = 4,
  className,
  ...props
}: ComponentProps<typeof Primitive.Content>) => (
  <Primitive.Portal container={useFloatingPlace()}>
    <Primitive.Content
      sideOffset={sideOffset}
      collisionPadding={8}
      className={cn(
        'group/menu fade-zoom max-h-(--radix-dropdown-menu-content-available-height) min-w-32 overflow-y-auto overflow-x-hidden',
        'rounded-lg border bg-popover p-1 text-popover-foreground shadow-lg outline-none',
        useFloatingLayer(),
        className,
      )}
      onCloseAutoFocus={leaveFocus}
      {...props}
    />
  </Primitive.Portal>
);

const itemVariants = cva(
  [
    'relative flex cursor-pointer select-none items-center gap-2 rounded-sm px-2.5 py-1.5 text-foreground/85 text-sm outline-none',
    'data-highlighted:bg-popover-hover data-disabled:pointer-events-none data-disabled:opacity-50',
    "[&>svg]:shrink-0 [&>svg:not([class*='size-'])]:size-4",
  ],
  {
    variants: {
      variant: {
        default: '',
        destructive: 'text-destructive data-highlighted:bg-destructive/5',
      },
    },
    defaultVariants: { variant: 'default' },
  },
);

export interface DropdownMenuItemProps
  extends ComponentProps<typeof Primitive.Item>,
    VariantProps<typeof itemVariants> {
  icon?: ReactNode;
  inset?: boolean;
}

/**
 * Renders a plain item, or with `asChild` turns the caller's own element, such as a link, into the
 * item.
 */
export function DropdownMenuItem({
  variant,
  icon,
  inset,
  asChild,
  className,
  children,
  ...props
}: DropdownMenuItemProps) {
  // Every item keeps room for an icon as soon as one item of the menu has one.
  const slot = (
    <span className="hidden size-4 shrink-0 items-center justify-center group-has-data-menu-icon/menu:flex [&_svg]:size-4">
      {icon}
    </span>
  );
  // The marker attribute is set only when there is an icon. One marked item is enough for the
  // panel's `group-has` rule to show the slots of all items.
  const look = {
    className: cn(itemVariants({ variant }), inset && 'pl-8', className),
    ...(icon && { 'data-menu-icon': '' }),
    ...props,
  };
  // With `asChild` Radix accepts a single child, so the slot can't stand beside it and is placed
  // inside: a link holding "Open" becomes a link holding the slot and "Open". Anything but a
  // single element falls through to the plain item.
  if (asChild && isValidElement<{ children?: ReactNode }>(children)) {
    return (
      <Primitive.Item asChild {...look}>
        {cloneElement(children, undefined, slot, ...Children.toArray(children.props.children))}
      </Primitive.Item>
    );
  }
  return (
    <Primitive.Item {...look}>
      {slot}
      {children}
    </Primitive.Item>
  );
}

/**
 * The tick sits on the right, and `pr-8` keeps its room free. A caller's own `onSelect` replaces
 * the one below and must then prevent the default itself to keep the menu open.
 */
export const DropdownMenuCheckboxItem = ({
  variant,
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.CheckboxItem> & VariantProps<typeof itemVariants>) => (
  <Primitive.CheckboxItem
    className={cn(itemVariants({ variant }), 'pr-8 pl-2', className)}
    // Several options can be ticked in one visit.
    onSelect={(event) => event.preventDefault()}
    {...props}
  >
    {children}
    <span className="absolute right-2 flex size-3.5 items-center justify-center">
      <Primitive.ItemIndicator>
        <Check className="size-4" />
      </Primitive.ItemIndicator>
    </span>
  </Primitive.CheckboxItem>
);
