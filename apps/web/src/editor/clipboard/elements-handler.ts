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
    return items.length ? { type: 'elements', items } : null;
  },

  paste: ({ entry, context }) =>
    entry.items.length ? new PasteCommand({ time: context.time, clipboardItems: entry.items }) : null,
};
