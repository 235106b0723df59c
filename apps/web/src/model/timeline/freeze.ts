/**
 * A film stands still for a moment, and all that follows on its track waits for it:
 *
 *     before   [ A       |      ][ B ]
 *     after    [ A       ][ still ][ rest ][ B ]
 */

import { generateUUID } from '../../lib/uuid.ts';
import { resolveEffectParamsAtTime, resolveElementParamsAtTime } from '../animation/values.ts';
import { isMovingFilm } from '../elements/kinds.ts';
import { getTimeJustBefore } from '../elements/source-span.ts';
import { splitElement } from '../elements/split.ts';
import type { ElementRef, TrackElement, VideoElement } from '../elements/types.ts';
import { withoutTransition } from '../elements/update.ts';
import { getElementEnd } from '../project/tracks.ts';
import type { SceneTracks, TimelineTrack } from '../project/types.ts';
import { TICKS_PER_SECOND } from '../time/media-time.ts';
import type { MediaTime } from '../time/types.ts';

const FREEZE_DURATION = 3 * TICKS_PER_SECOND;

const canFreezeAt = ({ element, playheadTime }: { element: TrackElement; playheadTime: MediaTime }) =>
  element.startTime < playheadTime && playheadTime < getElementEnd(element) && isMovingFilm(element);

/** The film under the playhead: a selected one if there is any, and that of the main track first. */
export function findFreezeTarget(input: {
  tracks: SceneTracks;
  selection: readonly ElementRef[];
  playheadTime: MediaTime;
}): ElementRef | null {
  const { tracks, selection, playheadTime } = input;
  const films = [tracks.main, ...tracks.overlay].flatMap((track: TimelineTrack) =>
    (track.elements as readonly TrackElement[])
      .filter((element) => canFreezeAt({ element, playheadTime }))
      .map(({ id }) => ({ trackId: track.id, elementId: id })),
  );
  return films.find((film) => selection.some((one) => one.elementId === film.elementId)) ?? films[0] ?? null;
}

function freezeElement(element: VideoElement, playheadTime: MediaTime): TrackElement[] {
  const { name, animations, transitionOut: _moved, effects, reversed, ...shared } = element;
  const localTime = playheadTime - element.startTime;
  const { left, right } = splitElement(element, playheadTime);
  // The frame with which the rest begins.
  const freezeSourceTime = reversed ? getTimeJustBefore(left.trimStart) : right.trimStart;
  const still: VideoElement = {
    ...shared,
    id: generateUUID(),
    name: `${name} (정지)`,
    startTime: playheadTime,
    duration: FREEZE_DURATION,
    trimStart: freezeSourceTime,
    freezeSourceTime,
    isSourceAudioEnabled: false,
    params: resolveElementParamsAtTime({ element, localTime }),
    ...(effects && {
      effects: effects.map((effect) => ({
        ...effect,
        params: resolveEffectParamsAtTime({ ...effect, effectId: effect.id, animations, localTime }),
      })),
    }),
  };
  return [withoutTransition({ ...left, name }), still, { ...right, name, startTime: getElementEnd(still) }];
}

/** The clips of a track after the freeze; the same list when this clip can't be frozen there. */
export function freezeFrame(input: {
  elements: readonly TrackElement[];
  elementId: string;
  playheadTime: MediaTime;
}): readonly TrackElement[] {
  const { elements, elementId, playheadTime } = input;
  const element = elements.find(({ id }) => id === elementId);
  if (element?.type !== 'video' || !canFreezeAt({ element, playheadTime })) return elements;
  return elements.flatMap((one) => {
    if (one === element) return freezeElement(element, playheadTime);
    return one.startTime < getElementEnd(element)
      ? one
      : { ...one, startTime: one.startTime + FREEZE_DURATION };
  });
}
