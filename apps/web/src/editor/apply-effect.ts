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
  const { width, height } = editor.project.getActiveOrNull()?.settings.canvasSize ?? DEFAULT_CANVAS_SIZE;
  return new ApplyAnimationPresetCommand({ ...input, canvasWidth: width, canvasHeight: height });
}

export function setMosaicEnabled({ editor, enabled, ...clip }: Target & { enabled: boolean }): void {
  const element = editor.timeline.getElementByRef(clip);
  if (!element || !isVisualElement(element)) return;
  editor.timeline.updateElements({
    updates: [{ ...clip, patch: { params: { 'mosaic.enabled': enabled } } }],
  });
}

/** False for a preset that doesn't exist. */
export function applyEffectToClip(input: Target & { effectType: string; spanSeconds?: number }): boolean {
  const { editor, trackId, elementId, effectType, spanSeconds = PRESET_SECONDS } = input;
  const clip = { trackId, elementId };
  const presetId = presetIdFromEffectType({ effectType });
  if (presetId !== null) {
    const preset = getPreset({ id: presetId });
    if (!preset) return false;
    const span = mediaTimeFromSeconds({ seconds: spanSeconds });
    editor.command.execute({ command: buildPresetCommand({ editor, ...clip, preset, span }) });
  } else if (effectType === MOSAIC_EFFECT_TYPE) setMosaicEnabled({ editor, ...clip, enabled: true });
  else editor.command.execute({ command: new AddClipEffectCommand({ ...clip, effectType }) });
  return true;
}
