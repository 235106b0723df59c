import type { Size } from '../../core/index.ts';
import type { Bytes } from '../../core/pixel-block.ts';
import type { ElementAnimations } from '../../model/animation/types.ts';
import type { ParsedLut } from '../../model/color/lut/types.ts';
import type { ImageElement, VideoElement } from '../../model/elements/types.ts';
import type { MediaTime } from '../../model/time/types.ts';
import type { Picture } from '../picture.ts';

export interface PictureMoment {
  readonly localTime: MediaTime;
  readonly animations?: ElementAnimations;
}

export interface WorkSizes {
  /** Of the whole picture that is worked on. */
  readonly picture: Size;
  /** Of the cropped source, which that may be a smaller copy of. Settings count in its pixels. */
  readonly original: Size;
}

/** Whole rows of a picture; all of them, unless several threads share the work. */
export interface Band extends Size, WorkSizes {
  readonly data: Bytes;
  /** The row of the picture that it begins with. */
  readonly top: number;
}

export type FindLut = (ref: string) => ParsedLut | undefined;

/** One kind of work on the pixels of a film or image, before it is placed on the canvas. */
export interface PictureStage<Settings, Step = Settings> {
  /** What the clip asks for, read once when the scene is built; undefined when there is nothing to do. */
  read(element: VideoElement | ImageElement): Settings | undefined;
  /** What is to be done at a moment. Steps are plain data: they go to other threads, and equal ones give one picture. */
  steps(settings: Settings, moment: PictureMoment): readonly Step[] | Promise<readonly Step[]>;
  /** Changes the rows in place. */
  apply(band: Band, step: Step, findLut: FindLut): void;
  /** How many rows above and below a row decide what becomes of it. */
  reach?(step: Step, sizes: WorkSizes): number;
  lutRefs?(step: Step): readonly string[];
  /** For a step that is drawn on a canvas instead. */
  drawing?(step: Step): ((picture: Picture, isOpaque: boolean) => OffscreenCanvas) | undefined;
  makesTransparent?(step: Step): boolean;
}
