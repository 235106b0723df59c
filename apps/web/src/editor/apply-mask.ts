import { clamp } from '../lib/numbers.ts';
import { isMaskableElement } from '../model/elements/kinds.ts';
import type { ElementRef, MaskableElement } from '../model/elements/types.ts';
import { type MaskShapeChange, resolveMaskShapeChange } from '../model/masks/catalog.ts';
import { buildDefaultMaskInstance } from '../model/masks/registry.ts';
import type { MaskInstance, MaskType } from '../model/masks/types.ts';
import { getDrawnBox } from '../render/scene/element-bounds.ts';
import type { Editor } from './editor.ts';

interface MaskRequest extends ElementRef {
  readonly editor: Pick<Editor, 'timeline' | 'playback' | 'project' | 'media'>;
  readonly maskType: MaskType;
}

/** A new mask that suits the clip as it is drawn at the playhead, or as near to it as the clip reaches. */
export function buildMaskForClip({ editor, maskType, ...ref }: MaskRequest): MaskInstance {
  const { timeline, playback, project, media } = editor;
  const [{ track, element } = {}] = timeline.getElementsWithTracks({ elements: [ref] });
  const isTrackHidden = track && 'hidden' in track && track.hidden;
  if (!element || !isMaskableElement(element) || element.hidden || isTrackHidden) {
    return buildDefaultMaskInstance({ maskType });
  }
  const { startTime, duration } = element;
  const elementSize = getDrawnBox({
    element,
    canvasSize: project.getActive().settings.canvasSize,
    mediaAssets: media.getAssets(),
    currentTime: clamp({ value: playback.getCurrentTime(), min: startTime, max: startTime + duration - 1 }),
  });
  return buildDefaultMaskInstance({ maskType, elementSize });
}

/** Gives a clip a mask of this shape, or its mask this shape, in one step of the history. */
export function applyMaskToClip(
  request: MaskRequest,
):
  | { ok: true; change: MaskShapeChange; elementType: MaskableElement['type'] }
  | { ok: false; reason: 'not-found' | 'not-maskable' } {
  const { editor, trackId, elementId, maskType } = request;
  const element = editor.timeline.getElementByRef({ trackId, elementId });
  if (!element) return { ok: false, reason: 'not-found' };
  if (!isMaskableElement(element)) return { ok: false, reason: 'not-maskable' };
  const { kind, masks } = resolveMaskShapeChange({
    masks: element.masks ?? [],
    maskType,
    buildDefault: () => buildMaskForClip(request),
  });
  if (kind !== 'same')
    editor.timeline.updateElements({ updates: [{ trackId, elementId, patch: { masks } }] });
  return { ok: true, change: kind, elementType: element.type };
}
