/** What becomes of something that is let go over the timeline. */

import { BatchCommand } from '../../../editor/command.ts';
import { InsertElementCommand } from '../../../editor/commands/insert-element.ts';
import { AddTrackCommand } from '../../../editor/commands/tracks.ts';
import type { EditorCore } from '../../../editor/core.ts';
import { isPresetEffectType } from '../../../model/effects/catalog-ids.ts';
import { isTavoClipEffect } from '../../../model/effects/clip-effects.ts';
import {
  buildEffectElement,
  buildElementFromAsset,
  buildGraphicElement,
  buildStickerElement,
  buildTextElement,
  toElementDurationTicks,
} from '../../../model/elements/builders.ts';
import type { ElementType, NewElement } from '../../../model/elements/types.ts';
import { isMaskEffectType } from '../../../model/masks/catalog.ts';
import { getDisplayTracks } from '../../../model/project/scene-tracks.ts';
import { getTrackTypeForElementType } from '../../../model/project/tracks.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import type { TimelineDragData } from '../../../model/timeline/drag-source.ts';
import type { DropTarget } from '../../../model/timeline/drop-target.ts';

type Payload<Type extends TimelineDragData['type']> = Extract<TimelineDragData, { type: Type }>;

interface DropKind<Data> {
  /** Null for what no row takes. */
  readonly elementType: (data: Data) => ElementType | null;
  /** The new clip; null when there is nothing to place. */
  readonly build: (data: Data, startTime: MediaTime, editor: EditorCore) => NewElement | null;
}

const findAsset = (editor: EditorCore, id: string) =>
  editor.media.getAssets().find((asset) => asset.id === id);

/** Effects of these kinds change a clip and mean nothing without one. */
const needsClip = (effectType: string): boolean =>
  isPresetEffectType({ effectType }) || isTavoClipEffect({ effectType }) || isMaskEffectType({ effectType });

const DROP_KINDS: { readonly [Type in TimelineDragData['type']]: DropKind<Payload<Type>> } = {
  media: {
    elementType: ({ mediaType }) => mediaType,
    build: ({ id }, startTime, editor) => {
      const asset = findAsset(editor, id);
      return asset ? buildElementFromAsset({ asset, startTime }) : null;
    },
  },
  text: {
    elementType: () => 'text',
    build: ({ name, content }, startTime) =>
      buildTextElement({ raw: { name, params: { content } }, startTime }),
  },
  sticker: {
    elementType: () => 'sticker',
    build: ({ stickerId, name }, startTime) => buildStickerElement({ stickerId, name, startTime }),
  },
  graphic: {
    elementType: () => 'graphic',
    build: ({ definitionId, name, params }, startTime) =>
      buildGraphicElement({ definitionId, name, params, startTime }),
  },
  effect: {
    elementType: () => 'effect',
    build: ({ effectType }, startTime) =>
      needsClip(effectType) ? null : buildEffectElement({ effectType, startTime }),
  },
  // It goes to a cut, not to a row.
  transition: { elementType: () => null, build: () => null },
};

const kindOf = (data: TimelineDragData) => DROP_KINDS[data.type] as DropKind<TimelineDragData>;

export const getDroppedElementType = (data: TimelineDragData): ElementType | null =>
  kindOf(data).elementType(data);

/** For finding a place with enough room. */
export function getDroppedDuration(editor: EditorCore, data: TimelineDragData): MediaTime {
  const seconds = data.type === 'media' ? findAsset(editor, data.id)?.duration : undefined;
  return toElementDurationTicks({ seconds });
}

export function dropAsset(editor: EditorCore, data: TimelineDragData, target: DropTarget): void {
  if (target.targetElement) {
    // Media that is dropped on a clip changes nothing.
    if (data.type === 'effect') {
      editor.timeline.addClipEffect({ ...target.targetElement, effectType: data.effectType });
    }
    return;
  }
  const element = kindOf(data).build(data, target.xPosition, editor);
  if (!element) return;
  const tracks = getDisplayTracks(editor.scenes.getActiveScene());
  // All effects gather on one row.
  const effectRow = element.type === 'effect' ? tracks.findIndex(({ type }) => type === 'effect') : -1;
  insertAtTarget(editor, element, effectRow < 0 ? target : { trackIndex: effectRow, isNewTrack: false });
}

/** One step of the history, also when it opens a row. */
export function insertAtTarget(
  editor: EditorCore,
  element: NewElement,
  { trackIndex, isNewTrack }: Pick<DropTarget, 'trackIndex' | 'isNewTrack'>,
): void {
  if (isNewTrack) {
    const type = getTrackTypeForElementType({ elementType: element.type });
    const track = new AddTrackCommand({ type, index: trackIndex });
    const placement = { mode: 'explicit', trackId: track.getTrackId() } as const;
    editor.command.execute({
      command: new BatchCommand([track, new InsertElementCommand({ element, placement })]),
    });
    return;
  }
  const track = getDisplayTracks(editor.scenes.getActiveScene())[trackIndex];
  if (track) editor.timeline.insertElement({ element, placement: { mode: 'explicit', trackId: track.id } });
}
