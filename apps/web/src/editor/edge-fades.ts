/** Fades at the ends of clips that touch no other: each call is one step of the history. */
import { getPreset } from '../model/animation/presets.ts';
import type { ElementRef } from '../model/elements/types.ts';
import { getElementEnd } from '../model/project/tracks.ts';
import type { MediaTime } from '../model/time/types.ts';
import { EDGE_FADE_PRESET_ID, EDGE_PRESET_KIND, type EdgeSide } from '../model/timeline/edge-fades.ts';
import { defaultTransitionDuration, getTransitionClips } from '../model/transitions/targets.ts';
import { buildPresetCommand } from './apply-effect.ts';
import { BatchCommand } from './command.ts';
import { RemoveAnimationPresetCommand } from './commands/animation-presets.ts';
import { SetClipTransitionCommand } from './commands/transitions.ts';
import type { Editor } from './editor.ts';

interface Edge extends ElementRef {
  readonly editor: Editor;
  readonly side: EdgeSide;
}

/** Takes the place of the transition at that edge, and of any other entrance or exit. */
export function applyEdgeFade(input: Edge & { span?: MediaTime }): void {
  const { editor, trackId, elementId, side, span = defaultTransitionDuration() } = input;
  const preset = getPreset({ id: EDGE_FADE_PRESET_ID[side] });
  const track = editor.timeline.getTrackById({ trackId });
  const element = editor.timeline.getElementByRef(input);
  if (!preset || !track || !element) return;
  const outgoing = getTransitionClips(track).find(
    (one) =>
      one.transitionOut && (side === 'tail' ? one === element : getElementEnd(one) === element.startTime),
  );
  const removal =
    outgoing && new SetClipTransitionCommand({ trackId, elementId: outgoing.id, transition: null });
  const fade = buildPresetCommand({ editor, trackId, elementId, preset, span });
  editor.command.execute({ command: removal ? new BatchCommand([removal, fade]) : fade });
}

/** Removes the entrance or exit, whichever it is. */
export function removeEdgeFade({ editor, trackId, elementId, side }: Edge): void {
  const kind = EDGE_PRESET_KIND[side];
  editor.command.execute({ command: new RemoveAnimationPresetCommand({ trackId, elementId, kind }) });
}
