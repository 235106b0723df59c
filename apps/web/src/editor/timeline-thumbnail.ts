import { calculateTotalDuration } from '../model/project/scene-tracks.ts';
import type { MediaAsset, ProjectSettings, SceneTracks } from '../model/project/types.ts';
import { CanvasRenderer } from '../render/canvas-renderer.ts';
import { renderQueue } from '../render/render-queue.ts';
import { buildScene } from '../render/scene/build-scene.ts';
import { getFirstVisualStartTime } from '../render/scene/first-visual.ts';
import { fitThumbnail, renderThumbnailDataUrl } from '../render/thumbnail.ts';

/** The first thing to see on a timeline, as the address of a JPEG; null when there is nothing to see. */
export async function renderTimelineThumbnail(input: {
  tracks: SceneTracks;
  mediaAssets: readonly MediaAsset[];
  settings: ProjectSettings;
  /** Gives way to another render instead of waiting for it. */
  canSkip: boolean;
}): Promise<string | null> {
  const { tracks, mediaAssets, settings, canSkip } = input;
  const time = getFirstVisualStartTime({ tracks });
  if (time === null) return null;
  const { canvasSize, background, fps } = settings;
  const duration = Math.max(1, calculateTotalDuration({ tracks }));
  const scene = { tracks, mediaAssets, duration, canvasSize, background };
  // One broken picture must not cost the project its thumbnail.
  const node = buildScene({ ...scene, skipsBrokenClips: true, requester: 'thumbnail' });
  const size = fitThumbnail(canvasSize);
  const renderer = new CanvasRenderer({ ...size, fps });
  const draw = async () => {
    await renderer.render({ node, time });
    return renderThumbnailDataUrl({
      ...size,
      draw: ({ context, width, height }) =>
        context.drawImage(renderer.getOutputCanvas(), 0, 0, width, height),
    });
  };
  return canSkip ? renderQueue.runIfIdle('thumbnail', draw) : renderQueue.run('thumbnail', draw);
}
