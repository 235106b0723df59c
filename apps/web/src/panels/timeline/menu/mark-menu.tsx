import { ArrowLeftRight } from 'lucide-react';
import { useEditor } from '../../../editor/use-editor.ts';
import { CATALOG_GROUP_TITLES } from '../../../model/effects/catalog-ids.ts';
import { TICKS_PER_SECOND } from '../../../model/time/media-time.ts';
import { EDGE_PRESET_KIND } from '../../../model/timeline/edge-fades.ts';
import {
  type CutPoint,
  type EdgePoint,
  type EditPoint,
  findEditPoint,
} from '../../../model/timeline/edit-points.ts';
import { dissolveTransition } from '../../../model/transitions/definitions.ts';
import { defaultTransitionDuration, hasRoom } from '../../../model/transitions/targets.ts';
import type { TransitionBoundary } from '../../../model/transitions/windows.ts';
import { ContextMenuItem, ContextMenuSeparator } from '../../../ui/context-menu.tsx';
import { chooseTransition, setLength } from '../edit-points/edits.ts';
import { EDGE_FADE_LABEL, EDGE_NAME, formatSeconds } from '../edit-points/labels.ts';
import type { Mark } from '../edit-points/marks.ts';
import { MenuNote, Submenu, ticked } from './submenu.tsx';
import { DefaultTransitionItem, RemoveTransitionItem, TransitionTypeItems } from './transition-items.tsx';

const BADGE_LENGTH_PRESET_SECONDS = [0.5, 1, 1.5, 2, 3];

/** For the marker of a cut or an edge, and for the badge of a transition or a fade. */
export function MarkMenuItems({ kind, point: ref }: Mark) {
  const point = useEditor(({ scenes }) => {
    const tracks = scenes.getActiveSceneOrNull()?.tracks;
    return tracks && findEditPoint({ tracks, point: ref });
  });
  if (!point) return null;
  if (kind === 'badge') return <LengthItems point={point} />;
  return point.kind === 'cut' ? <CutItems point={point} /> : <EdgeItems point={point} />;
}

function describeRoom(boundary: TransitionBoundary): string {
  if (!hasRoom(boundary)) return '클립이 너무 짧음';
  const repeats = boundary.maxWithoutRepeat < defaultTransitionDuration();
  return `전환 최대 ${formatSeconds(boundary.maxDuration)}${repeats ? ' · 여유분이 모자라 끝 프레임을 반복해요' : ''}`;
}

function CutItems({ point }: { point: CutPoint }) {
  const editor = useEditor();
  return (
    <>
      <MenuNote>
        편집점 · {formatSeconds(point.time)} · {describeRoom(point.boundary)}
      </MenuNote>
      <ContextMenuSeparator />
      <DefaultTransitionItem name={dissolveTransition.name} onClick={() => chooseTransition(editor, point)} />
      <Submenu icon={<ArrowLeftRight />} name="전환 고르기">
        <TransitionTypeItems cut={point} />
      </Submenu>
      <RemoveTransitionItem cut={point} />
    </>
  );
}

function RemoveItem({ point, text }: { point: EditPoint; text: string }) {
  const editor = useEditor();
  return (
    <>
      <ContextMenuSeparator />
      <ContextMenuItem variant="destructive" onClick={() => setLength(editor, point, null)}>
        {text}
      </ContextMenuItem>
    </>
  );
}

function EdgeItems({ point }: { point: EdgePoint }) {
  const editor = useEditor();
  const { kind, time, length } = point;
  return (
    <>
      <MenuNote>
        {EDGE_NAME[kind]} · {formatSeconds(time)} · 이웃 없음
      </MenuNote>
      <ContextMenuSeparator />
      <DefaultTransitionItem
        name={EDGE_FADE_LABEL[kind]}
        onClick={() => setLength(editor, point, defaultTransitionDuration())}
      />
      {length !== null && (
        <RemoveItem point={point} text={`${CATALOG_GROUP_TITLES[EDGE_PRESET_KIND[kind]]} 애니메이션 떼기`} />
      )}
    </>
  );
}

function LengthItems({ point }: { point: EditPoint }) {
  const editor = useEditor();
  const { kind, length, maxLength } = point;
  const offered = BADGE_LENGTH_PRESET_SECONDS.filter((seconds) => seconds * TICKS_PER_SECOND <= maxLength);
  return (
    <>
      <MenuNote>
        {kind !== 'cut' && `${EDGE_FADE_LABEL[kind]} `}길이 (최대 {formatSeconds(maxLength)})
      </MenuNote>
      {offered.map((seconds) => (
        <ContextMenuItem key={seconds} onClick={() => setLength(editor, point, seconds * TICKS_PER_SECOND)}>
          {ticked(`${seconds}초`, Math.abs((length ?? 0) / TICKS_PER_SECOND - seconds) < 0.01)}
        </ContextMenuItem>
      ))}
      <RemoveItem point={point} text="삭제" />
    </>
  );
}
