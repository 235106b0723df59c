import { useState } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { choosePreset } from '../../../model/project/canvas-size.ts';
import type { CanvasSize } from '../../../model/project/types.ts';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../../ui/select.tsx';
import { Separator } from '../../../ui/separator.tsx';
import {
  findCanvasPreset,
  findOriginalSize,
  formatCanvasSize,
  PREVIEW_CANVAS_PRESETS,
} from './canvas-size.ts';
import { CanvasSizeDialog } from './canvas-size-dialog.tsx';

const ORIGINAL = 'original';
const CUSTOM = 'custom';

export function AspectRatioSelect() {
  const { project, media } = useEditor();
  const canvasSize = useEditor((editor) => editor.project.getActive().settings.canvasSize);
  const [isDialogOpen, setIsDialogOpen] = useState(false);
  const preset = findCanvasPreset(canvasSize);

  const apply = (size: CanvasSize) => {
    const change = choosePreset(project.getActive().settings, size);
    if (change) void project.updateSettings({ settings: change });
  };
  const choose = (value: string) => {
    if (value === CUSTOM) {
      setIsDialogOpen(true);
      return;
    }
    const size =
      value === ORIGINAL
        ? findOriginalSize(media.getAssets())
        : PREVIEW_CANVAS_PRESETS.find(({ label }) => label === value);
    if (size) apply({ width: size.width, height: size.height });
  };

  return (
    <>
      <Select value={preset?.label ?? ''} onValueChange={choose}>
        <SelectTrigger
          aria-label="영상 비율"
          className="shrink-0 gap-0.5 pr-1 pl-2 text-xs data-placeholder:text-foreground"
        >
          <SelectValue placeholder={formatCanvasSize(canvasSize)} />
        </SelectTrigger>
        <SelectContent>
          <SelectItem value={ORIGINAL}>원본</SelectItem>
          <Separator className="my-1" />
          {PREVIEW_CANVAS_PRESETS.map(({ label }) => (
            <SelectItem key={label} value={label}>
              {label}
            </SelectItem>
          ))}
          <Separator className="my-1" />
          <SelectItem value={CUSTOM}>직접 입력…</SelectItem>
        </SelectContent>
      </Select>
      <CanvasSizeDialog
        open={isDialogOpen}
        onOpenChange={setIsDialogOpen}
        initialSize={canvasSize}
        onApply={apply}
      />
    </>
  );
}
