/** New clips. They get their id when a command puts them on a track. */
import { capitalizeFirstLetter } from '../../lib/text.ts';
import { buildDefaultEffectInstance } from '../effects/registry.ts';
import { buildDefaultGraphicInstance } from '../graphics/registry.ts';
import { buildDefaultParamValues, getBuiltInElementParams } from '../params/element-params.ts';
import type { ElementParams, ParamValue } from '../params/types.ts';
import type { MediaAsset, MediaType } from '../project/types.ts';
import { mediaTimeFromSeconds, ZERO_MEDIA_TIME } from '../time/media-time.ts';
import type { MediaTime } from '../time/types.ts';
import { DEFAULT_NEW_ELEMENT_DURATION, DEFAULTS } from './defaults.ts';
import type {
  EffectElement,
  ElementType,
  GraphicElement,
  LibraryAudioElement,
  NewElement,
  StickerElement,
  TextElement,
} from './types.ts';

/**
 * Spread into each new clip, so both ends start uncut.
 */
const UNTRIMMED = { trimStart: ZERO_MEDIA_TIME, trimEnd: ZERO_MEDIA_TIME } as const;

const defaultParams = (type: ElementType): ElementParams =>
  buildDefaultParamValues(getBuiltInElementParams({ type }));

/**
 * Defaults are spread first, so values in `raw.params` win and the others stay at their default.
 * An empty name is kept, since `??` replaces only null and undefined.
 */
export function buildTextElement(input: {
  raw: Partial<Pick<TextElement, 'name' | 'duration' | 'params'>>;
  startTime: MediaTime;
}): Omit<TextElement, 'id'> {
  const { raw, startTime } = input;
  return {
    type: 'text',
    name: raw.name ?? DEFAULTS.text.element.name,
    startTime,
    duration: raw.duration ?? DEFAULT_NEW_ELEMENT_DURATION,
    ...UNTRIMMED,
    params: { ...defaultParams('text'), ...raw.params },
  };
}

/**
 * The effect type has to be registered by now: the lookup throws for an unknown one. Only the
 * parameters of the default instance are used; its id is dropped, as the clip gets its own later.
 */
export function buildEffectElement(input: {
  effectType: string;
  startTime: MediaTime;
  duration?: MediaTime;
}): Omit<EffectElement, 'id'> {
  const { effectType, startTime, duration = DEFAULT_NEW_ELEMENT_DURATION } = input;
  const { params } = buildDefaultEffectInstance({ effectType });
  const name = capitalizeFirstLetter({ string: effectType });
  return { type: 'effect', effectType, name, startTime, duration, ...UNTRIMMED, params };
}

/**
 * Takes what follows the last colon and turns hyphens into spaces: `a:b:red-heart` gives `red
 * heart`. An id without a colon comes back unchanged, hyphens included.
 */
function getStickerName(stickerId: string): string {
  const colon = stickerId.lastIndexOf(':');
  return colon < 0 ? stickerId : stickerId.slice(colon + 1).replaceAll('-', ' ');
}

export function buildStickerElement(input: {
  stickerId: string;
  name?: string;
  startTime: MediaTime;
  intrinsicWidth?: number;
  intrinsicHeight?: number;
}): Omit<StickerElement, 'id'> {
  // `rest` holds the start time and the intrinsic sizes that were passed, so a size the caller
  // leaves out adds no property to the clip.
  const { stickerId, name = getStickerName(stickerId), ...rest } = input;
  return {
    type: 'sticker',
    stickerId,
    name,
    ...rest,
    duration: DEFAULT_NEW_ELEMENT_DURATION,
    ...UNTRIMMED,
    params: defaultParams('sticker'),
  };
}

export function buildGraphicElement(input: {
  definitionId: string;
  name?: string;
  startTime: MediaTime;
  params?: Readonly<Record<string, ParamValue | undefined>>;
}): Omit<GraphicElement, 'id'> {
  const { definitionId, startTime, params = {} } = input;
  // Spreading copies properties that are undefined, so without this filter such an entry would
  // wipe out a default below.
  const given = Object.entries(params).filter(
    (entry): entry is [string, ParamValue] => entry[1] !== undefined,
  );
  // The parameters are built in three layers, later ones winning: the defaults of any graphic
  // element, those of this definition, then the given values.
  return {
    type: 'graphic',
    definitionId,
    name: input.name ?? capitalizeFirstLetter({ string: definitionId }),
    startTime,
    duration: DEFAULT_NEW_ELEMENT_DURATION,
    ...UNTRIMMED,
    params: {
      ...defaultParams('graphic'),
      ...buildDefaultGraphicInstance({ definitionId }).params,
      ...Object.fromEntries(given),
    },
  };
}

interface MediaInput {
  readonly name: string;
  readonly duration: MediaTime;
  readonly startTime: MediaTime;
  /** The decoded sound, when it is at hand. */
  readonly buffer?: AudioBuffer;
}

/**
 * `buffer` is taken out of the rest so that the property exists only when there is a sound;
 * spreading undefined adds nothing. The whole given duration is also recorded as the length of the
 * source.
 */
const buildAudio = ({ buffer, ...input }: MediaInput) => ({
  type: 'audio' as const,
  ...input,
  ...UNTRIMMED,
  sourceDuration: input.duration,
  params: defaultParams('audio'),
  ...(buffer && { buffer }),
});

export function buildElementFromMedia(
  input: MediaInput & { mediaId: string; mediaType: MediaType },
): NewElement {
  const { mediaId, mediaType, name, duration, startTime, buffer } = input;
  const common = { mediaId, name, startTime, duration };
  // There is no default branch: under strict null checks a further media type fails to compile
  // until it gets its own case.
  switch (mediaType) {
    case 'audio':
      // `buildAudio` spreads whatever it is given, so the fields are named one by one; passing
      // `input` whole would also copy `mediaType` into the clip.
      return { ...buildAudio({ name, startTime, duration, buffer }), mediaId, sourceType: 'upload' };
    case 'video':
      return {
        type: 'video',
        ...common,
        ...UNTRIMMED,
        sourceDuration: duration,
        isSourceAudioEnabled: true,
        hidden: false,
        params: defaultParams('video'),
      };
    // Unlike a video, a picture gets no `sourceDuration`, as it has no length of its own that
    // would limit the clip.
    case 'image':
      return { type: 'image', ...common, ...UNTRIMMED, hidden: false, params: defaultParams('image') };
  }
}

/**
 * A library sound points to its source by `sourceUrl` and carries no `mediaId`; `sourceType` tells
 * it apart from an uploaded one.
 */
export const buildLibraryAudioElement = ({
  sourceUrl,
  ...input
}: MediaInput & { sourceUrl: string }): Omit<LibraryAudioElement, 'id'> => ({
  ...buildAudio(input),
  sourceType: 'library',
  sourceUrl,
});

/** How long a clip of a file is. Pictures, single frames and files that could not be read have no length. */
export const toElementDurationTicks = ({ seconds }: { seconds: number | null | undefined }): MediaTime =>
  seconds ? mediaTimeFromSeconds({ seconds }) : DEFAULT_NEW_ELEMENT_DURATION;

/** A clip of a whole imported file. */
export const buildElementFromAsset = (input: {
  asset: Pick<MediaAsset, 'id' | 'type' | 'name' | 'duration'>;
  startTime: MediaTime;
}): NewElement => {
  const { asset, startTime } = input;
  const { id: mediaId, type: mediaType, name } = asset;
  // The asset's duration is in seconds, the clip's in media time. A missing or zero length gives
  // the default clip length instead of an empty clip.
  const duration = toElementDurationTicks({ seconds: asset.duration });
  return buildElementFromMedia({ mediaId, mediaType, name, duration, startTime });
};
