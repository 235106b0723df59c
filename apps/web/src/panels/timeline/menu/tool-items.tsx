import { AudioLines, LayoutGrid, Rewind } from 'lucide-react';
import { ApplyAudioFadeCommand, RemoveAudioFadeCommand } from '../../../editor/commands/audio-fades.ts';
import { ApplySplitLayoutCommand, ToggleReverseCommand } from '../../../editor/commands/clip-tools.ts';
import { useEditor } from '../../../editor/use-editor.ts';
import { FADE_PRESET_SECONDS, type FadeSide, hasFade } from '../../../model/animation/audio-fades.ts';
import { canElementHaveAudio, isReversibleElement, isVisualElement } from '../../../model/elements/kinds.ts';
import { SPLIT_LAYOUTS, type SplitLayout } from '../../../model/elements/split-layouts.ts';
import type { ElementRef, TrackElement } from '../../../model/elements/types.ts';
import { mediaTimeFromSeconds } from '../../../model/time/media-time.ts';
import { ContextMenuItem, ContextMenuSeparator } from '../../../ui/context-menu.tsx';
import { EDGE_FADE_LABEL } from '../edit-points/labels.ts';
import { MenuNote, Submenu, ticked } from './submenu.tsx';

export interface ClipItemProps {
  clip: ElementRef;
  element: TrackElement;
}

export const AudioFadeMenuItems = (props: ClipItemProps) =>
  canElementHaveAudio(props.element) && (
    <Submenu icon={<AudioLines />} name="오디오 페이드">
      <AudioFadeSection {...props} side="in" label={EDGE_FADE_LABEL.head} />
      <ContextMenuSeparator />
      <AudioFadeSection {...props} side="out" label={EDGE_FADE_LABEL.tail} />
    </Submenu>
  );

function AudioFadeSection({ clip, element, side, label }: ClipItemProps & { side: FadeSide; label: string }) {
  const { command } = useEditor();
  const isFaded = hasFade({ element, side });
  const fade = (seconds: number) => {
    const duration = mediaTimeFromSeconds({ seconds });
    command.execute({ command: new ApplyAudioFadeCommand({ ...clip, side, duration }) });
  };
  return (
    <>
      <MenuNote>{ticked(label, isFaded)}</MenuNote>
      {FADE_PRESET_SECONDS.map((seconds) => (
        <ContextMenuItem key={seconds} onClick={() => fade(seconds)}>
          {seconds}초
        </ContextMenuItem>
      ))}
      {isFaded && (
        <ContextMenuItem
          variant="destructive"
          onClick={() => command.execute({ command: new RemoveAudioFadeCommand({ ...clip, side }) })}
        >
          {label} 떼기
        </ContextMenuItem>
      )}
    </>
  );
}

export function ReverseMenuItem({ clip, element }: ClipItemProps) {
  const { command } = useEditor();
  if (!isReversibleElement(element)) return null;
  return (
    <ContextMenuItem
      icon={<Rewind />}
      onClick={() => command.execute({ command: new ToggleReverseCommand(clip) })}
    >
      {'reversed' in element && element.reversed ? '역재생 끄기' : '역재생'}
    </ContextMenuItem>
  );
}

export function SplitScreenMenuItems(props: { element: TrackElement; selected: readonly ElementRef[] }) {
  const { element, selected: refs } = props;
  const { command, project } = useEditor();
  if (!isVisualElement(element) || refs.length < 2) return null;
  const apply = (layout: SplitLayout) => {
    const { width: canvasWidth, height: canvasHeight } = project.getActive().settings.canvasSize;
    command.execute({ command: new ApplySplitLayoutCommand({ refs, layout, canvasWidth, canvasHeight }) });
  };
  return (
    <Submenu icon={<LayoutGrid />} name="분할 화면">
      <MenuNote>{refs.length}개 고름 · 위에서부터 순서대로 놓습니다</MenuNote>
      <ContextMenuSeparator />
      {SPLIT_LAYOUTS.filter(({ cells }) => cells.length <= refs.length).map((layout) => (
        <ContextMenuItem key={layout.id} onClick={() => apply(layout)}>
          {layout.name}
        </ContextMenuItem>
      ))}
    </Submenu>
  );
}
