/** Films that are inserted between others, make way, or come back keep their separated sounds. */
import { mapShared } from '../../lib/map-shared.ts';
import { byStartThenId } from '../elements/order.ts';
import { isHeardWith, LIP_SYNC } from '../elements/source-audio.ts';
import type { TrackElement } from '../elements/types.ts';
import { getSceneElements, mapSceneTracks, withElements } from '../project/scene-tracks.ts';
import { getElementEnd } from '../project/tracks.ts';
import type { SceneTracks } from '../project/types.ts';
import type { MediaTime } from '../time/types.ts';
import { haveRoom } from './room.ts';

/** Sounds, each with its film, or the parts of it. There may be thousands: each clip is compared only with the films beside it. */
export function findSounds(
  films: readonly TrackElement[],
  clips: readonly TrackElement[],
): ReadonlyMap<TrackElement, readonly TrackElement[]> {
  const left = films.toSorted((a, b) => b.startTime - a.startTime);
  const sounds = new Map<TrackElement, readonly TrackElement[]>();
  for (const clip of clips.toSorted(byStartThenId)) {
    const isOver = (film?: TrackElement) => film !== undefined && getElementEnd(film) <= clip.startTime;
    while (isOver(left.at(-1))) left.pop();
    const after = left.findLastIndex(({ startTime }) => startTime >= getElementEnd(clip));
    const heard = left.slice(after + 1).filter((film) => isHeardWith(film, clip));
    // A sound that was fitted to the lips may reach into the film beside its own.
    const parts = heard.filter(
      (film) =>
        Math.min(getElementEnd(film), getElementEnd(clip)) - Math.max(film.startTime, clip.startTime) >
        LIP_SYNC,
    );
    if (heard.length) sounds.set(clip, (parts.length ? parts : heard).toReversed());
  }
  return sounds;
}

/**
 * A drag that moves other films, too, takes the separated sounds of all of them along. What the user has `dragged` stays
 * where it was put. A sound under several parts of its film goes with the first. Where one has no room, a track stands as
 * it keeps the most of them with their films: as the drag has left it, or as it was before.
 */
export function takeSoundsAlong(input: {
  before: SceneTracks;
  after: SceneTracks;
  dragged: ReadonlySet<string>;
  /** Whether films made way: then no other clip beside their sounds moves, though ripple editing closed a gap there. */
  isInserted: boolean;
}): SceneTracks {
  const { before, after, dragged, isInserted } = input;
  const starts = new Map(getSceneElements({ tracks: after }).map(({ id, startTime }) => [id, startTime]));
  const shiftOf = ({ id, startTime }: TrackElement) => (starts.get(id) ?? startTime) - startTime;
  const isLeft = ({ id }: TrackElement) => !dragged.has(id);
  if (!before.main.elements.some((film) => isLeft(film) && shiftOf(film) !== 0)) return after;

  const overlaid = before.overlay.flatMap(({ elements }): readonly TrackElement[] => elements);
  const old = new Map<string, MediaTime>();
  const wanted = new Map<string, MediaTime>();
  for (const { elements } of before.audio) {
    // A film's copy that lies over it doesn't hold its sound back.
    const sounds = new Map([
      ...findSounds(overlaid, elements),
      ...findSounds(before.main.elements, elements),
    ]);
    const placed = isInserted && sounds.size > 0 ? elements : [...sounds.keys()];
    for (const clip of placed.filter(isLeft)) {
      const parts = sounds.get(clip) ?? [];
      const film = parts.find(isLeft) ?? parts[0];
      old.set(clip.id, clip.startTime);
      wanted.set(clip.id, clip.startTime + (film ? shiftOf(film) : 0));
    }
  }
  const countInPlace = (clips: readonly TrackElement[]) =>
    clips.filter(({ id, startTime }) => wanted.get(id) === startTime).length;
  return mapSceneTracks({
    tracks: after,
    update: (track) => {
      const placeAt = (starts: ReadonlyMap<string, MediaTime>) =>
        mapShared<TrackElement>(track.elements, (one) => {
          const startTime = starts.get(one.id) ?? one.startTime;
          return startTime === one.startTime ? one : { ...one, startTime };
        });
      const [best = track.elements] = [placeAt(wanted), track.elements, placeAt(old)]
        .filter(haveRoom)
        .toSorted((a, b) => countInPlace(b) - countInPlace(a));
      return withElements(track, best);
    },
  });
}
