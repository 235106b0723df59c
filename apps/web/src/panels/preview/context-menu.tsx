import { toast } from 'sonner';
import { useEditor } from '../../editor/use-editor.ts';
import type { Failure } from '../../export/types.ts';
import type { PreviewOverlayControl } from '../../model/timeline/preview-overlays.ts';
import {
  ContextMenuCheckboxItem,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
} from '../../ui/context-menu.tsx';
import { usePreviewViewport } from './viewport/preview-viewport.ts';

export interface OverlayChoice {
  overlayControls: readonly PreviewOverlayControl[];
  onOverlayVisibilityChange: (change: { overlayId: string; isVisible: boolean }) => void;
}

interface PreviewContextMenuProps extends OverlayChoice {
  onToggleFullscreen: () => void;
  /** A popup outside it would not be seen while the preview fills the screen. */
  container: HTMLElement | null;
}

async function tellFailure(title: string, taking: Promise<{ success: true } | Failure>): Promise<void> {
  const result = await taking;
  if (!result.success) toast.error(title, { description: result.error || 'Please try again' });
}

export function PreviewContextMenu(props: PreviewContextMenuProps) {
  const { onToggleFullscreen, container, overlayControls, onOverlayVisibilityChange } = props;
  const { renderer } = useEditor();
  const { fitToScreen } = usePreviewViewport();
  return (
    <ContextMenuContent container={container}>
      <ContextMenuItem inset onSelect={fitToScreen}>
        화면에 맞추기
      </ContextMenuItem>
      <ContextMenuSeparator />
      <ContextMenuItem inset onSelect={onToggleFullscreen}>
        전체 화면
      </ContextMenuItem>
      <ContextMenuItem
        inset
        onSelect={() => void tellFailure('스냅샷을 저장하지 못했어요', renderer.saveSnapshot())}
      >
        컷 추출 — 파일로 내려받기
      </ContextMenuItem>
      <ContextMenuItem
        inset
        onSelect={() => void tellFailure('스냅샷을 복사하지 못했어요', renderer.copySnapshot())}
      >
        컷 추출 — 복사하기
      </ContextMenuItem>
      {overlayControls.length > 0 && <ContextMenuSeparator />}
      {overlayControls.map(({ id, label, isVisible }) => (
        <ContextMenuCheckboxItem
          key={id}
          checked={isVisible}
          onCheckedChange={(isTicked) => onOverlayVisibilityChange({ overlayId: id, isVisible: isTicked })}
        >
          {label}
        </ContextMenuCheckboxItem>
      ))}
    </ContextMenuContent>
  );
}
