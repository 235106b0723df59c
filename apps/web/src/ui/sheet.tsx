/*
 * Builds a panel attached to one edge of the screen on top of Radix's Dialog. The root routes
 * opening and closing through a shared overlay hook, and the content renders a backdrop and the
 * modal panel in a portal. Header, title and description are styled parts to place inside.
 */
import { Dialog as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { useOverlayOpenChange } from '../actions/use-overlay-open-change.ts';
import { cn } from '../lib/cn.ts';
import { focusPanel, useFloatingPlace } from './layers.tsx';
import { ModalCloseButton, ModalPanel } from './modal.tsx';

export const Sheet = ({ open, onOpenChange, ...props }: ComponentProps<typeof Primitive.Root>) => (
  <Primitive.Root open={open} onOpenChange={useOverlayOpenChange({ open, onOpenChange })} {...props} />
);

export const SheetTrigger = Primitive.Trigger;

/**
 * Each side pins the panel to its edge and sets `--from` to an offset beyond that same edge, such
 * as -100% for left. A new side needs both.
 */
const SIDES = {
  top: 'inset-x-0 top-0 border-b [--from:0_-100%]',
  bottom: 'inset-x-0 bottom-0 border-t [--from:0_100%]',
  left: 'inset-y-0 left-0 w-3/4 border-r sm:max-w-sm [--from:-100%]',
  right: 'inset-y-0 right-0 w-3/4 border-l sm:max-w-sm [--from:100%]',
};

/**
 * `props` are spread after `onOpenAutoFocus`, so a caller can replace the initial focus. The close
 * button follows the children and therefore comes last in tab order.
 */
export const SheetContent = ({
  side = 'right',
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content> & { side?: keyof typeof SIDES }) => (
  <Primitive.Portal container={useFloatingPlace()}>
    <Primitive.Overlay className="fade fixed inset-0 z-250 bg-black/50" />
    <ModalPanel
      className={cn(
        'slide fixed z-250 flex flex-col gap-4 overflow-y-auto bg-popover p-6 text-popover-foreground shadow-2xl outline-none',
        SIDES[side],
        className,
      )}
      onOpenAutoFocus={focusPanel}
      {...props}
    >
      {children}
      <ModalCloseButton className="top-4 right-4" />
    </ModalPanel>
  </Primitive.Portal>
);

export const SheetHeader = ({ className, ...props }: ComponentProps<'div'>) => (
  <div className={cn('flex flex-col gap-2 text-center sm:text-left', className)} {...props} />
);

export const SheetTitle = ({ className, ...props }: ComponentProps<typeof Primitive.Title>) => (
  <Primitive.Title className={cn('font-bold text-lg', className)} {...props} />
);

export const SheetDescription = ({ className, ...props }: ComponentProps<typeof Primitive.Description>) => (
  <Primitive.Description className={cn('text-muted-foreground text-sm', className)} {...props} />
);
