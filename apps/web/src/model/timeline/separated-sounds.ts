/** Films that are inserted between others, make way, or come back keep their separated sounds. */
import { byStartThenId } from '../elements/order.ts';
import { isHeardWith } from '../elements/source-audio.ts';
import type { TrackElement } from '../elements/types.ts';
import { getElementEnd } from '../project/tracks.ts';
import type { MediaTime } from '../time/types.ts';

/** Sounds with their films. There may be thousands: each clip is compared only with the films beside it. */
export function findSounds(
  films: readonly TrackElement[],
  clips: readonly TrackElement[],
): ReadonlyMap<TrackElement, TrackElement> {
  const left = films.toSorted((a, b) => b.startTime - a.startTime);
  const sounds = new Map<TrackElement, TrackElement>();
  for (const clip of clips.toSorted(byStartThenId)) {
    const isOver = (film?: TrackElement) => film !== undefined && getElementEnd(film) <= clip.startTime;
    while (isOver(left.at(-1))) left.pop();
    const after = left.findLastIndex(({ startTime }) => startTime >= getElementEnd(clip));
    // A sound that was fitted to the lips may reach into the film beside its own.
    const timeShared = (film: TrackElement) =>
      Math.min(getElementEnd(film), getElementEnd(clip)) - Math.max(film.startTime, clip.startTime);
    const [film] = left
      .slice(after + 1)
      .filter((one) => isHeardWith(one, clip))
      .toSorted((a, b) => timeShared(b) - timeShared(a));
    if (film) sounds.set(clip, film);
  }
  return sounds;
}

/** Where sounds start to stay with their films, once these have new starts; all by their ids. */
export function followFilms(input: {
  films: readonly TrackElement[];
  clips: readonly TrackElement[];
  newStarts: ReadonlyMap<string, MediaTime>;
}): ReadonlyMap<string, MediaTime> {
  const { films, clips, newStarts } = input;
  return new Map(
    [...findSounds(films, clips)].map(([sound, film]) => {
      const newStart = newStarts.get(film.id) ?? film.startTime;
      return [sound.id, sound.startTime + newStart - film.startTime];
    }),
  );
}
