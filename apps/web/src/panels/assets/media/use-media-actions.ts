/*
 * Returns the operations a media panel runs on its assets. Adding turns the selected ids into a
 * sequence with offsets, builds an element for each entry and inserts it into the timeline.
 * Removing goes through the action bus instead of touching the project here.
 */
import { toast } from 'sonner';
import { invokeAction } from '../../../actions/bus.ts';
import { useEditor } from '../../../editor/use-editor.ts';
import { buildElementFromAsset } from '../../../model/elements/builders.ts';
import type { MediaAsset } from '../../../model/project/types.ts';
import { addMediaTime } from '../../../model/time/media-time.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import { sequenceSelected } from './media-list.ts';

/** What can be done with the listed assets. */
export function useMediaActions(orderedAssets: readonly MediaAsset[]) {
  const { timeline, project } = useEditor();
  return {
    /** One after the other, as listed. */
    add: ({ ids, startTime }: { ids: readonly string[]; startTime: MediaTime }) => {
      // Offsets count from the common start, not from the clip before: with a start of 10 s and
      // offsets of 0 and 4 s, the clips begin at 10 and 14 s.
      const sequence = sequenceSelected({ orderedAssets, selectedIds: ids });
      for (const { asset, offset } of sequence) {
        const element = buildElementFromAsset({
          asset,
          startTime: addMediaTime({ a: startTime, b: offset }),
        });
        timeline.insertElement({ element, placement: { mode: 'auto' } });
      }
      // One clip, or none, is added without a message.
      if (sequence.length > 1) toast.success(`${sequence.length}개를 이어서 올렸어요`);
    },
    remove: (assetIds: readonly string[]) => {
      const projectId = project.getActiveOrNull()?.metadata.id;
      // Without an open project there is no id to act on, so nothing is invoked.
      if (projectId) invokeAction('remove-media-assets', { projectId, assetIds });
    },
  };
}
