/** What becomes of something that is let go over the timeline. */

import { BatchCommand } from '../../../editor/command.ts';
import { InsertElementCommand } from '../../../editor/commands/insert-element.ts';
import { AddTrackCommand } from '../../../editor/commands/tracks.ts';
import type { EditorCore } from '../../../editor/core.ts';
import { applyTemplatePresetToDropped, buildTemplateElement } from '../../../editor/text-templates.ts';
import { needsClip } from '../../../model/effects/targets.ts';
import {
  buildEffectElement,
  buildElementFromAsset,
  buildGraphicElement,
  buildStickerElement,
  buildTextElement,
  toElementDurationTicks,
} from '../../../model/elements/builders.ts';
import type { ElementType, NewElement } from '../../../model/elements/types.ts';
import { getDisplayTracks } from '../../../model/project/scene-tracks.ts';
import { getTrackTypeForElementType } from '../../../model/project/tracks.ts';
import { getTextTemplate } from '../../../model/text/templates.ts';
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

const findTemplate = (data: TimelineDragData) =>
  data.type === 'text' ? getTextTemplate({ id: data.templateId }) : undefined;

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
    build: (data, startTime, editor) => {
      const { name, content } = data;
      const template = findTemplate(data);
      return template
        ? buildTemplateElement({ editor, template, startTime })
        : buildTextElement({ raw: { name, params: { content } }, startTime });
    },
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
      needsClip({ effectType }) ? null : buildEffectElement({ effectType, startTime }),
  },
  // It goes to a cut, not to a row.
  transition: { elementType: () => null, build: () => null },
};

const kindOf = (data: TimelineDragData) => DROP_KINDS[data.type] as DropKind<TimelineDragData>;

export const getDroppedElementType = (data: TimelineDragData): ElementType | null =>
  kindOf(data).elementType(data);

/** For finding a place with enough room. */
export function getDroppedDuration(editor: EditorCore, data: TimelineDragData): MediaTime {
  const seconds =
    data.type === 'media' ? findAsset(editor, data.id)?.duration : findTemplate(data)?.durationSeconds;
  return toElementDurationTicks({ seconds });
}

export function executeAssetDrop(editor: EditorCore, data: TimelineDragData, target: DropTarget): void {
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
  const insert = insertAtTarget(
    editor,
    element,
    effectRow < 0 ? target : { trackIndex: effectRow, isNewTrack: false },
  );
  const template = findTemplate(data);
  if (insert && template) applyTemplatePresetToDropped({ editor, template, insert });
}

/** One step of the history, also when it opens a row. */
export function insertAtTarget(
  editor: EditorCore,
  element: NewElement,
  { trackIndex, isNewTrack }: Pick<DropTarget, 'trackIndex' | 'isNewTrack'>,
): InsertElementCommand | null {
  const type = getTrackTypeForElementType({ elementType: element.type });
  const opening = isNewTrack ? new AddTrackCommand({ type, index: trackIndex }) : null;
  const trackId = opening?.getTrackId() ?? getDisplayTracks(editor.scenes.getActiveScene())[trackIndex]?.id;
  if (!trackId) return null;
  const insert = new InsertElementCommand({ element, placement: { mode: 'explicit', trackId } });
  editor.command.execute({ command: opening ? new BatchCommand([opening, insert]) : insert });
  return insert;
}
