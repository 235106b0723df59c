/** The library's cards, and what becomes of a click on one and of a drag. */
import { toast } from 'sonner';
import { applyEffectToClip } from '../../../editor/apply-effect.ts';
import { applyMaskToClip } from '../../../editor/apply-mask.ts';
import { SetClipTransitionCommand } from '../../../editor/commands/transitions.ts';
import type { EditorCore } from '../../../editor/core.ts';
import { ANIMATION_PRESETS } from '../../../model/animation/presets.ts';
import { MOSAIC_EFFECT_TYPE } from '../../../model/effects/folders.ts';
import { buildEffectsPanelTree, type EffectsPanelItem } from '../../../model/effects/panel-tree.ts';
import { effectsRegistry } from '../../../model/effects/registry.ts';
import { getEffectTargetTypes } from '../../../model/effects/targets.ts';
import type { ElementRef } from '../../../model/elements/types.ts';
import { MASK_SHAPES, maskTypeFromEffectType } from '../../../model/masks/catalog.ts';
import type { TimelineDragData } from '../../../model/timeline/drag-source.ts';
import { listTransitionDefinitions } from '../../../model/transitions/definitions.ts';
import {
  defaultTransitionDuration,
  pickDefaultTransitionTarget,
} from '../../../model/transitions/targets.ts';
import { usePropertiesStore } from '../../properties/properties-store.ts';

/** One card stands for all masks: the shape is chosen on the clip. */
export const buildLibrary = () =>
  buildEffectsPanelTree({
    presets: ANIMATION_PRESETS,
    effects: [
      ...effectsRegistry.getAll(),
      { type: MOSAIC_EFFECT_TYPE, name: '모자이크', keywords: ['mosaic', '가리기', '블러'] },
    ],
    masks: [
      {
        type: 'rectangle',
        name: '마스크',
        keywords: ['가리기', '오리기', ...MASK_SHAPES.map(({ name }) => name)],
      },
    ],
    transitions: listTransitionDefinitions(),
  });

/**
 * Presets and masks travel as effects too and are told apart by their id, which serves as the
 * effect type. The target types go along so that a drop target can tell from the drag data which
 * elements the card is meant for.
 */
export const dragDataOf = ({ kind, id, name }: EffectsPanelItem): TimelineDragData =>
  kind === 'transition'
    ? { type: 'transition', id, name, transitionType: id }
    : {
        type: 'effect',
        id,
        name,
        effectType: id,
        targetElementTypes: getEffectTargetTypes({ effectType: id }),
      };

/**
 * The keys are the reasons that the two apply functions return, including those passed on from the
 * transition picker and the mask helper. As Refusal is derived from them, a new reason fails type
 * checking until it has a text here.
 */
const REFUSALS = {
  'no-selection': '전환을 넣을 클립을 먼저 고르세요 — 또는 클립 끝에 끌어다 놓으세요',
  'no-boundary': '맞닿은 클립이 없어요 — 전환은 두 클립 사이에 들어가요',
  'no-room': '겹칠 여유분이 없어요 — 클립을 조금 짧게 자르면 넣을 수 있어요',
  'not-one-clip': '클립을 하나 고른 뒤 누르세요 — 또는 클립 위로 끌어다 놓으세요',
  'not-maskable': '이 클립에는 마스크를 걸 수 없어요 — 동영상·사진·도형 클립을 고르세요',
  'not-found': '고른 클립을 찾지 못했어요 — 클립을 다시 고르세요',
  'wrong-clip': '이 클립에는 이 효과를 걸 수 없어요',
};

/** Null when it was applied. */
type Refusal = keyof typeof REFUSALS | null;

function applyTransition(
  editor: EditorCore,
  { id: type }: EffectsPanelItem,
  selection: readonly ElementRef[],
): Refusal {
  // The target is worked out from the tracks of the active scene and the selection. When there is
  // none, the kind of the pick is itself the reason to show.
  const pick = pickDefaultTransitionTarget({ tracks: editor.scenes.getActiveScene().tracks, selection });
  if (pick.kind !== 'ok') return pick.kind;
  const { trackId, boundary } = pick.target;
  const transition = { type, duration: defaultTransitionDuration() };
  // The transition is set on the outgoing clip of the boundary, so that clip's id is what the
  // command needs, even if the user selected the other one.
  editor.command.execute({
    command: new SetClipTransitionCommand({ trackId, elementId: boundary.outgoing.id, transition }),
  });
  return null;
}

/**
 * Handles the cards that aren't transitions. Masks branch off first, because their helper makes
 * its own checks and returns its own reasons; the checks further down are for effects and presets.
 */
function applyToClip(
  editor: EditorCore,
  { id: effectType, name }: EffectsPanelItem,
  selection: readonly ElementRef[],
): Refusal {
  const [clip] = selection;
  // Refuses both an empty selection and one of several clips, so a card is never put on many clips
  // at once.
  if (!clip || selection.length > 1) return 'not-one-clip';
  const maskType = maskTypeFromEffectType({ effectType });
  if (maskType) {
    const result = applyMaskToClip({ editor, ...clip, maskType });
    if (!result.ok) return result.reason;
    // Opens the masks tab for this type of element, where the shape is chosen.
    usePropertiesStore.getState().setActiveTab({ elementType: result.elementType, tabId: 'masks' });
    // Only replacing a mask is announced, since it changes one the clip already had.
    if (result.change === 'replace') toast.info(`마스크 모양을 ‘${name}’ 으로 바꿨어요`);
    return null;
  }
  // A selection holds references, and the clip behind one may no longer be found.
  const element = editor.timeline.getElementByRef(clip);
  if (!element) return 'not-found';
  // The same target types that a drag carries are checked here, so a click and a drag go by one
  // rule.
  if (!getEffectTargetTypes({ effectType }).includes(element.type)) return 'wrong-clip';
  applyEffectToClip({ editor, ...clip, effectType });
  return null;
}

/** Puts a card on what is selected, or says why it can't. */
export function applyCard(editor: EditorCore, card: EffectsPanelItem): void {
  // A transition needs a boundary between clips, any other card a single clip. Both functions take
  // the same arguments and return a refusal, so the rest is shared.
  const apply = card.kind === 'transition' ? applyTransition : applyToClip;
  const refusal = apply(editor, card, editor.selection.getSelectedElements());
  if (refusal) toast.info(REFUSALS[refusal]);
}
