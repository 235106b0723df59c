import { X } from 'lucide-react';
import { Dialog as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '../lib/cn.ts';
import { isComposing } from '../lib/dom.ts';
import { DialogLayer, leaveFocus } from './layers.tsx';

/** A press on a toast is not a press outside, which would close the dialog. */
function keepOpenForToasts(event: CustomEvent<{ originalEvent: Event }>): void {
  const pressed = event.detail.originalEvent.target;
  if (pressed instanceof Element && pressed.closest('[data-sonner-toaster]')) event.preventDefault();
}

/** What dialogs and sheets are drawn on: neither a press on a toast nor Escape within a syllable closes it. */
export const ModalPanel = ({
  onInteractOutside,
  onEscapeKeyDown,
  children,
  ...props
}: ComponentProps<typeof Primitive.Content>) => (
  <Primitive.Content
    onCloseAutoFocus={leaveFocus}
    onInteractOutside={(event) => {
      keepOpenForToasts(event);
      onInteractOutside?.(event);
    }}
    onEscapeKeyDown={(event) => {
      if (isComposing(event)) event.preventDefault(); // it takes back the syllable
      onEscapeKeyDown?.(event);
    }}
    {...props}
  >
    <DialogLayer>{children}</DialogLayer>
  </Primitive.Content>
);

export const ModalCloseButton = ({ className }: { className: string }) => (
  <Primitive.Close
    className={cn(
      'absolute cursor-pointer rounded-sm text-muted-foreground opacity-70 outline-none transition-opacity',
      'hover:opacity-100 focus-visible:opacity-100 focus-visible:ring-2 focus-visible:ring-ring',
      className,
    )}
  >
    <X className="size-5" />
    <span className="sr-only">닫기</span>
  </Primitive.Close>
);
