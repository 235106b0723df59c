/** What the media tab lists, and in which order. */
import { groupBy } from '../../../lib/group-by.ts';
import { toElementDurationTicks } from '../../../model/elements/builders.ts';
import type { MediaAsset, MediaType } from '../../../model/project/types.ts';
import { ZERO_MEDIA_TIME } from '../../../model/time/media-time.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import type { MediaSortKey, SortOrder } from '../assets-panel-store.ts';

/** In the order of the sections. */
export const MEDIA_TYPE_LABELS: Readonly<Record<MediaType, string>> = {
  video: '영상',
  image: '사진',
  audio: '오디오',
};
const MEDIA_TYPES = Object.keys(MEDIA_TYPE_LABELS) as MediaType[];

export type MediaFilter = MediaType | 'all';

const SORT_VALUES: Readonly<Record<MediaSortKey, (asset: MediaAsset) => string | number>> = {
  // Some systems write Hangul letter by letter.
  name: ({ name }) => name.normalize().toLowerCase(),
  type: ({ type }) => type,
  duration: ({ duration = 0 }) => duration,
  size: ({ file }) => file.size,
};

/** Equal assets stay in the order in which they were added. */
export function sortAssets(
  assets: readonly MediaAsset[],
  { key, order }: { key: MediaSortKey; order: SortOrder },
): MediaAsset[] {
  const read = SORT_VALUES[key];
  const direction = order === 'asc' ? 1 : -1;
  return assets.toSorted((a, b) => {
    const [first, second] = [read(a), read(b)];
    return first === second ? 0 : first < second ? -direction : direction;
  });
}

export interface MediaSection {
  readonly type: MediaType;
  readonly assets: readonly MediaAsset[];
}

export function groupByType(assets: readonly MediaAsset[]): MediaSection[] {
  const groups = groupBy(assets, ({ type }) => type);
  return MEDIA_TYPES.flatMap((type) => {
    const group = groups.get(type);
    return group ? [{ type, assets: group }] : [];
  });
}

/** "1:15", or nothing for a picture. */
export function formatDuration(seconds: number | undefined): string {
  if (!seconds) return '';
  const whole = Math.floor(seconds);
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

/** The add command on one of several selected assets means all of them. */
export const idsToAdd = (input: { clickedId: string; selectedIds: readonly string[] }): string[] => {
  const { clickedId, selectedIds } = input;
  return selectedIds.length > 1 && selectedIds.includes(clickedId) ? [...selectedIds] : [clickedId];
};

export interface SequencedAsset {
  readonly asset: MediaAsset;
  /** From the start of the first. */
  readonly offset: MediaTime;
}

/**
 * The selected assets one after the other, as listed. They are counted in whole ticks, so that each clip begins
 * exactly where the last one ends.
 */
export function sequenceSelected(input: {
  orderedAssets: readonly MediaAsset[];
  selectedIds: readonly string[];
}): SequencedAsset[] {
  const { orderedAssets, selectedIds } = input;
  const selected = new Set(selectedIds);
  let offset = ZERO_MEDIA_TIME;
  return orderedAssets
    .filter(({ id }) => selected.has(id))
    .map((asset) => {
      const sequenced = { asset, offset };
      offset += toElementDurationTicks({ seconds: asset.duration });
      return sequenced;
    });
}
