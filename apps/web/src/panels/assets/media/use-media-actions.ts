import { toast } from 'sonner';
import { invokeAction } from '../../../actions/bus.ts';
import { useEditor } from '../../../editor/use-editor.ts';
import { buildElementFromMedia } from '../../../model/elements/builders.ts';
import type { MediaAsset } from '../../../model/project/types.ts';
import { addMediaTime } from '../../../model/time/media-time.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import { sequenceSelected } from './media-list.ts';

/** What can be done with the assets of the list around it. */
export function useMediaActions() {
  const { timeline, project } = useEditor();
  return {
    /** One after the other, as listed. */
    add: (input: { assets: readonly MediaAsset[]; ids: readonly string[]; startTime: MediaTime }) => {
      const { assets, ids, startTime } = input;
      const sequence = sequenceSelected({ orderedAssets: assets, selectedIds: ids });
      for (const { asset, offset, duration } of sequence) {
        const { id: mediaId, type: mediaType, name } = asset;
        const element = buildElementFromMedia({
          ...{ mediaId, mediaType, name, duration },
          startTime: addMediaTime({ a: startTime, b: offset }),
        });
        timeline.insertElement({ element, placement: { mode: 'auto' } });
      }
      if (sequence.length > 1) toast.success(`${sequence.length}개를 이어서 올렸어요`);
    },
    remove: (assetIds: readonly string[]) => {
      const projectId = project.getActiveOrNull()?.metadata.id;
      if (projectId) invokeAction('remove-media-assets', { projectId, assetIds });
    },
  };
}
