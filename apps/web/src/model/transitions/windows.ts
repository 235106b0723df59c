import { byStartThenId } from '../elements/order.ts';
import { getTimelineDurationForSourceSpan } from '../elements/retime.ts';
import { getTrimsOfPart } from '../elements/source-span.ts';
import type { AudioElement, ImageElement, TrackElement, VideoElement } from '../elements/types.ts';
import type { MediaTime } from '../time/types.ts';
import { getTransitionDefinition } from './definitions.ts';
import type {
  ElementTransition,
  TransitionDefinition,
  TransitionGeometryTrack,
  TransitionRamp,
  TransitionRole,
  TransitionWindow,
} from './types.ts';

export const DEFAULT_TRANSITION_SECONDS = 1;
export const MIN_TRANSITION_SECONDS = 0.1;
export const MAX_TRANSITION_SECONDS = 5;

type TransitionElement = VideoElement | ImageElement | AudioElement;

/** Two clips that touch. */
interface Cut {
  readonly outgoing: TransitionElement;
  readonly incoming: TransitionElement;
}

/** A cut with a transition; the picture and sound of both clips overlap from `head` before it to `tail` after it. */
interface Overlap extends Cut {
  readonly definition: TransitionDefinition;
  readonly head: MediaTime;
  readonly tail: MediaTime;
}

function whole(ticks: number): MediaTime {
  if (Number.isInteger(ticks)) return ticks;
  throw new Error(`transitions: expected an integer tick count, got ${ticks}`);
}

const floorTicks = (ticks: number): MediaTime =>
  Number.isFinite(ticks) && ticks > 0 ? Math.floor(ticks) : 0;

const endOf = (element: TrackElement) => whole(element.startTime + element.duration);

const transitionOf = (element: TransitionElement): ElementTransition | undefined =>
  'transitionOut' in element ? element.transitionOut : undefined;

/** Timeline time that the trimmed-away media beyond one end of a clip could fill; a still picture never runs out. */
function spareMedia(element: TransitionElement, end: 'start' | 'end'): number {
  if (element.type === 'image') return Number.POSITIVE_INFINITY;
  const isSourceStart = (end === 'start') !== (element.reversed ?? false);
  const sourceSpan = isSourceStart ? element.trimStart : element.trimEnd;
  return floorTicks(getTimelineDurationForSourceSpan({ sourceSpan, retime: element.retime }));
}

function listCuts(elements: readonly TransitionElement[]): Cut[] {
  const sorted = [...elements].sort(byStartThenId);
  return sorted.flatMap((outgoing, index) => {
    const incoming = sorted[index + 1];
    return incoming && endOf(outgoing) === incoming.startTime ? [{ outgoing, incoming }] : [];
  });
}

const shorterDuration = ({ outgoing, incoming }: Cut) => Math.min(outgoing.duration, incoming.duration);

function findOverlap(cut: Cut, channel: 'video' | 'audio'): Overlap | undefined {
  const transition = transitionOf(cut.outgoing);
  const definition = transition && getTransitionDefinition(transition);
  if (!definition) return undefined;
  const shortest = shorterDuration(cut);
  const half = Math.min(floorTicks(transition.duration / 2), floorTicks(shortest / 2));
  if (half <= 0) return undefined;
  // The picture repeats its first or last frame where media is missing.
  if (channel === 'video') return { ...cut, definition, head: half, tail: half };
  // Sound can't: the side with more spare media takes over what the other one lacks.
  const spareTail = spareMedia(cut.outgoing, 'end');
  const spareHead = spareMedia(cut.incoming, 'start');
  const missingTail = half - Math.min(half, spareTail);
  const missingHead = half - Math.min(half, spareHead);
  const tail = Math.min(shortest, half - missingTail + missingHead, spareTail);
  const head = Math.min(shortest, half - missingHead + missingTail, spareHead);
  return tail > 0 || head > 0 ? { ...cut, definition, head, tail } : undefined;
}

/** What the transitions of one track do to its clips. Clips without a transition are not in the map. */
export function resolveTrackTransitions(input: {
  elements: readonly TransitionElement[];
  channel?: 'video' | 'audio';
}): Map<string, TransitionWindow> {
  const { elements, channel = 'video' } = input;
  const overlaps = listCuts(elements).flatMap((cut) => findOverlap(cut, channel) ?? []);
  const heads = new Map(overlaps.map(({ incoming, head }) => [incoming.id, head]));
  const tails = new Map(overlaps.map(({ outgoing, tail }) => [outgoing.id, tail]));
  const windows = new Map<string, TransitionWindow>();
  for (const id of [...tails.keys(), ...heads.keys()]) {
    windows.set(id, { extendStart: heads.get(id) ?? 0, extendEnd: tails.get(id) ?? 0 });
  }
  const addSegment = (element: TransitionElement, overlap: Overlap, role: TransitionRole) => {
    const window = windows.get(element.id);
    if (!window) return;
    const { definition, head, tail } = overlap;
    const start = role === 'incoming' ? 0 : whole(window.extendStart + element.duration - head);
    const times = { start, end: whole(start + head + tail) };
    const curves =
      channel === 'audio'
        ? { outgoing: definition.outgoingGain, incoming: definition.incomingGain }
        : { outgoing: definition.outgoingOpacity, incoming: definition.incomingOpacity };
    const ramp = {
      clipStart: window.extendStart,
      segments: [...(window.ramp?.segments ?? []), { ...times, curve: curves[role] }],
    };
    const geometry =
      channel === 'video'
        ? { segments: [...(window.geometry?.segments ?? []), { ...times, role, definition }] }
        : window.geometry;
    windows.set(element.id, { ...window, ramp, geometry });
  };
  for (const overlap of overlaps) {
    addSegment(overlap.outgoing, overlap, 'outgoing');
    addSegment(overlap.incoming, overlap, 'incoming');
  }
  return windows;
}

/** The span over which a clip is drawn or heard. Trims are negative where the media runs out. */
interface NodeWindow {
  readonly timeOffset: MediaTime;
  readonly duration: MediaTime;
  readonly trimStart: MediaTime;
  readonly trimEnd: MediaTime;
  readonly ramp?: TransitionRamp;
  readonly geometry?: TransitionGeometryTrack;
}

export function extendedNodeWindow(input: { element: TrackElement; window?: TransitionWindow }): NodeWindow {
  const { element, window } = input;
  const { startTime, duration, trimStart, trimEnd } = element;
  if (!window) return { timeOffset: startTime, duration, trimStart, trimEnd };
  const { extendStart, extendEnd, ramp, geometry } = window;
  return {
    timeOffset: whole(startTime - extendStart),
    duration: whole(extendStart + duration + extendEnd),
    ...getTrimsOfPart({ element, from: -extendStart, to: whole(duration + extendEnd) }),
    ramp,
    geometry,
  };
}

/** A place where a transition may go, and how long it may be. */
export interface TransitionBoundary {
  readonly outgoing: TransitionElement;
  readonly incoming: TransitionElement;
  readonly time: MediaTime;
  readonly maxDuration: MediaTime;
  /** Up to here no clip has to repeat its first or last frame. */
  readonly maxWithoutRepeat: MediaTime;
  readonly current?: ElementTransition;
}

export const listTransitionBoundaries = (input: {
  elements: readonly TransitionElement[];
}): TransitionBoundary[] =>
  listCuts(input.elements).map((cut) => {
    const half = floorTicks(shorterDuration(cut) / 2);
    const tail = Math.min(half, spareMedia(cut.outgoing, 'end'));
    const head = Math.min(half, spareMedia(cut.incoming, 'start'));
    return {
      ...cut,
      time: endOf(cut.outgoing),
      maxDuration: 2 * half,
      maxWithoutRepeat: tail + head,
      current: transitionOf(cut.outgoing),
    };
  });
