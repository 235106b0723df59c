import { getFrameDuration } from '../../../model/time/frame-rate.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import type { CanvasRenderer } from '../../../render/canvas-renderer.ts';
import type { RootNode } from '../../../render/nodes.ts';
import { renderQueue } from '../../../render/render-queue.ts';

interface Wanted {
  readonly renderer: CanvasRenderer;
  readonly tree: RootNode;
  readonly time: MediaTime;
}

/**
 * Keeps the canvas at the frame that is wanted now. One render runs at a time, and frames that pass meanwhile are
 * left out. A frame that is on the canvas already costs nothing.
 */
export class FrameKeeper {
  #shown: { readonly renderer: CanvasRenderer; readonly tree: RootNode; readonly frame: number } | null =
    null;

  /** The frame would look different now. */
  readonly invalidate = (): void => {
    this.#shown = null;
  };

  show({ renderer, tree, time }: Wanted): void {
    const frame = Math.floor(time / getFrameDuration(renderer));
    const shown = this.#shown;
    if (shown?.renderer === renderer && shown.tree === tree && shown.frame === frame) return;
    const rendering = renderQueue.runIfIdle('preview', () => renderer.render({ node: tree, time }));
    if (!rendering) return;
    this.#shown = { renderer, tree, frame };
    // The next change of the scene or the playhead draws again.
    rendering.catch((error) => console.error('The preview could not draw a frame:', error));
  }
}

/** Hears when the shown frame may look different: others used the canvas, or a font arrived. Gives what ends it. */
export function onFrameOutdated(listener: () => void): () => void {
  const stop = renderQueue.onFinished((user) => {
    if (user !== 'preview') listener();
  });
  document.fonts.addEventListener('loadingdone', listener);
  return () => {
    stop();
    document.fonts.removeEventListener('loadingdone', listener);
  };
}
