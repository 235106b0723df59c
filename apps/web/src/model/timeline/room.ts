/** Free room on a track between the clips that stay. */
import { mapShared } from '../../lib/map-shared.ts';
import { byStartThenId } from '../elements/order.ts';
import type { TrackElement } from '../elements/types.ts';
import { getElementEnd } from '../project/tracks.ts';
import type { MediaTime } from '../time/types.ts';

export interface Span {
  readonly startTime: MediaTime;
  readonly duration: MediaTime;
}

interface Gap {
  readonly start: MediaTime;
  /** Infinite after the last clip. */
  readonly end: number;
}

/** The gaps from time 0 on, in order. */
export function findGaps(neighbors: readonly Span[]): Gap[] {
  const gaps: Gap[] = [];
  let start: MediaTime = 0;
  for (const neighbor of neighbors.toSorted((a, b) => a.startTime - b.startTime)) {
    if (neighbor.startTime > start) gaps.push({ start, end: neighbor.startTime });
    start = Math.max(start, getElementEnd(neighbor));
  }
  return [...gaps, { start, end: Number.POSITIVE_INFINITY }];
}

export const fitsGap = (gaps: readonly Gap[], { startTime, duration }: Span): boolean => {
  const gap = gaps.findLast(({ start }) => start <= startTime);
  return gap !== undefined && startTime + duration <= gap.end;
};

/** Whether clips can stand on one track without overlapping. */
export function haveRoom(spans: readonly Span[]): boolean {
  let end: MediaTime = 0;
  return spans
    .toSorted((a, b) => a.startTime - b.startTime)
    .every((span) => {
      const isFree = span.startTime >= end;
      end = getElementEnd(span);
      return isFree;
    });
}

/** The nearest first, of two equally near the earlier. */
export const nearestTo = (wanted: number) => (a: number, b: number) =>
  Math.abs(a - wanted) - Math.abs(b - wanted) || a - b;

/** The wanted start if there is room, else the free places right beside a neighbour, the nearest first. */
export function candidateStarts(input: {
  start: MediaTime;
  duration: MediaTime;
  neighbors: readonly Span[];
}): MediaTime[] {
  const { start, duration, neighbors } = input;
  const gaps = findGaps(neighbors);
  if (fitsGap(gaps, { startTime: start, duration })) return [start];
  const places = gaps
    .filter((gap) => gap.end - gap.start >= duration)
    .flatMap((gap) => [
      // The timeline's own beginning is no neighbour to lean on.
      ...(gap.start > 0 ? [gap.start] : []),
      ...(Number.isFinite(gap.end) ? [gap.end - duration] : []),
    ]);
  return [...new Set(places)].toSorted(nearestTo(start));
}

export interface RippleInsert {
  readonly start: MediaTime;
  readonly shifts: readonly { readonly id: string; readonly newStartTime: MediaTime }[];
}

/** Makes room at the wanted start: the clip there is passed on its nearer side, and all that follow move on. */
export function planRippleInsert(input: {
  wanted: MediaTime;
  duration: MediaTime;
  neighbors: readonly (Span & { readonly id: string })[];
}): RippleInsert {
  const { duration, neighbors } = input;
  const wanted = Math.max(0, input.wanted);
  if (duration <= 0 || fitsGap(findGaps(neighbors), { startTime: wanted, duration })) {
    return { start: wanted, shifts: [] };
  }
  const hit = neighbors.find((one) => one.startTime <= wanted && wanted < getElementEnd(one));
  const isFirstHalf = hit && wanted - hit.startTime < getElementEnd(hit) - wanted;
  const start = hit ? (isFirstHalf ? hit.startTime : getElementEnd(hit)) : wanted;
  const followers = neighbors
    .filter(({ startTime }) => startTime >= start)
    .toSorted((a, b) => a.startTime - b.startTime);
  const push = Math.max(0, start + duration - (followers[0]?.startTime ?? Number.POSITIVE_INFINITY));
  const shifts = followers.map(({ id, startTime }) => ({ id, newStartTime: startTime + push }));
  return { start, shifts: push > 0 ? shifts : [] };
}

/**
 * Clips that have become longer push all later ones of their track on, by as much as the next one needs:
 *
 *     before   [ A ][ B ]  [ C ]
 *     after    [   A   ][ B ]  [ C ]
 */
export function pushFollowers(
  elements: readonly TrackElement[],
  longer: ReadonlySet<TrackElement>,
): readonly TrackElement[] {
  const pushes = new Map<TrackElement, MediaTime>();
  let push: MediaTime = 0;
  let reached: MediaTime = 0;
  for (const element of elements.toSorted(byStartThenId)) {
    push = Math.max(push, reached - element.startTime);
    pushes.set(element, push);
    if (longer.has(element)) reached = getElementEnd(element) + push;
  }
  return mapShared(elements, (element) => {
    const push = pushes.get(element);
    return push ? { ...element, startTime: element.startTime + push } : element;
  });
}
