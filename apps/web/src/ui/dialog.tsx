/*
 * The parts of a modal dialog, built on Radix and on the app's shared modal panel. The root
 * reports opening and closing through a hook, and the content is rendered through a portal into
 * the place that `useFloatingPlace` names. Header, body and footer bring their own padding and
 * borders, so the panel has none.
 */
import { Dialog as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { useOverlayOpenChange } from '../actions/use-overlay-open-change.ts';
import { cn } from '../lib/cn.ts';
import { useFloatingPlace } from './layers.tsx';
import { ModalCloseButton, ModalPanel } from './modal.tsx';

/**
 * `open` goes both to Radix and to the hook. Left undefined, Radix keeps the open state itself.
 */
export const Dialog = ({ open, onOpenChange, ...props }: ComponentProps<typeof Primitive.Root>) => (
  <Primitive.Root open={open} onOpenChange={useOverlayOpenChange({ open, onOpenChange })} {...props} />
);

export const DialogTrigger = Primitive.Trigger;

interface DialogContentProps extends ComponentProps<typeof Primitive.Content> {
  /** False for a dialog that closes by itself. */
  hasCloseButton?: boolean;
}

/**
 * Overlay and panel have the same z-index, so their order matters: the panel comes later and
 * therefore lies on top. The panel scrolls as a whole once it is taller than the window less 32
 * px.
 */
export const DialogContent = ({
  hasCloseButton = true,
  className,
  children,
  ...props
}: DialogContentProps) => (
  <Primitive.Portal container={useFloatingPlace()}>
    <Primitive.Overlay className="fade fixed inset-0 z-250 scrim" />
    <ModalPanel
      className={cn(
        '-translate-x-1/2 -translate-y-1/2 fade-zoom fixed top-1/2 left-1/2 z-250 grid max-h-[calc(100dvh-32px)] w-[calc(100vw-32px)] max-w-128',
        'overflow-y-auto rounded-xl border bg-popover text-popover-foreground shadow-2xl outline-none',
        className,
      )}
      {...props}
    >
      {children}
      {hasCloseButton && <ModalCloseButton className="top-6 right-6" />}
    </ModalPanel>
  </Primitive.Portal>
);

/**
 * The wider right padding keeps a long title clear of the close button in the corner.
 */
export const DialogHeader = ({ className, ...props }: ComponentProps<'div'>) => (
  <div className={cn('flex flex-col gap-2 border-b p-6 pr-14 text-left', className)} {...props} />
);

export const DialogBody = ({ className, ...props }: ComponentProps<'div'>) => (
  <div className={cn('flex min-w-0 flex-col gap-4 p-6', className)} {...props} />
);

/**
 * On narrow screens the buttons are stacked in reverse, which puts the last one, usually the main
 * action, on top.
 */
export const DialogFooter = ({ className, ...props }: ComponentProps<'div'>) => (
  <div
    className={cn('flex flex-col-reverse gap-3 border-t px-6 py-5 sm:flex-row sm:justify-end', className)}
    {...props}
  />
);

export const DialogTitle = ({ className, ...props }: ComponentProps<typeof Primitive.Title>) => (
  <Primitive.Title
    className={cn('font-semibold text-lg leading-tight tracking-tight', className)}
    {...props}
  />
);

export const DialogDescription = ({ className, ...props }: ComponentProps<typeof Primitive.Description>) => (
  <Primitive.Description className={cn('text-muted-foreground text-sm', className)} {...props} />
);
