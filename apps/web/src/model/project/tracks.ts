/*
 * Builds empty tracks and decides which clips may go on them, by kind and by time. The table
 * TRACK_KINDS drives the first part: default names, switches and the element types that a track
 * holds all come from it. Placing a clip takes two separate answers, since
 * validateElementTrackCompatibility looks only at types and canPlaceTimeSpansOnTrack only at
 * times.
 */
import { generateUUID } from '../../lib/uuid.ts';
import type { ElementType, TrackElement } from '../elements/types.ts';
import type { MediaTime } from '../time/types.ts';
import type { AudioTrack, OverlayTrack, TimelineTrack, TrackType, VideoTrack } from './types.ts';

export const MAIN_TRACK_NAME = 'Main Track';

/**
 * Picks the member of the union with this type, so 'audio' gives AudioTrack.
 */
type TrackOfType<Type extends TrackType> = Extract<TimelineTrack, { type: Type }>;

/**
 * Mapped over TrackType, so a new track type does not compile until it has a row here, with
 * exactly the switches its interface asks for. Each element type stands in one row only, which
 * makes the track type for an element unambiguous.
 */
const TRACK_KINDS: {
  readonly [Type in TrackType]: {
    readonly name: string;
    readonly holds: readonly ElementType[];
    readonly flags: Omit<TrackOfType<Type>, 'id' | 'name' | 'type' | 'elements'>;
  };
} = {
  video: { name: 'Video track', holds: ['video', 'image'], flags: { hidden: false, muted: false } },
  text: { name: 'Text track', holds: ['text'], flags: { hidden: false } },
  audio: { name: 'Audio track', holds: ['audio'], flags: { muted: false } },
  graphic: { name: 'Graphic track', holds: ['graphic', 'sticker'], flags: { hidden: false } },
  effect: { name: 'Effect track', holds: ['effect'], flags: { hidden: false } },
};

export function buildEmptyTrack<Type extends TrackType>(input: {
  id: string;
  type: Type;
  name?: string;
}): TrackOfType<Type> {
  const { id, type, name } = input;
  // An own-property check, because a name such as 'toString' would otherwise be found on the
  // prototype. The type can be wrong at run time in spite of the signature.
  if (!Object.hasOwn(TRACK_KINDS, type)) throw new Error(`Unsupported track type: ${type}`);
  const kind = TRACK_KINDS[type];
  // The table pairs each type with its own flags, which the compiler cannot follow through a generic key.
  return { id, name: name ?? kind.name, type, elements: [], ...kind.flags } as unknown as TrackOfType<Type>;
}

export const buildMainTrack = (): VideoTrack =>
  buildEmptyTrack({ id: generateUUID(), type: 'video', name: MAIN_TRACK_NAME });

export const canTrackBeHidden = (track: TimelineTrack): track is OverlayTrack => track.type !== 'audio';

export const canTrackHaveAudio = (track: TimelineTrack): track is VideoTrack | AudioTrack =>
  track.type === 'audio' || track.type === 'video';

export function getTrackTypeForElementType({ elementType }: { elementType: ElementType }): TrackType {
  const types = Object.keys(TRACK_KINDS) as TrackType[];
  // Both 'graphic' and 'sticker' lead to 'graphic', and 'image' leads to 'video'. A type that no
  // row holds throws here, whereas canElementGoOnTrack just answers false.
  const type = types.find((one) => TRACK_KINDS[one].holds.includes(elementType));
  if (!type) throw new Error(`Unsupported element type: ${elementType}`);
  return type;
}

export const canElementGoOnTrack = (input: { elementType: ElementType; trackType: TrackType }): boolean =>
  TRACK_KINDS[input.trackType].holds.includes(input.elementType);

export function validateElementTrackCompatibility(input: {
  element: { readonly type: ElementType };
  track: { readonly type: TrackType };
}): { isValid: true } | { isValid: false; errorMessage: string } {
  const { element, track } = input;
  if (canElementGoOnTrack({ elementType: element.type, trackType: track.type })) return { isValid: true };
  return {
    isValid: false,
    errorMessage: `${element.type} elements cannot be placed on ${track.type} tracks`,
  };
}

export interface TimeSpan {
  readonly startTime: MediaTime;
  readonly duration: MediaTime;
  /** This clip may be overlapped: it is the one being moved. */
  readonly excludeElementId?: string;
}

type Span = Pick<TrackElement, 'startTime' | 'duration'>;

/**
 * The end is exclusive: a clip at 1000 that lasts 500 ends at 1500, and another may start at 1500.
 */
export const getElementEnd = ({ startTime, duration }: Span): MediaTime => startTime + duration;

/** The clip that plays at a time; at a cut it is the later one. */
export const findElementAtTime = (track: TimelineTrack, time: MediaTime): TrackElement | undefined =>
  (track.elements as readonly TrackElement[]).find(
    (element) => element.startTime <= time && time < getElementEnd(element),
  );

/** Spans that only touch do not overlap. */
export const spansOverlap = (a: Span, b: Span): boolean =>
  a.startTime < getElementEnd(b) && getElementEnd(a) > b.startTime;

/**
 * Each span is compared with the clips that are on the track already, and skips only the one named
 * by its own excludeElementId. One overlap refuses the whole set; an empty track or an empty list
 * of spans passes.
 */
export const canPlaceTimeSpansOnTrack = (input: {
  track: { readonly elements: readonly (Span & { readonly id: string })[] };
  timeSpans: readonly TimeSpan[];
}): boolean =>
  input.timeSpans.every((span) =>
    input.track.elements.every((one) => one.id === span.excludeElementId || !spansOverlap(span, one)),
  );
