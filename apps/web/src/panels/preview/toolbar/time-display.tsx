/*
 * Shows the playhead time, which can be edited, beside the total length of the timeline. A time
 * typed into the field comes back through onTimeChange and goes to playback.seek, with the
 * duration passed along so that the field can snap to it.
 */
import { useEditor } from '../../../editor/use-editor.ts';
import { usePlayheadTime } from '../../../editor/use-playhead-time.ts';
import { formatTimecode } from '../../../model/time/media-time.ts';
import { EditableTimecode } from './editable-timecode.tsx';

export function PreviewTimeDisplay() {
  const { playback } = useEditor();
  const time = usePlayheadTime();
  const duration = useEditor(({ timeline }) => timeline.getTotalDuration());
  const fps = useEditor(({ project }) => project.getActive().settings.fps);
  return (
    <div className="flex min-w-0 items-center gap-1 overflow-hidden whitespace-nowrap text-xs tabular-nums">
      <EditableTimecode {...{ time, duration, fps }} onTimeChange={(change) => playback.seek(change)} />
      <span className="text-muted-foreground @max-sm:hidden">
        / {formatTimecode({ time: duration, rate: fps })}
      </span>
    </div>
  );
}
