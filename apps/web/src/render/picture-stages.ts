import type { ImageElement, VideoElement } from '../model/elements/types.ts';
import { cropStage } from './crop.ts';
import type { PictureSource } from './frame-types.ts';
import type { Picture, PictureMoment, PictureStage } from './picture.ts';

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

/** The last result for each source and clip: a still picture is worked on once, also when the scene is rebuilt. */
const results = new WeakMap<PictureSource, Map<string, { key: string; picture: Picture }>>();

export function runPictureStages(input: {
  picture: Picture;
  stages: readonly ActivePictureStage[];
  elementId: string;
  moment: PictureMoment;
}): Picture {
  const { picture, stages, elementId, moment } = input;
  if (stages.length === 0) return picture;
  const time = stages.some((stage) => stage.changesOverTime) ? moment.localTime : '';
  const key = [picture.contentKey, time, ...stages.map((stage) => stage.key)].join('|');
  const known = results.get(picture.source) ?? new Map();
  results.set(picture.source, known);
  const last = known.get(elementId);
  if (last?.key === key) return last.picture;
  const result = stages.reduce<Picture>(
    (current, stage) => stage.draw({ picture: current, moment }),
    picture,
  );
  known.set(elementId, { key, picture: result });
  return result;
}
