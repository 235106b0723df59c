/** Films that are inserted between others, make way, or come back keep their separated sounds. */
import { byStartThenId } from '../elements/order.ts';
import { isHeardWith } from '../elements/source-audio.ts';
import type { TrackElement } from '../elements/types.ts';
import { getElementEnd } from '../project/tracks.ts';
import type { MediaTime } from '../time/types.ts';
import type { Span } from './room.ts';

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

/** Where the clips of an audio track start to stay with their films, by their ids; nothing if they have no room there. */
export function followFilms(input: {
  films: readonly TrackElement[];
  newStarts: ReadonlyMap<string, MediaTime>;
  clips: readonly TrackElement[];
  /** What else will stand on the track. */
  others: readonly Span[];
}): ReadonlyMap<string, MediaTime> {
  const { films, newStarts, clips, others } = input;
  const starts = new Map(
    [...findSounds(films, clips)].map(([sound, film]) => {
      const newStart = newStarts.get(film.id) ?? film.startTime;
      return [sound.id, sound.startTime + newStart - film.startTime];
    }),
  );
  const placed = clips.map((one) => ({ ...one, startTime: starts.get(one.id) ?? one.startTime }));
  let end: MediaTime = 0;
  for (const span of [...placed, ...others].toSorted((a, b) => a.startTime - b.startTime)) {
    if (span.startTime < end) return new Map();
    end = getElementEnd(span);
  }
  return starts;
}
