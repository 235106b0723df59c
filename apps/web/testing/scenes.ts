/** Scenes for tests and benchmarks, written down as a person would describe them; times in seconds. */
import type { TrackElement } from '../src/model/elements/types.ts';
import type { ElementParams } from '../src/model/params/types.ts';
import type { MediaAsset, MediaType, OverlayTrack, SceneTracks } from '../src/model/project/types.ts';
import { TICKS_PER_SECOND } from '../src/model/time/media-time.ts';

type Kind = TrackElement['type'];
type Span = readonly [from: number, to: number];

/** A clip of any kind; `fields` are the ones of its kind. */
export const clip = (
  type: Kind,
  [from, to]: Span,
  params: ElementParams = {},
  fields: Readonly<Record<string, unknown>> = {},
): TrackElement =>
  ({
    type,
    id: `${type} ${from}`,
    name: `${type} ${from}`,
    startTime: Math.round(from * TICKS_PER_SECOND),
    duration: Math.round((to - from) * TICKS_PER_SECOND),
    trimStart: 0,
    trimEnd: 0,
    params,
    ...fields,
  }) as unknown as TrackElement;

/** The main track, and further tracks above it, the topmost last. */
export function sceneTracks(main: readonly TrackElement[], ...above: TrackElement[][]): SceneTracks {
  const track = (id: string, elements: readonly TrackElement[]) =>
    ({ id, name: id, type: 'video', hidden: false, muted: false, elements }) as unknown as OverlayTrack;
  return {
    main: track('main', main) as SceneTracks['main'],
    overlay: above.map((elements, index) => track(`above ${index}`, elements)).reverse(),
    audio: [],
  };
}

export const mediaAsset = (id: string, file: File, more: Partial<MediaAsset> = {}): MediaAsset => ({
  id,
  name: file.name,
  type: file.type.split('/')[0] as MediaType,
  file,
  url: URL.createObjectURL(file),
  ...more,
});

/** A picture file of the given size. */
export async function imageFile(
  width: number,
  height: number,
  draw: (context: OffscreenCanvasRenderingContext2D) => void,
): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('No 2D context');
  draw(context);
  return new File([await canvas.convertToBlob()], 'picture.png', { type: 'image/png' });
}
