/*
 * Lays out the controls of the preview in a grid of three columns: time, play button, and a group
 * for view and capture. The two outer columns share the free width equally, which keeps the play
 * button in the middle however long the time is. In a narrow container the last group spans the
 * three columns and so moves to a row of its own. Only the fullscreen toggle comes from the
 * parent.
 */
import { Maximize } from 'lucide-react';
import { Button } from '../../../ui/button.tsx';
import { Separator } from '../../../ui/separator.tsx';
import { AspectRatioSelect } from './aspect-ratio-select.tsx';
import { PreviewPlayButton } from './play-button.tsx';
import { SnapshotMenu } from './snapshot-menu.tsx';
import { PreviewTimeDisplay } from './time-display.tsx';
import { PreviewZoomControl } from './zoom-control.tsx';

export const PreviewToolbar = ({ onToggleFullscreen }: { onToggleFullscreen: () => void }) => (
  <div className="@container shrink-0">
    <div
      role="toolbar"
      aria-label="미리보기 도구"
      className="grid grid-cols-[minmax(0,1fr)_auto_minmax(0,1fr)] items-center gap-x-1 p-2"
    >
      <PreviewTimeDisplay />
      <PreviewPlayButton />
      <div className="@max-xl:col-span-3 flex items-center justify-end gap-1">
        <PreviewZoomControl />
        <AspectRatioSelect />
        <Separator orientation="vertical" className="data-[orientation=vertical]:h-4" />
        <SnapshotMenu />
        <Button
          variant="ghost"
          size="icon"
          className="size-7"
          aria-label="전체 화면"
          onClick={onToggleFullscreen}
        >
          <Maximize />
        </Button>
      </div>
    </div>
  </div>
);
