/** Where the tracks stand on the screen: one row each, from the top, with a gap after every row. */
import { getDisplayTracks } from '../project/scene-tracks.ts';
import type { SceneTracks, TimelineTrack, TrackType } from '../project/types.ts';
import { TIMELINE_TRACK_GAP_PX, TIMELINE_TRACK_HEIGHTS_PX } from './layout.ts';

export interface TrackPlacement {
  readonly trackId: string;
  readonly trackType: TrackType;
  readonly section: 'overlay' | 'main' | 'audio';
  /** Within the overlay or audio tracks; −1 for the main track. */
  readonly sectionIndex: number;
  readonly displayIndex: number;
}

export function getTrackPlacementByDisplayIndex(input: {
  tracks: SceneTracks;
  displayIndex: number;
}): TrackPlacement | null {
  const { tracks, displayIndex } = input;
  const track = getDisplayTracks({ tracks })[displayIndex];
  if (!track) return null;
  const common = { trackId: track.id, trackType: track.type, displayIndex };
  const mainIndex = tracks.overlay.length;
  if (displayIndex === mainIndex) return { ...common, section: 'main', sectionIndex: -1 };
  return displayIndex < mainIndex
    ? { ...common, section: 'overlay', sectionIndex: displayIndex }
    : { ...common, section: 'audio', sectionIndex: displayIndex - mainIndex - 1 };
}

export const getTrackPlacementById = (input: {
  tracks: SceneTracks;
  trackId: string;
}): TrackPlacement | null =>
  getTrackPlacementByDisplayIndex({
    tracks: input.tracks,
    displayIndex: getDisplayTracks(input).findIndex(({ id }) => id === input.trackId),
  });

/** The scene's rows; opened keyframe lanes make one taller. */
export interface Rows {
  readonly tracks: SceneTracks;
  readonly getExtraHeight?: (track: TimelineTrack) => number;
}

/** Without keyframe lanes. */
export const getTrackHeight = ({ type }: { type: TrackType }): number => TIMELINE_TRACK_HEIGHTS_PX[type];

export interface LaidOutRow {
  readonly track: TimelineTrack;
  /** From the top of the first row. */
  readonly top: number;
  readonly height: number;
}

export function layOutRows({ tracks, getExtraHeight = () => 0 }: Rows): LaidOutRow[] {
  let top = 0;
  return getDisplayTracks({ tracks }).map((track) => {
    const row = { track, top, height: getTrackHeight(track) + getExtraHeight(track) };
    top += row.height + TIMELINE_TRACK_GAP_PX;
    return row;
  });
}

/** Where a row begins; past the last one, where the next would. */
export function getCumulativeHeightBefore({ trackIndex, ...rows }: Rows & { trackIndex: number }): number {
  const previous = layOutRows(rows).slice(0, Math.max(0, trackIndex)).at(-1);
  return previous ? previous.top + previous.height + TIMELINE_TRACK_GAP_PX : 0;
}

export function getTotalTracksHeight(rows: Rows): number {
  const last = layOutRows(rows).at(-1);
  return last ? last.top + last.height : 0;
}
