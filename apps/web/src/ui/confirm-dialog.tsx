/*
 * A confirmation dialog that opens from the given trigger and keeps its own open state. Cancelling
 * just closes it; confirming runs the caller's action first and closes afterwards.
 */
import { type ReactNode, useState } from 'react';
import { Button } from './button.tsx';
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from './dialog.tsx';

interface ConfirmDialogProps {
  /**
   * Has to be a single element that takes props and a ref, because `asChild` merges the trigger's
   * behaviour into it.
   */
  trigger: ReactNode;
  title: string;
  text: string;
  cancelText: string;
  confirmText: string;
  /** The dialog closes when it is done. */
  onConfirm: () => void | Promise<void>;
}

/** Asks before something is destroyed. */
export function ConfirmDialog({
  trigger,
  title,
  text,
  cancelText,
  confirmText,
  onConfirm,
}: ConfirmDialogProps) {
  const [isOpen, setIsOpen] = useState(false);
  const confirm = async () => {
    // Waiting keeps the dialog visible while the work runs. If `onConfirm` throws or rejects, the
    // next line isn't reached and the dialog stays open.
    await onConfirm();
    setIsOpen(false);
  };
  return (
    <Dialog open={isOpen} onOpenChange={setIsOpen}>
      <DialogTrigger asChild>{trigger}</DialogTrigger>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
        </DialogHeader>
        <DialogBody>
          <DialogDescription>{text}</DialogDescription>
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={() => setIsOpen(false)}>
            {cancelText}
          </Button>
          <Button variant="destructive" onClick={() => void confirm()}>
            {confirmText}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
