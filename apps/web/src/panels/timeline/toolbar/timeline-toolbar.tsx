import {
  AlignEndVertical,
  AlignStartVertical,
  Bookmark,
  Copy,
  Layers,
  Link,
  Magnet,
  Scissors,
  Trash2,
  Unlink,
  ZoomIn,
  ZoomOut,
} from 'lucide-react';
import { memo } from 'react';
import { useEditor } from '../../../editor/use-editor.ts';
import { SOURCE_AUDIO_ACTION_LABELS } from '../../../model/elements/source-audio.ts';
import {
  sliderToZoom,
  TIMELINE_ZOOM_BUTTON_FACTOR,
  TIMELINE_ZOOM_MAX,
  zoomToSlider,
} from '../../../model/timeline/zoom.ts';
import { Button } from '../../../ui/button.tsx';
import { FmRippleIcon } from '../../../ui/icons.tsx';
import { ScrollArea } from '../../../ui/scroll-area.tsx';
import { Slider } from '../../../ui/slider.tsx';
import {
  SplitButton,
  SplitButtonLeft,
  SplitButtonRight,
  SplitButtonSeparator,
} from '../../../ui/split-button.tsx';
import { TooltipProvider } from '../../../ui/tooltip.tsx';
import { GraphEditorButton } from '../graph/graph-editor-button.tsx';
import { useTimelineStore } from '../timeline-store.ts';
import { useSourceAudio } from '../use-source-audio.ts';
import { FreezeFrameButton } from './freeze-frame-button.tsx';
import { ScenesView } from './scenes-view.tsx';
import { ToolbarButton } from './toolbar-button.tsx';

const Divider = () => <div className="mx-1 h-6 w-px shrink-0 bg-border" />;

function SourceAudioButton() {
  const { action } = useSourceAudio();
  return (
    <ToolbarButton
      icon={action === 'unlink' ? <Unlink /> : <Link />}
      tooltip={SOURCE_AUDIO_ACTION_LABELS[action ?? 'extract']}
      action="toggle-source-audio"
      disabled={!action}
    />
  );
}

function BookmarkButton() {
  const isActive = useEditor(({ scenes, playback }) =>
    scenes.isBookmarked({ time: playback.getCurrentTime() }),
  );
  return (
    <ToolbarButton
      icon={<Bookmark />}
      tooltip={isActive ? '마커 제거' : '마커 추가'}
      action="toggle-bookmark"
      isActive={isActive}
    />
  );
}

const EditButtons = memo(() => (
  <div className="flex items-center gap-1">
    <ToolbarButton icon={<Scissors />} tooltip="클립 자르기" action="split" />
    <ToolbarButton icon={<AlignStartVertical />} tooltip="재생헤드 앞쪽 잘라내기" action="split-left" />
    <ToolbarButton icon={<AlignEndVertical />} tooltip="재생헤드 뒤쪽 잘라내기" action="split-right" />
    <SourceAudioButton />
    <ToolbarButton icon={<Copy />} tooltip="클립 복제" action="duplicate-selected" />
    <FreezeFrameButton />
    <ToolbarButton icon={<Trash2 />} tooltip="클립 삭제" action="delete-selected" />
    <Divider />
    <BookmarkButton />
    <GraphEditorButton />
  </div>
));

const SceneSwitcherButton = memo(() => {
  const name = useEditor(({ scenes }) => scenes.getActiveSceneOrNull()?.name);
  return (
    <SplitButton>
      <SplitButtonLeft>{name || '장면 없음'}</SplitButtonLeft>
      <SplitButtonSeparator />
      <ScenesView
        trigger={
          <SplitButtonRight aria-label="장면">
            <Layers />
          </SplitButtonRight>
        }
      />
    </SplitButton>
  );
});

interface ZoomProps {
  zoomLevel: number;
  minZoom: number;
  setZoomLevel: (zoomLevel: number) => void;
}

const ZoomControls = ({ zoomLevel, minZoom, setZoomLevel }: ZoomProps) => (
  <div className="flex items-center gap-1">
    <Button
      variant="text"
      size="icon"
      aria-label="축소"
      onClick={() => setZoomLevel(Math.max(minZoom, zoomLevel / TIMELINE_ZOOM_BUTTON_FACTOR))}
    >
      <ZoomOut />
    </Button>
    <Slider
      aria-label="확대/축소"
      className="w-28"
      min={0}
      max={1}
      step={0.005}
      value={zoomToSlider({ zoomLevel, minZoom })}
      onValueChange={(sliderPosition) => setZoomLevel(sliderToZoom({ sliderPosition, minZoom }))}
    />
    <Button
      variant="text"
      size="icon"
      aria-label="확대"
      onClick={() => setZoomLevel(Math.min(TIMELINE_ZOOM_MAX, zoomLevel * TIMELINE_ZOOM_BUTTON_FACTOR))}
    >
      <ZoomIn />
    </Button>
  </div>
);

const ModeToggles = memo(() => {
  const { snappingEnabled, rippleEditingEnabled, toggleSnapping, toggleRippleEditing } = useTimelineStore();
  return (
    <div className="flex items-center gap-1">
      <ToolbarButton
        icon={<Magnet />}
        tooltip="자동 스냅"
        action="toggle-snapping"
        isActive={snappingEnabled}
        onClick={toggleSnapping}
      />
      <ToolbarButton
        icon={<FmRippleIcon size={20} />}
        tooltip="리플 편집 (뒤 요소 자동 밀기)"
        action="toggle-ripple-editing"
        isActive={rippleEditingEnabled}
        onClick={toggleRippleEditing}
      />
    </div>
  );
});

/** The timeline's common edits, and how it is looked at. Only the latter is drawn anew with each step of the zoom. */
export const TimelineToolbar = (zoom: ZoomProps) => (
  <TooltipProvider delayDuration={200}>
    <ScrollArea className="scrollbar-hidden flex h-10 shrink-0 items-center justify-between gap-4 border-b px-2">
      <EditButtons />
      <SceneSwitcherButton />
      <div className="flex items-center">
        <ModeToggles />
        <Divider />
        <ZoomControls {...zoom} />
      </div>
    </ScrollArea>
  </TooltipProvider>
);
