import { hasMediaId } from '../../model/elements/kinds.ts';
import { BatchCommand } from '../command.ts';
import { AddMediaAssetCommand } from '../commands/media-assets.ts';
import { PasteCommand } from '../commands/paste-elements.ts';
import type { ClipboardHandler, EntryOf } from './types.ts';

export const ElementsClipboardHandler: ClipboardHandler<EntryOf<'elements'>> = {
  type: 'elements',

  canCopy: ({ selectedElements }) => selectedElements.length > 0,

  copy({ editor, selectedElements }) {
    const found = editor.timeline.getElementsWithTracks({ elements: selectedElements });
    const items = found.map(({ track, element: { id: _, ...element } }) => ({
      trackId: track.id,
      trackType: track.type,
      element,
    }));
    const mediaIds = new Set(found.map(({ element }) => hasMediaId(element) && element.mediaId));
    const assets = editor.media.getAssets().filter(({ id }) => mediaIds.has(id));
    return items.length ? { type: 'elements', items, assets } : null;
  },

  /** Files that the open project lacks come along, in the same step. */
  paste({ entry: { items, assets }, context: { editor, time } }) {
    if (items.length === 0) return null;
    const paste = new PasteCommand({ time, clipboardItems: items });
    const projectId = editor.project.getActive().metadata.id;
    const present = new Set(editor.media.getAssets().map(({ id }) => id));
    const additions = assets
      .filter(({ id }) => !present.has(id))
      // The address that it had in its own project ended with that.
      .map((asset) => ({ ...asset, url: URL.createObjectURL(asset.file) }))
      .map((asset) => new AddMediaAssetCommand({ projectId, asset }));
    return additions.length ? new BatchCommand([...additions, paste]) : paste;
  },
};
