import { useEffect, useRef, useState } from 'react';
import { useEditor } from '../../editor/use-editor.ts';
import { DEFAULT_CANVAS_SIZE } from '../../model/project/project.ts';
import { calculateTotalDuration } from '../../model/project/scene-tracks.ts';
import { mediaTimeToSeconds } from '../../model/time/media-time.ts';
import { Button } from '../../ui/button.tsx';
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../ui/dialog.tsx';
import { Progress } from '../../ui/progress.tsx';
import { CoverController } from './cover-controller.ts';
import { CoverPicker } from './cover-picker.tsx';
import { formatBytes, formatDuration, formatMbps } from './format.ts';
import { runExport } from './run-export.ts';
import { estimateBytes, makeExportSettings, resolveOutput } from './settings.ts';
import { SettingsForm } from './settings-form.tsx';
import { useOutputSizes } from './use-output-sizes.ts';

interface ExportDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/**
 * Every opening begins with fresh settings and stands for the scene and canvas that are open then; closing cancels an
 * export under way.
 */
export function ExportDialog({ open, onOpenChange }: ExportDialogProps) {
  const { project } = useEditor();
  const change = (isOpen: boolean) => {
    if (!isOpen) project.cancelExport();
    onOpenChange(isOpen);
  };
  return (
    <Dialog open={open} onOpenChange={change}>
      <DialogContent aria-describedby={undefined} className="flex max-w-220 flex-col overflow-hidden">
        <ExportForm onClose={() => change(false)} />
      </DialogContent>
    </Dialog>
  );
}

function ExportForm({ onClose }: { onClose: () => void }) {
  const editor = useEditor();
  const project = useEditor((one) => one.project.getActiveOrNull());
  const [scene] = useState(() => ({
    sceneId: editor.scenes.getActiveSceneOrNull()?.id ?? '',
    canvasSize: project?.settings.canvasSize ?? DEFAULT_CANVAS_SIZE,
  }));
  const tracks = useEditor(({ scenes }) => scenes.getScenes().find(({ id }) => id === scene.sceneId)?.tracks);
  const duration = tracks ? mediaTimeToSeconds({ time: calculateTotalDuration({ tracks }) }) : 0;
  const isExporting = useEditor((one) => one.project.getExportState().isExporting);
  const result = useEditor((one) => one.project.getExportState().result);
  const [settings, setSettings] = useState(() => makeExportSettings(project?.metadata.name ?? ''));
  const [covers] = useState(() => new CoverController(editor, scene));
  const [isUnderWay, setUnderWay] = useState(false);
  const sizeAt = useOutputSizes(scene.canvasSize, settings.format);
  const isShown = useRef(true);

  useEffect(() => void covers.drawPlayhead(), [covers]);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
      editor.project.cancelExport();
      editor.project.clearExportState();
    };
  }, [editor]);

  if (!project) return null;
  const output = resolveOutput(settings, sizeAt(settings.resolution));
  const bytes = estimateBytes({
    durationSeconds: duration,
    videoBps: output.videoBitrate,
    audioBps: settings.includeAudio ? settings.audioBitrate : 0,
  });
  const start = async () => {
    const cover = covers.getCover().picture;
    setUnderWay(true); // also while the finished film is sent on its way
    const outcome = await runExport({ editor, project, scene, settings, output, cover, bytes });
    setUnderWay(false);
    // The dialog may be closed by now, and another one may be open.
    if (!isShown.current || outcome === 'failed' || outcome === 'refused') return;
    editor.project.clearExportState();
    if (outcome === 'delivered') onClose();
  };

  return (
    <>
      <DialogHeader>
        <DialogTitle className="truncate">내보내기 — {settings.name || project.metadata.name}</DialogTitle>
      </DialogHeader>
      <DialogBody className="min-h-0 overflow-y-auto">
        {result && !result.success && !result.cancelled ? (
          <div role="alert" className="flex flex-col items-center gap-4 py-16 text-center">
            <p className="text-destructive text-sm">{result.error || '알 수 없는 오류'}</p>
            <Button variant="outline" onClick={start}>
              다시 시도
            </Button>
          </div>
        ) : (
          <div className="grid gap-8 md:grid-cols-2">
            <CoverPicker
              covers={covers}
              canvasSize={scene.canvasSize}
              duration={duration}
              isDisabled={isExporting}
            />
            <SettingsForm
              settings={settings}
              project={project}
              sizeAt={sizeAt}
              bytes={bytes}
              isDisabled={isExporting}
              onChange={(changes) => setSettings({ ...settings, ...changes })}
            />
          </div>
        )}
      </DialogBody>
      <DialogFooter className="items-center sm:justify-between">
        <p className="text-muted-foreground text-xs tabular-nums">
          길이 {formatDuration({ seconds: duration })} · 약 {formatBytes({ bytes })} · {output.width}×
          {output.height} · {formatMbps({ bps: output.videoBitrate })}
        </p>
        {isExporting ? (
          <ExportProgress />
        ) : (
          <div className="flex gap-2">
            <Button variant="outline" onClick={onClose}>
              닫기
            </Button>
            <Button disabled={duration <= 0 || isUnderWay} onClick={start}>
              내보내기
            </Button>
          </div>
        )}
      </DialogFooter>
    </>
  );
}

/** The only part that is drawn anew while the export moves on. */
function ExportProgress() {
  const { project } = useEditor();
  const percent = useEditor((editor) => Math.round(editor.project.getExportState().progress * 100));
  return (
    <div className="flex items-center gap-3">
      <Progress value={percent} aria-label="내보내기 진행률" className="w-44" />
      <span className="w-10 text-right text-sm tabular-nums">{percent}%</span>
      {/* It appears under the pointer that has started the export, where a double press must not end it. */}
      <Button variant="outline" onClick={({ detail }) => detail < 2 && project.cancelExport()}>
        취소
      </Button>
    </div>
  );
}
