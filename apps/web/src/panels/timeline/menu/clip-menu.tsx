import {
  Copy,
  CopyPlus,
  Diamond,
  Eye,
  EyeOff,
  Group,
  Replace,
  Scissors,
  Search,
  Trash2,
  Ungroup,
  Unlink,
  Volume2,
  VolumeX,
} from 'lucide-react';
import { isElementMuted } from '../../../audio/gain.ts';
import { GroupElementsCommand, UngroupElementsCommand } from '../../../editor/commands/grouping.ts';
import { useEditor } from '../../../editor/use-editor.ts';
import { canElementBeHidden, canElementHaveAudio, hasMediaId } from '../../../model/elements/kinds.ts';
import { findMediaAsset, isSameElement } from '../../../model/elements/queries.ts';
import { SOURCE_AUDIO_ACTION_LABELS } from '../../../model/elements/source-audio.ts';
import type { ElementRef, TrackElement } from '../../../model/elements/types.ts';
import { mediaSupportsAudio } from '../../../model/project/media-type.ts';
import { getExpandedRows } from '../../../model/timeline/lanes.ts';
import type { TransitionSide } from '../../../model/transitions/targets.ts';
import { ContextMenuItem, ContextMenuSeparator } from '../../../ui/context-menu.tsx';
import { useAssetsPanelStore } from '../../assets/assets-panel-store.ts';
import { useTimelineStore } from '../timeline-store.ts';
import { useSourceAudio } from '../use-source-audio.ts';
import { ActionMenuItem } from './action-menu-item.tsx';
import { AutomationMenuItems } from './automation-items.tsx';
import { AudioFadeMenuItems, ReverseMenuItem, SplitScreenMenuItems } from './tool-items.tsx';
import { TransitionMenuItems } from './transition-items.tsx';

interface ItemProps {
  element: TrackElement;
  /** Several clips are selected, and this one is among them. */
  isOneOfMany: boolean;
}

/** What can be done with a clip; `side` is the half that was clicked. */
export function ClipMenuItems({ clip, side }: { clip: ElementRef; side: TransitionSide }) {
  const element = useEditor(({ timeline }) => timeline.getElementByRef(clip));
  const selected = useEditor(({ selection }) => selection.getSelectedElements());
  if (!element) return null;
  const isOneOfMany = selected.length > 1 && selected.some((one) => isSameElement(one, clip));
  const isOnlyOne = selected.length === 1;
  return (
    <>
      <ActionMenuItem icon={<Scissors />} action="split">
        분할
      </ActionMenuItem>
      <TransitionMenuItems clip={clip} preferredSide={side} />
      <AudioFadeMenuItems clip={clip} element={element} />
      <ReverseMenuItem clip={clip} element={element} />
      <AutomationMenuItems element={element} />
      <GroupingMenuItems clip={clip} element={element} selected={selected} />
      <SplitScreenMenuItems element={element} selected={selected} />
      <ActionMenuItem icon={<Copy />} action="copy-selected">
        복사
      </ActionMenuItem>
      {isOnlyOne && (
        <ActionMenuItem icon={<CopyPlus />} action="duplicate-selected">
          복제
        </ActionMenuItem>
      )}
      <MuteMenuItem element={element} isOneOfMany={isOneOfMany} />
      <SourceAudioMenuItem clip={clip} />
      <VisibilityMenuItem element={element} isOneOfMany={isOneOfMany} />
      <KeyframesMenuItem element={element} />
      {isOnlyOne && hasMediaId(element) && <MediaMenuItems mediaId={element.mediaId} />}
      <ContextMenuSeparator />
      <ActionMenuItem variant="destructive" icon={<Trash2 />} action="delete-selected">
        {isOneOfMany ? `${selected.length}개 삭제` : `${element.type === 'text' ? '텍스트' : '클립'} 삭제`}
      </ActionMenuItem>
    </>
  );
}

interface GroupingProps {
  clip: ElementRef;
  element: TrackElement;
  selected: readonly ElementRef[];
}

function GroupingMenuItems({ clip, element, selected }: GroupingProps) {
  const { command } = useEditor();
  if (element.groupId) {
    return (
      <ContextMenuItem
        icon={<Ungroup />}
        onClick={() => command.execute({ command: new UngroupElementsCommand({ refs: [clip] }) })}
      >
        그룹 풀기
      </ContextMenuItem>
    );
  }
  if (selected.length < 2) return null;
  return (
    <ContextMenuItem
      icon={<Group />}
      onClick={() => command.execute({ command: new GroupElementsCommand({ refs: selected }) })}
    >
      그룹으로 묶기 ({selected.length}개)
    </ContextMenuItem>
  );
}

function MuteMenuItem({ element, isOneOfMany }: ItemProps) {
  const asset = useEditor(({ media }) => findMediaAsset({ element, mediaAssets: media.getAssets() }));
  if (!canElementHaveAudio(element) || !mediaSupportsAudio({ media: asset })) return null;
  const isMuted = isElementMuted({ element });
  return (
    <ActionMenuItem
      icon={isMuted && !isOneOfMany ? <VolumeX /> : <Volume2 />}
      action="toggle-elements-muted-selected"
    >
      {isMuted ? '음소거 해제' : '음소거'}
    </ActionMenuItem>
  );
}

function SourceAudioMenuItem({ clip }: { clip: ElementRef }) {
  const { target, action } = useSourceAudio();
  if (!action || !target || !isSameElement(target, clip)) return null;
  return (
    <ActionMenuItem icon={action === 'unlink' ? <Unlink /> : <Scissors />} action="toggle-source-audio">
      {SOURCE_AUDIO_ACTION_LABELS[action]}
    </ActionMenuItem>
  );
}

function VisibilityMenuItem({ element, isOneOfMany }: ItemProps) {
  if (!canElementBeHidden(element)) return null;
  return (
    <ActionMenuItem
      icon={element.hidden && !isOneOfMany ? <Eye /> : <EyeOff />}
      action="toggle-elements-visibility-selected"
    >
      {element.hidden ? '보이기' : '숨기기'}
    </ActionMenuItem>
  );
}

function KeyframesMenuItem({ element }: { element: TrackElement }) {
  const { expandedElementIds, toggleElementExpanded } = useTimelineStore();
  if (getExpandedRows(element).length === 0) return null;
  return (
    <ContextMenuItem icon={<Diamond />} onClick={() => toggleElementExpanded(element.id)}>
      {expandedElementIds.has(element.id) ? '키프레임 접기' : '키프레임 펼치기'}
    </ContextMenuItem>
  );
}

function MediaMenuItems({ mediaId }: { mediaId: string }) {
  const requestRevealMedia = useAssetsPanelStore((state) => state.requestRevealMedia);
  return (
    <>
      <ContextMenuItem icon={<Search />} onClick={() => requestRevealMedia(mediaId)}>
        미디어에서 찾기
      </ContextMenuItem>
      <ContextMenuItem icon={<Replace />} disabled>
        미디어 바꾸기
      </ContextMenuItem>
    </>
  );
}
