/** Puts an entry of the effects library on a clip, as one step of the history. */
import { type AnimationPreset, getPreset, PRESET_SECONDS } from '../model/animation/presets.ts';
import { presetIdFromEffectType } from '../model/effects/catalog-ids.ts';
import { MOSAIC_EFFECT_TYPE } from '../model/effects/folders.ts';
import { isVisualElement } from '../model/elements/kinds.ts';
import type { ElementRef } from '../model/elements/types.ts';
import { DEFAULT_CANVAS_SIZE } from '../model/project/project.ts';
import { mediaTimeFromSeconds } from '../model/time/media-time.ts';
import type { MediaTime } from '../model/time/types.ts';
import { ApplyAnimationPresetCommand } from './commands/animation-presets.ts';
import { AddClipEffectCommand } from './commands/effects.ts';
import type { Editor } from './editor.ts';

type Target = ElementRef & { readonly editor: Editor };

/** A preset's command for the open project's canvas. */
export function buildPresetCommand({
  editor,
  ...input
}: Target & { preset: AnimationPreset; span: MediaTime }): ApplyAnimationPresetCommand {
  // With no project open the default canvas size stands in, so a command can still be built.
  const { width, height } = editor.project.getActiveOrNull()?.settings.canvasSize ?? DEFAULT_CANVAS_SIZE;
  return new ApplyAnimationPresetCommand({ ...input, canvasWidth: width, canvasHeight: height });
}

export function setMosaicEnabled({ editor, enabled, ...clip }: Target & { enabled: boolean }): void {
  const element = editor.timeline.getElementByRef(clip);
  // Nothing is updated for a missing clip, one that isn't visual, or one already in the wanted
  // state. A parameter that was never set counts as off, so turning the mosaic off there changes
  // nothing.
  if (!element || !isVisualElement(element) || (element.params['mosaic.enabled'] === true) === enabled)
    return;
  editor.timeline.updateElements({
    updates: [{ ...clip, patch: { params: { 'mosaic.enabled': enabled } } }],
  });
}

/** False for a preset that doesn't exist. */
export function applyPresetToClip(input: Target & { presetId: string; spanSeconds?: number }): boolean {
  // True means that the preset was found and its command handed to the editor; it doesn't tell
  // whether the clip changed.
  const { editor, trackId, elementId, presetId, spanSeconds = PRESET_SECONDS } = input;
  const preset = getPreset({ id: presetId });
  if (!preset) return false;
  const span = mediaTimeFromSeconds({ seconds: spanSeconds });
  editor.command.execute({ command: buildPresetCommand({ editor, trackId, elementId, preset, span }) });
  return true;
}

/** Takes a preset's id, the mosaic's or an effect's; says whether there is such a thing. */
export function applyEffectToClip(input: Target & { effectType: string; spanSeconds?: number }): boolean {
  // Presets are looked for first, then the mosaic, and any other type becomes an effect command.
  // Only the preset path can answer false.
  const { editor, trackId, elementId, effectType } = input;
  const presetId = presetIdFromEffectType({ effectType });
  // The spread also carries `spanSeconds` along, which matters for presets alone; the other two
  // branches leave it unused.
  if (presetId !== null) return applyPresetToClip({ ...input, presetId });
  // The mosaic is a switch among the clip's parameters, not an added effect, so applying it again
  // to a clip that has it does nothing.
  if (effectType === MOSAIC_EFFECT_TYPE) setMosaicEnabled({ editor, trackId, elementId, enabled: true });
  else editor.command.execute({ command: new AddClipEffectCommand({ trackId, elementId, effectType }) });
  return true;
}
