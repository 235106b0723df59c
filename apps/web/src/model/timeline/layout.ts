/** Sizes and colours of the timeline's rows and clips. */
import type { TrackType } from '../project/types.ts';

export const TIMELINE_TRACK_HEIGHTS_PX: Readonly<Record<TrackType, number>> = {
  video: 65,
  text: 25,
  audio: 50,
  graphic: 25,
  effect: 25,
};
/** The line across the top of a film, picture or sound. */
export const TIMELINE_CLIP_NAME_HEIGHT_PX = 20;
/** After each row. */
export const TIMELINE_TRACK_GAP_PX = 6;
/** Above the first row; pointer heights count from below it. */
export const TIMELINE_CONTENT_TOP_PADDING_PX = 36;
export const TIMELINE_RULER_HEIGHT_PX = 22;
export const TIMELINE_BOOKMARK_ROW_HEIGHT_PX = 16;
export const TIMELINE_TRACK_LABELS_COLUMN_WIDTH_PX = 112;
export const TIMELINE_SCROLLBAR_SIZE_PX = 12;
/** An opened clip has one lane for each path with keyframes. */
export const KEYFRAME_LANE_HEIGHT_PX = 20;
export const KEYFRAME_DIAMOND_SIZE_PX = 14;

export const TIMELINE_AUDIO_WAVEFORM_COLOR = 'rgba(255, 255, 255, 0.7)';
export const DEFAULT_TIMELINE_BOOKMARK_COLOR = '#009dff';

/** Each class also gives its colour as `--clip`, for what is not a background. */
const TIMELINE_TRACK_THEME: Readonly<Record<TrackType, string>> = {
  video: 'bg-transparent',
  text: 'bg-(--clip) [--clip:#5DBAA0]',
  audio: 'bg-(--clip) [--clip:#8F5DBA]',
  graphic: 'bg-(--clip) [--clip:#BA5D7A]',
  effect: 'bg-(--clip) [--clip:#5d93ba]',
};

export const getTimelineElementClassName = ({ type }: { type: TrackType }): string =>
  TIMELINE_TRACK_THEME[type];

export const SELECTED_TRACK_ROW_CLASS = 'bg-accent/50';
