import type { ImageElement, VideoElement } from '../../model/elements/types.ts';
import type { PictureSource } from '../frame/frame-types.ts';
import type { Picture, PictureMoment, PictureStage } from '../picture.ts';
import { cropStage } from './crop.ts';

export interface ActivePictureStage {
  readonly key: string;
  readonly draw: (input: { picture: Picture; moment: PictureMoment }) => Picture;
  readonly changesOverTime: boolean;
}

/** Binds a stage to a clip's settings, so that stages of all kinds fit into one list. */
const activate =
  <Settings>(stage: PictureStage<Settings>) =>
  (element: VideoElement | ImageElement): ActivePictureStage[] => {
    const settings = stage.read(element);
    if (settings === undefined) return [];
    return [
      {
        key: JSON.stringify(settings),
        draw: ({ picture, moment }) => stage.draw({ picture, settings, moment }),
        changesOverTime: stage.changesOverTime ?? false,
      },
    ];
  };

/** In the order in which they are run. */
const PICTURE_STAGES = [activate(cropStage)];

export const readPictureStages = (element: VideoElement | ImageElement): ActivePictureStage[] =>
  PICTURE_STAGES.flatMap((stage) => stage(element));

/** So many clips can show one picture at the same time, each cropped its own way, before any is worked on again. */
const KEPT_RESULTS = 4;

/** The last results for each source: a still picture is worked on once, also when the scene is rebuilt. */
const results = new WeakMap<PictureSource, Map<string, Picture>>();

export function runPictureStages(input: {
  picture: Picture;
  stages: readonly ActivePictureStage[];
  moment: PictureMoment;
}): Picture {
  const { picture, stages, moment } = input;
  if (stages.length === 0) return picture;
  const time = stages.some((stage) => stage.changesOverTime) ? moment.localTime : '';
  const key = [picture.contentKey, time, ...stages.map((stage) => stage.key)].join('|');
  const known = results.get(picture.source) ?? new Map<string, Picture>();
  results.set(picture.source, known);
  const result =
    known.get(key) ??
    stages.reduce<Picture>((current, stage) => stage.draw({ picture: current, moment }), picture);
  // The one used last stands last.
  known.delete(key);
  known.set(key, result);
  const [oldest = ''] = known.keys();
  if (known.size > KEPT_RESULTS) known.delete(oldest);
  return result;
}
