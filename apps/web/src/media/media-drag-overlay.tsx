import { Upload } from 'lucide-react';
import type { MouseEvent } from 'react';
import { Progress } from '../ui/progress.tsx';

interface MediaDragOverlayProps {
  isVisible: boolean;
  isProcessing?: boolean;
  /** Whole percents. */
  progress?: number;
  onClick?: () => void;
  hint?: string;
}

/** Where files can be dropped, and how far their import is. */
export function MediaDragOverlay({
  isVisible,
  isProcessing = false,
  progress = 0,
  onClick,
  hint = '영상·사진·오디오 파일을 끌어다 놓거나, 클릭해 파일을 선택하세요',
}: MediaDragOverlayProps) {
  if (!isVisible) return null;
  const choose = (event: MouseEvent) => {
    event.preventDefault();
    event.stopPropagation();
    onClick?.();
  };
  return (
    <button
      type="button"
      disabled={isProcessing || !onClick}
      onClick={choose}
      className="flex size-full min-h-40 flex-col items-center justify-center gap-4 rounded-lg border border-dashed bg-muted/40 p-6 text-center text-muted-foreground text-sm transition-colors enabled:cursor-pointer enabled:hover:border-primary/60 enabled:hover:bg-primary/5"
    >
      <Upload className="size-8" />
      <span className="break-keep">{isProcessing ? `파일 처리 중 (${progress}%)` : hint}</span>
      {isProcessing && <Progress value={progress} className="max-w-60" />}
    </button>
  );
}
