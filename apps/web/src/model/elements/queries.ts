import { findElementRefs, getSceneElements } from '../project/scene-tracks.ts';
import { getElementEnd } from '../project/tracks.ts';
import type { MediaAsset, SceneTracks } from '../project/types.ts';
import type { MediaTime } from '../time/types.ts';
import { hasMediaId } from './kinds.ts';
import type { ElementRef, TrackElement } from './types.ts';

export const isSameElement = (a: ElementRef, b: ElementRef): boolean =>
  a.elementId === b.elementId && a.trackId === b.trackId;

/** The imported file that a clip shows or plays. */
export const findMediaAsset = (input: {
  element: TrackElement;
  mediaAssets: readonly MediaAsset[];
}): MediaAsset | undefined => {
  const { element, mediaAssets } = input;
  return hasMediaId(element) ? mediaAssets.find(({ id }) => id === element.mediaId) : undefined;
};

/** The clips that a cut at this time would divide: those that only begin or end there are not among them. */
export const getElementsAtTime = ({ tracks, time }: { tracks: SceneTracks; time: MediaTime }): ElementRef[] =>
  findElementRefs({
    tracks,
    isWanted: (element) => element.startTime < time && time < getElementEnd(element),
  });

/** The fonts that must be there before the scene is drawn. */
export function getElementFontFamilies({ tracks }: { tracks: SceneTracks }): string[] {
  const families = getSceneElements({ tracks }).flatMap((element) => {
    const textMasks = 'masks' in element ? (element.masks ?? []).filter(({ type }) => type === 'text') : [];
    return [...(element.type === 'text' ? [element] : []), ...textMasks].map(
      ({ params }) => params.fontFamily,
    );
  });
  return [...new Set(families.filter((family) => typeof family === 'string'))];
}
