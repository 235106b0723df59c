import { X } from 'lucide-react';
import { Dialog as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { useOverlayOpenChange } from '../actions/use-overlay-open-change.ts';
import { cn } from '../lib/cn.ts';
import { isComposing } from '../lib/dom.ts';
import { DialogLayer, keepOpenForToasts, leaveFocus, useFloatingPlace } from './layers.tsx';

export const Dialog = ({ open, onOpenChange, ...props }: ComponentProps<typeof Primitive.Root>) => (
  <Primitive.Root open={open} onOpenChange={useOverlayOpenChange({ open, onOpenChange })} {...props} />
);

export const DialogTrigger = Primitive.Trigger;

interface DialogContentProps extends ComponentProps<typeof Primitive.Content> {
  /** False for a dialog that closes by itself. */
  hasCloseButton?: boolean;
}

export function DialogContent({
  hasCloseButton = true,
  className,
  children,
  onInteractOutside,
  onEscapeKeyDown,
  ...props
}: DialogContentProps) {
  return (
    <Primitive.Portal container={useFloatingPlace()}>
      <Primitive.Overlay className="fade fixed inset-0 z-250 bg-black/10 backdrop-blur-[2px] dark:bg-black/40" />
      <Primitive.Content
        className={cn(
          '-translate-x-1/2 -translate-y-1/2 fade-zoom fixed top-1/2 left-1/2 z-250 grid max-h-[calc(100dvh-32px)] w-[calc(100vw-32px)] max-w-128',
          'overflow-y-auto scrollbar-thin rounded-xl border bg-popover text-popover-foreground shadow-2xl outline-none',
          className,
        )}
        onCloseAutoFocus={leaveFocus}
        onInteractOutside={(event) => {
          keepOpenForToasts(event);
          onInteractOutside?.(event);
        }}
        onEscapeKeyDown={(event) => {
          if (isComposing(event)) event.preventDefault(); // it takes back a syllable, not the dialog
          onEscapeKeyDown?.(event);
        }}
        {...props}
      >
        <DialogLayer>{children}</DialogLayer>
        {hasCloseButton && (
          <Primitive.Close className="absolute top-6 right-6 cursor-pointer rounded-sm text-muted-foreground opacity-70 outline-none transition-opacity hover:opacity-100 focus-visible:opacity-100 focus-visible:ring-2 focus-visible:ring-ring/70">
            <X className="size-5" />
            <span className="sr-only">닫기</span>
          </Primitive.Close>
        )}
      </Primitive.Content>
    </Primitive.Portal>
  );
}

export const DialogHeader = ({ className, ...props }: ComponentProps<'div'>) => (
  <div className={cn('flex flex-col gap-2 border-b p-6 pr-14 text-left', className)} {...props} />
);

export const DialogBody = ({ className, ...props }: ComponentProps<'div'>) => (
  <div className={cn('flex min-w-0 flex-col gap-4 p-6', className)} {...props} />
);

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
