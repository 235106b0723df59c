import type { MediaTime } from '../model/time/types.ts';
import type { RootNode, VideoParams } from '../render/scene/nodes.ts';
import { videoCache } from '../storage/video-cache.ts';

type FilmClip = Pick<VideoParams, 'mediaId' | 'instanceId' | 'timeOffset' | 'duration'>;

const endOf = ({ timeOffset, duration }: FilmClip) => timeOffset + duration;

/** Closes the decoder of each clip after its last frame: a film cut into hundreds of clips has hundreds of them. */
export class FilmReaders {
  /** The first to end stands last. */
  readonly #open: FilmClip[];

  constructor(tree: RootNode) {
    this.#open = tree.children
      .map(({ params }) => params)
      .filter((params): params is FilmClip => 'instanceId' in params)
      .sort((a, b) => endOf(b) - endOf(a));
  }

  closeUntil(time: MediaTime): void {
    for (let clip = this.#open.at(-1); clip && endOf(clip) <= time; clip = this.#open.at(-1)) {
      videoCache.closeReader({ mediaId: clip.mediaId, requesterId: clip.instanceId });
      this.#open.pop();
    }
  }
}
