/*
 * Asks for a new project name in a dialog whose open state belongs to the owner. The typed text
 * lives in the inner view until the button or Enter hands it to `onConfirm`; cancelling just
 * reports false, and the text goes away with the view.
 */
import { useId, useState } from 'react';
import { isComposing } from '../../../lib/dom.ts';
import { Button } from '../../../ui/button.tsx';
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../../ui/dialog.tsx';
import { Input } from '../../../ui/input.tsx';
import { Label } from '../../../ui/label.tsx';

interface RenameProjectDialogProps {
  isOpen: boolean;
  onOpenChange: (isOpen: boolean) => void;
  /**
   * Receives the text exactly as typed, not trimmed and possibly empty. Confirming does not close
   * the dialog; the owner does that once the rename has worked.
   */
  onConfirm: (name: string) => void;
  projectName: string;
}

export const RenameProjectDialog = ({ isOpen, onOpenChange, ...props }: RenameProjectDialogProps) => (
  <Dialog open={isOpen} onOpenChange={onOpenChange}>
    <DialogContent>
      <NewName {...props} onCancel={() => onOpenChange(false)} />
    </DialogContent>
  </Dialog>
);

/** A view of its own, so that the field holds the current name each time the dialog opens. */
function NewName({
  projectName,
  onConfirm,
  onCancel,
}: Pick<RenameProjectDialogProps, 'projectName' | 'onConfirm'> & { onCancel: () => void }) {
  // `projectName` is only the starting value: a later change of the prop does not reach a field
  // that is already mounted.
  const [name, setName] = useState(projectName);
  const fieldId = useId();
  return (
    <>
      <DialogHeader>
        <DialogTitle>프로젝트 이름 변경</DialogTitle>
      </DialogHeader>
      <DialogBody className="gap-3">
        <Label htmlFor={fieldId}>새 이름</Label>
        <Input
          id={fieldId}
          placeholder="새 이름 입력"
          autoComplete="off"
          value={name}
          onChange={(event) => setName(event.target.value)}
          onKeyDown={(event) => {
            // Enter also accepts a syllable in an input method, as when typing Korean, and must
            // not submit a half-written name.
            if (event.key !== 'Enter' || isComposing(event)) return;
            event.preventDefault();
            onConfirm(name);
          }}
        />
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" onClick={onCancel}>
          취소
        </Button>
        <Button onClick={() => onConfirm(name)}>변경</Button>
      </DialogFooter>
    </>
  );
}
