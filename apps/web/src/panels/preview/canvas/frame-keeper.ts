import type { CanvasSize } from '../../../model/project/types.ts';
import { getFrameDuration } from '../../../model/time/frame-rate.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import type { CanvasRenderer } from '../../../render/canvas-renderer.ts';
import { renderQueue } from '../../../render/render-queue.ts';
import type { RootNode } from '../../../render/scene/nodes.ts';
import { subscribeLuts } from '../../../storage/lut-library.ts';

interface Wanted {
  readonly renderer: CanvasRenderer;
  readonly tree: RootNode;
  readonly time: MediaTime;
  /** In pixels; the whole picture is drawn, whatever its size. */
  readonly size: CanvasSize;
  readonly isDraft: boolean;
}

type Shown = Omit<Wanted, 'time'> & { readonly frame: number };

const isSame = (a: Shown, b: Shown) =>
  a.renderer === b.renderer &&
  a.tree === b.tree &&
  a.frame === b.frame &&
  a.size.width === b.size.width &&
  a.isDraft === b.isDraft;

/**
 * Keeps the canvas at the frame that is wanted now. One render runs at a time, and frames that pass meanwhile are
 * left out. A frame that is on the canvas already costs nothing.
 */
export class FrameKeeper {
  readonly #onDrawn: (tree: RootNode) => void;
  #shown: Shown | null = null;

  constructor(onDrawn: (tree: RootNode) => void) {
    this.#onDrawn = onDrawn;
  }

  /** The frame would look different now. */
  readonly invalidate = (): void => {
    this.#shown = null;
  };

  show({ time, ...wanted }: Wanted): void {
    const { renderer, tree, size, isDraft } = wanted;
    const next = { ...wanted, frame: Math.floor(time / getFrameDuration(renderer)) };
    if (this.#shown && isSame(this.#shown, next)) return;
    const rendering = renderQueue.runIfIdle('preview', () => {
      renderer.setSize(size);
      return renderer.render({ node: tree, time, isDraft });
    });
    if (!rendering) return;
    this.#shown = next;
    // The next change of the scene or the playhead draws again.
    rendering.then(
      () => this.#onDrawn(tree),
      (error) => console.error('The preview could not draw a frame:', error),
    );
  }
}

/** Hears when the shown frame may look different: others used the canvas, or a font or table arrived. Gives what ends it. */
export function onFrameOutdated(listener: () => void): () => void {
  const stop = renderQueue.onFinished((user) => {
    if (user !== 'preview') listener();
  });
  const stopLuts = subscribeLuts(listener);
  document.fonts.addEventListener('loadingdone', listener);
  return () => {
    stop();
    stopLuts();
    document.fonts.removeEventListener('loadingdone', listener);
  };
}
