/** What is done at cuts and edges, from menus, badges, drops and keys alike. */
import { toast } from 'sonner';
import { SetClipTransitionCommand } from '../../../editor/commands/transitions.ts';
import { applyEdgeFade, removeEdgeFade } from '../../../editor/edge-fades.ts';
import type { Editor } from '../../../editor/editor.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import type { EditPoint } from '../../../model/timeline/edit-points.ts';
import {
  DEFAULT_TRANSITION_TYPE,
  type DefaultTransitionTarget,
  defaultTransitionDuration,
  hasRoom,
  pickDefaultTransitionTarget,
} from '../../../model/transitions/targets.ts';
import type { ElementTransition } from '../../../model/transitions/types.ts';
import { useTimelineStore } from '../timeline-store.ts';

export type Cut = Pick<DefaultTransitionTarget, 'trackId' | 'boundary'>;

export function setTransition(
  editor: Editor,
  { trackId, boundary }: Cut,
  transition: ElementTransition | null,
) {
  const elementId = boundary.outgoing.id;
  editor.command.execute({ command: new SetClipTransitionCommand({ trackId, elementId, transition }) });
}

/** At the default length, whatever the cut had before. */
export function chooseTransition(editor: Editor, cut: Cut, type = DEFAULT_TRANSITION_TYPE): void {
  if (hasRoom(cut.boundary)) setTransition(editor, cut, { type, duration: defaultTransitionDuration() });
  else toast.info('클립이 너무 짧아 전환을 넣을 수 없어요');
}

/** A transition keeps its type; any entrance or exit becomes a fade. Null removes what is there. */
export function setLength(editor: Editor, point: EditPoint, length: MediaTime | null): void {
  if (point.kind === 'cut') {
    const type = point.boundary.current?.type ?? DEFAULT_TRANSITION_TYPE;
    setTransition(editor, point, length === null ? null : { type, duration: length });
  } else if (length === null) removeEdgeFade({ editor, ...point, side: point.kind });
  else applyEdgeFade({ editor, ...point, side: point.kind, span: length });
}

/** At the selected point, else at a cut of the selected clips. */
export function applyDefaultTransition(editor: Editor): void {
  const point = useTimelineStore.getState().selectedEditPoint;
  if (point?.kind === 'cut') {
    const transition = { type: DEFAULT_TRANSITION_TYPE, duration: defaultTransitionDuration() };
    editor.command.execute({ command: new SetClipTransitionCommand({ ...point, transition }) });
  } else if (point) applyEdgeFade({ editor, ...point, side: point.kind });
  else applyToSelection(editor);
}

function applyToSelection(editor: Editor): void {
  const { tracks } = editor.scenes.getActiveScene();
  const pick = pickDefaultTransitionTarget({ tracks, selection: editor.selection.getSelectedElements() });
  if ('target' in pick) chooseTransition(editor, pick.target);
  else if (pick.kind === 'no-selection') toast.info('전환을 넣을 클립을 먼저 고르세요');
  else toast.info('맞닿은 클립이 없어요 — 전환은 두 클립 사이에 들어가요');
}
