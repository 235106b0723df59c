import type { ElementAnimations } from '../model/animation/types.ts';
import type { ImageElement, VideoElement } from '../model/elements/types.ts';
import type { MediaTime } from '../model/time/types.ts';
import type { PictureSource } from './frame/frame-types.ts';

/** A clip's own picture on its way to the compositor. */
export interface Picture {
  readonly source: PictureSource;
  readonly width: number;
  readonly height: number;
  /** Tells apart the pictures of one canvas that is drawn on again and again. */
  readonly contentKey?: string;
}

export interface PictureMoment {
  readonly localTime: MediaTime;
  readonly animations?: ElementAnimations;
}

/** One step of work on the pixels of a film or image, before it is placed on the canvas. */
export interface PictureStage<Settings> {
  /** What the clip asks for, read once when the scene is built; undefined when there is nothing to do. */
  readonly read: (element: VideoElement | ImageElement) => Settings | undefined;
  /** Returns a new picture, or the given one when it stays as it is. */
  readonly draw: (input: { picture: Picture; settings: Settings; moment: PictureMoment }) => Picture;
  /** The same settings give another picture at another time of the clip. */
  readonly changesOverTime?: boolean;
}
