/*
 * Builds the menu rows that add, swap or remove a transition at a cut between clips. A clip's menu
 * first looks up a single cut, then hands that same cut to the rows for the default, for the types
 * and for removal, so that they all act on one boundary. Changes go through chooseTransition or
 * setTransition; the rows keep no state of their own.
 */
import { ArrowLeftRight } from 'lucide-react';
import { useEditor } from '../../../editor/use-editor.ts';
import type { ElementRef } from '../../../model/elements/types.ts';
import { dissolveTransition, listTransitionDefinitions } from '../../../model/transitions/definitions.ts';
import {
  findDefaultTransitionTarget,
  hasRoom,
  type TransitionSide,
} from '../../../model/transitions/targets.ts';
import { ContextMenuItem, ContextMenuSeparator } from '../../../ui/context-menu.tsx';
import { type Cut, chooseTransition, setTransition } from '../edit-points/edits.ts';
import { formatSeconds } from '../edit-points/labels.ts';
import { MenuNote, Submenu, ticked } from './submenu.tsx';

export const DefaultTransitionItem = ({ name, onClick }: { name: string; onClick: () => void }) => (
  <ContextMenuItem icon={<ArrowLeftRight />} textRight="Ctrl Shift D" onClick={onClick}>
    기본 전환 적용 ({name})
  </ContextMenuItem>
);

export function TransitionTypeItems({ cut }: { cut: Cut }) {
  const editor = useEditor();
  // With no transition at the cut, `current?.type` is undefined, equals no listed type, and so no
  // row is ticked.
  return listTransitionDefinitions().map(({ type, name }) => (
    <ContextMenuItem key={type} onClick={() => chooseTransition(editor, cut, type)}>
      {ticked(name, type === cut.boundary.current?.type)}
    </ContextMenuItem>
  ));
}

export function RemoveTransitionItem({ cut }: { cut: Cut }) {
  const editor = useEditor();
  // The separator leaves together with the item, so the menu never ends in a lone line.
  if (!cut.boundary.current) return null;
  return (
    <>
      <ContextMenuSeparator />
      <ContextMenuItem variant="destructive" onClick={() => setTransition(editor, cut, null)}>
        전환 떼기
      </ContextMenuItem>
    </>
  );
}

const SIDE_LABELS = { before: '앞쪽 경계', after: '뒤쪽 경계' } as const;

/** In a clip's menu, if it touches another clip. */
export function TransitionMenuItems({
  clip,
  preferredSide,
}: {
  clip: ElementRef;
  preferredSide: TransitionSide;
}) {
  const editor = useEditor();
  const track = useEditor(({ timeline }) => timeline.getTrackById(clip));
  // A clip whose track is not found leaves `cut` falsy, and the menu then adds nothing. The labels
  // below read the side from the cut that was found, not from `preferredSide`.
  const cut = track && findDefaultTransitionTarget({ track, elementId: clip.elementId, preferredSide });
  if (!cut) return null;
  const { boundary, side } = cut;
  return (
    <>
      <DefaultTransitionItem
        name={`${dissolveTransition.name} · ${SIDE_LABELS[side]}`}
        onClick={() => chooseTransition(editor, cut)}
      />
      <Submenu icon={<ArrowLeftRight />} name="전환 효과">
        <MenuNote>
          {SIDE_LABELS[side]} ·{' '}
          {hasRoom(boundary) ? `최대 ${formatSeconds(boundary.maxDuration)}` : '넣을 수 없음'}
        </MenuNote>
        <ContextMenuSeparator />
        {hasRoom(boundary) ? (
          <TransitionTypeItems cut={cut} />
        ) : (
          <MenuNote>클립이 너무 짧아 전환을 넣을 수 없습니다.</MenuNote>
        )}
        <RemoveTransitionItem cut={cut} />
      </Submenu>
    </>
  );
}
