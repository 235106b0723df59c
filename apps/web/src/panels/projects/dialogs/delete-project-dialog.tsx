/*
 * Asks for a typed word before projects are deleted. The inner view holds the typed text and
 * unlocks both ways to confirm, the button and Enter, once it matches. The dialog deletes nothing
 * itself and keeps no open state: it calls onConfirm or onOpenChange, and the owner acts on them.
 */
import { useId, useState } from 'react';
import { Alert, AlertDescription, AlertTitle } from '../../../ui/alert.tsx';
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
import { focusPanel } from '../../../ui/layers.tsx';

interface DeleteProjectDialogProps {
  isOpen: boolean;
  onOpenChange: (isOpen: boolean) => void;
  /**
   * Called without closing the dialog; the owner has to set isOpen to false afterwards.
   */
  onConfirm: () => void;
  projectNames: readonly string[];
}

/**
 * Cancel goes through the same onOpenChange as the dialog's own ways of closing, so the owner has
 * one place to handle it.
 */
export const DeleteProjectDialog = ({ isOpen, onOpenChange, ...props }: DeleteProjectDialogProps) => (
  <Dialog open={isOpen} onOpenChange={onOpenChange}>
    <DialogContent onOpenAutoFocus={focusPanel}>
      <Confirmation {...props} onCancel={() => onOpenChange(false)} />
    </DialogContent>
  </Dialog>
);

/** A view of its own, so that the field is empty each time the dialog opens. */
function Confirmation({
  projectNames,
  onConfirm,
  onCancel,
}: Pick<DeleteProjectDialogProps, 'projectNames' | 'onConfirm'> & { onCancel: () => void }) {
  const [typed, setTyped] = useState('');
  // A generated id ties the label to its field without clashing with other ids on the page.
  const fieldId = useId();
  // Used only when there is exactly one project. For three projects the title and the warning give
  // the count instead.
  const [name] = projectNames;
  const isSingle = projectNames.length === 1;
  // The match is exact: "delete" or "DELETE " with a space keeps the button disabled.
  const isConfirmed = typed === 'DELETE';
  return (
    <>
      <DialogHeader>
        <DialogTitle>
          {isSingle ? (
            <>
              '<span className="inline-block max-w-75 truncate align-bottom">{name}</span>' 프로젝트를
              삭제할까요?
            </>
          ) : (
            `프로젝트 ${projectNames.length}개를 삭제할까요?`
          )}
        </DialogTitle>
      </DialogHeader>
      <DialogBody>
        <Alert variant="destructive">
          <AlertTitle>주의</AlertTitle>
          <AlertDescription>
            {isSingle ? `"${name}"` : `프로젝트 ${projectNames.length}개`}와 관련 파일이 모두 영구 삭제됩니다.
            되돌릴 수 없어요.
          </AlertDescription>
        </Alert>
        <div className="flex flex-col gap-3">
          <Label htmlFor={fieldId}>확인하려면 "DELETE" 를 입력하세요</Label>
          <Input
            id={fieldId}
            size="lg"
            variant="destructive"
            placeholder="DELETE"
            autoComplete="off"
            value={typed}
            onChange={(event) => setTyped(event.target.value)}
            onKeyDown={(event) => {
              // The disabled button doesn't guard the keyboard, so Enter needs the same check;
              // without it Enter in an empty field would confirm.
              if (event.key === 'Enter' && isConfirmed) onConfirm();
            }}
          />
        </div>
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" onClick={onCancel}>
          취소
        </Button>
        <Button variant="destructive" disabled={!isConfirmed} onClick={onConfirm}>
          삭제
        </Button>
      </DialogFooter>
    </>
  );
}
