import { useState } from 'react';
import type { CanvasSize } from '../../../model/project/types.ts';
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
import { CANVAS_SIDE, formatCanvasSize, parseCanvasSize } from './canvas-size.ts';

interface CanvasSizeDialogProps {
  open: boolean;
  onOpenChange: (isOpen: boolean) => void;
  /** What the fields hold until something is typed. */
  initialSize: CanvasSize;
  onApply: (size: CanvasSize) => void;
}

/** Keeps what was typed from one opening to the next. */
export function CanvasSizeDialog({ open, onOpenChange, initialSize, onApply }: CanvasSizeDialogProps) {
  const [typed, setTyped] = useState({
    width: String(initialSize.width),
    height: String(initialSize.height),
  });
  const size = parseCanvasSize(typed);
  const field = (side: 'width' | 'height', name: string) => (
    <Input
      type="number"
      aria-label={name}
      {...CANVAS_SIDE}
      value={typed[side]}
      onChange={(event) => setTyped({ ...typed, [side]: event.target.value })}
    />
  );
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="max-w-112" aria-describedby={undefined}>
        <form
          noValidate
          onSubmit={(event) => {
            event.preventDefault();
            if (!size) return;
            onApply(size);
            onOpenChange(false);
          }}
        >
          <DialogHeader>
            <DialogTitle>캔버스 크기 직접 입력</DialogTitle>
          </DialogHeader>
          <DialogBody className="gap-3">
            <div className="flex items-center gap-2">
              {field('width', '가로')}×{field('height', '세로')}
            </div>
            <p className="text-muted-foreground text-sm">
              {`${CANVAS_SIDE.min}~${CANVAS_SIDE.max} 픽셀, 홀수는 짝수로 맞춥니다.`}
              {size && ` → ${formatCanvasSize(size)}`}
            </p>
          </DialogBody>
          <DialogFooter>
            <Button variant="outline" onClick={() => onOpenChange(false)}>
              취소
            </Button>
            <Button type="submit" disabled={!size}>
              적용
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}
