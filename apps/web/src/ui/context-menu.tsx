/*
 * Styled building blocks for a right-click menu on top of Radix, which supplies the keyboard
 * handling, focus and positioning. Root and panels connect to the app through two hooks: one wraps
 * the open-change callback, the other adds a class for the stacking layer. The item kinds share
 * one set of variants and differ in how they use the space on the left. Other props are passed on
 * to the Radix part.
 */
import { cva, type VariantProps } from 'class-variance-authority';
import { Check, ChevronRight } from 'lucide-react';
import { ContextMenu as Primitive } from 'radix-ui';
import type { ComponentProps, ReactNode } from 'react';
import { useOverlayOpenChange } from '../actions/use-overlay-open-change.ts';
import { cn } from '../lib/cn.ts';
import { useFloatingLayer } from './layers.tsx';

/**
 * `onOpenChange` is taken out of the props so that the spread can't put the caller's callback back
 * over the wrapped one.
 */
export const ContextMenu = ({ onOpenChange, ...props }: ComponentProps<typeof Primitive.Root>) => (
  <Primitive.Root onOpenChange={useOverlayOpenChange({ onOpenChange })} {...props} />
);

export const ContextMenuTrigger = Primitive.Trigger;
export const ContextMenuSub = Primitive.Sub;

/**
 * Shared by the menu and its submenus. Radix sets the height variable to the room left on screen,
 * so a long menu scrolls instead of running off the edge.
 */
const PANEL =
  'fade-zoom max-h-(--radix-context-menu-content-available-height) min-w-48 overflow-y-auto overflow-x-hidden rounded-lg border bg-popover p-1 text-popover-foreground shadow-xl outline-none';

/**
 * Without a `container` the panel is rendered into the document body.
 */
export const ContextMenuContent = ({
  container,
  className,
  ...props
}: ComponentProps<typeof Primitive.Content> & { container?: HTMLElement | null }) => (
  <Primitive.Portal container={container}>
    <Primitive.Content collisionPadding={8} className={cn(PANEL, useFloatingLayer(), className)} {...props} />
  </Primitive.Portal>
);

/**
 * Needs a portal of its own: inside the parent panel, whose overflow is hidden or scrolled, it
 * would be cut off.
 */
export const ContextMenuSubContent = ({
  className,
  ...props
}: ComponentProps<typeof Primitive.SubContent>) => (
  <Primitive.Portal>
    <Primitive.SubContent
      collisionPadding={8}
      className={cn(PANEL, useFloatingLayer(), className)}
      {...props}
    />
  </Primitive.Portal>
);

const itemVariants = cva(
  [
    'relative flex cursor-pointer select-none items-center gap-2.5 rounded-sm px-3 py-2 text-[15px] text-foreground leading-5 outline-none',
    "data-disabled:pointer-events-none data-disabled:opacity-50 [&_svg]:shrink-0 [&_svg:not([class*='size-'])]:size-4",
  ],
  {
    variants: {
      variant: {
        default: 'focus:bg-accent focus:text-accent-foreground [&_svg]:text-muted-foreground',
        destructive: 'text-destructive focus:bg-destructive/10 [&_svg]:text-destructive',
      },
    },
    defaultVariants: { variant: 'default' },
  },
);

/**
 * What the item kinds have in common in their looks; `variant` comes from the cva definition
 * above.
 */
interface ItemLook extends VariantProps<typeof itemVariants> {
  icon?: ReactNode;
  /** Lines the text up with that of items that have an icon. */
  inset?: boolean;
}

/**
 * Positioned absolutely, so it takes no room in the row. The item itself must add `pl-8`, or the
 * icon would lie over the text.
 */
const IconBox = ({ children }: { children: ReactNode }) => (
  <span className="absolute left-3 flex size-3.5 items-center justify-center text-muted-foreground [&_svg]:size-3.5">
    {children}
  </span>
);

/**
 * An icon and `inset` lead to the same padding, which lines up the texts of a mixed menu.
 * `textRight` sits at the far end, pushed there by the shortcut's `ml-auto`.
 */
export const ContextMenuItem = ({
  variant,
  icon,
  inset,
  textRight,
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.Item> & ItemLook & { textRight?: string }) => (
  <Primitive.Item className={cn(itemVariants({ variant }), (icon || inset) && 'pl-8', className)} {...props}>
    {icon && <IconBox>{icon}</IconBox>}
    {children}
    {textRight && (
      <ContextMenuShortcut className="text-[0.6rem] opacity-100">{textRight}</ContextMenuShortcut>
    )}
  </Primitive.Item>
);

/**
 * The left space belongs to the tick and is kept when unticked, so the text doesn't shift on
 * toggling. `inset` would add nothing and is left out of the props; an icon stands in the row
 * before the text.
 */
export const ContextMenuCheckboxItem = ({
  variant,
  icon,
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.CheckboxItem> & Omit<ItemLook, 'inset'>) => (
  <Primitive.CheckboxItem className={cn(itemVariants({ variant }), 'pl-8', className)} {...props}>
    <span className="absolute left-3 flex size-3.5 items-center justify-center">
      <Primitive.ItemIndicator>
        <Check />
      </Primitive.ItemIndicator>
    </span>
    {icon}
    {children}
  </Primitive.CheckboxItem>
);

/**
 * Stays highlighted while its submenu is open, even after the focus has moved into it. Unlike in a
 * plain item, the icon stands in the row, and padding comes from `inset` alone.
 */
export const ContextMenuSubTrigger = ({
  variant,
  icon,
  inset,
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.SubTrigger> & ItemLook) => (
  <Primitive.SubTrigger
    className={cn(
      itemVariants({ variant }),
      'data-[state=open]:bg-accent data-[state=open]:text-accent-foreground',
      inset && 'pl-8',
      className,
    )}
    {...props}
  >
    {icon}
    {children}
    <ChevronRight className="ml-auto text-muted-foreground" />
  </Primitive.SubTrigger>
);

export const ContextMenuSeparator = ({ className, ...props }: ComponentProps<typeof Primitive.Separator>) => (
  <Primitive.Separator className={cn('mx-1 my-1.5 h-px bg-border', className)} {...props} />
);

/**
 * Shows text only; the key itself has to be handled elsewhere.
 */
export const ContextMenuShortcut = ({ className, ...props }: ComponentProps<'span'>) => (
  <span
    className={cn('ml-auto pl-4 text-muted-foreground text-xs tracking-widest opacity-60', className)}
    {...props}
  />
);
