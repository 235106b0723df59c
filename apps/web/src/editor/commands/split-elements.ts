import { generateUUID } from '../../lib/uuid.ts';
import { splitElement } from '../../model/elements/split.ts';
import type { ElementRef, TrackElement } from '../../model/elements/types.ts';
import { withAnimations, withoutTransition } from '../../model/elements/update.ts';
import { mapSceneTracks, withElements } from '../../model/project/scene-tracks.ts';
import { getElementEnd } from '../../model/project/tracks.ts';
import type { SceneTracks } from '../../model/project/types.ts';
import type { MediaTime } from '../../model/time/types.ts';
import { trimAnimations } from '../../model/timeline/trim-animations.ts';
import { createElementSelectionResult, TracksCommand } from '../command.ts';
import { getElementIdsByTrack } from './named-elements.ts';
import { remapGroupId } from './remap-group.ts';

export interface SplitElementsInput {
  readonly elements: readonly ElementRef[];
  readonly splitTime: MediaTime;
  /** Which pieces stay. */
  readonly retainSide?: 'both' | 'left' | 'right';
}

/** Cuts clips in two. The left piece stays the clip it was; the right one is new. */
export class SplitElementsCommand extends TracksCommand<SplitElementsInput> {
  #rightSide: readonly ElementRef[] = [];

  getRightSideElements(): readonly ElementRef[] {
    return this.#rightSide;
  }

  protected change(tracks: SceneTracks): SceneTracks {
    const { elements, splitTime, retainSide = 'both' } = this.input;
    const named = getElementIdsByTrack(elements);
    const groups = new Map<string, string>();
    const rightSide: ElementRef[] = [];
    const split = (element: TrackElement, trackId: string): TrackElement[] => {
      const pieces = splitElement(element, splitTime);
      const cut = splitTime - element.startTime;
      // What is left alone ends or begins as when its edge is dragged there.
      if (retainSide === 'left') {
        return [withAnimations(pieces.left, trimAnimations(element, { from: 0, to: cut }))];
      }
      const right = remapGroupId({ element: pieces.right, remap: groups, nextId: generateUUID });
      rightSide.push({ trackId, elementId: right.id });
      if (retainSide === 'right') {
        return [withAnimations(right, trimAnimations(element, { from: cut, to: element.duration }))];
      }
      // The transition leads into the next clip, and that is now the right piece's neighbour.
      return [withoutTransition(pieces.left), right];
    };
    const isCut = (element: TrackElement) =>
      element.startTime < splitTime && splitTime < getElementEnd(element);
    const changed = mapSceneTracks({
      tracks,
      update: (track) => {
        const ids = named.get(track.id);
        if (!ids) return track;
        return withElements(
          track,
          track.elements.flatMap((element): TrackElement[] =>
            ids.has(element.id) && isCut(element) ? split(element, track.id) : [element],
          ),
        );
      },
    });
    this.#rightSide = rightSide;
    if (rightSide.length) this.result = createElementSelectionResult(rightSide);
    return changed;
  }
}
