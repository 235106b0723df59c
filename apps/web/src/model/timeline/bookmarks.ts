/**
 * Markers have no id: they are found by the frame they stand on. Frames are compared at the project's present rate,
 * so that a marker is still found after the rate has changed.
 */
import { roundFrameTime } from '../time/media-time.ts';
import type { FrameRate, MediaTime } from '../time/types.ts';
import type { Bookmark } from './types.ts';

type Bookmarks = readonly Bookmark[];
/** The frame must be a frame time of the same rate. */
interface Place {
  readonly bookmarks: Bookmarks;
  readonly frameTime: MediaTime;
  readonly fps: FrameRate;
}

export const getFrameTime = (input: { time: MediaTime; fps: FrameRate }): MediaTime => roundFrameTime(input);

const isOn =
  ({ frameTime, fps }: Omit<Place, 'bookmarks'>) =>
  ({ time }: Bookmark) =>
    getFrameTime({ time, fps }) === frameTime;

const byTime = (a: Bookmark, b: Bookmark) => a.time - b.time;

export const getBookmarkAtTime = (place: Place): Bookmark | null => place.bookmarks.find(isOn(place)) ?? null;

export const isBookmarkAtTime = (place: Place): boolean => getBookmarkAtTime(place) !== null;

export const removeBookmarkFromArray = (place: Place): Bookmarks =>
  place.bookmarks.filter((bookmark) => !isOn(place)(bookmark));

export const toggleBookmarkInArray = (place: Place): Bookmarks =>
  isBookmarkAtTime(place)
    ? removeBookmarkFromArray(place)
    : [...place.bookmarks, { time: place.frameTime }].toSorted(byTime);

/** A field given as undefined is cleared. */
export function updateBookmarkInArray({
  updates,
  ...place
}: Place & { updates: Partial<Omit<Bookmark, 'time'>> }): Bookmarks {
  const target = getBookmarkAtTime(place);
  if (!target) return place.bookmarks;
  return place.bookmarks.map((bookmark) => (bookmark === target ? { ...bookmark, ...updates } : bookmark));
}

export function moveBookmarkInArray(input: {
  bookmarks: Bookmarks;
  fromTime: MediaTime;
  toTime: MediaTime;
  fps: FrameRate;
}): Bookmarks {
  const { bookmarks, fromTime, toTime, fps } = input;
  const target = getBookmarkAtTime({ bookmarks, frameTime: fromTime, fps });
  if (!target) return bookmarks;
  return bookmarks
    .map((bookmark) => (bookmark === target ? { ...bookmark, time: toTime } : bookmark))
    .toSorted(byTime);
}

/** A marker with a duration covers its whole span, one without only its own time. */
export const getBookmarksActiveAtTime = (input: { bookmarks: Bookmarks; time: MediaTime }): Bookmarks =>
  input.bookmarks.filter(
    ({ time, duration = 0 }) => time <= input.time && input.time <= time + Math.max(0, duration),
  );
