/** The keyframe lanes below an opened clip: one for each animated value. */
import {
  type ANIMATION_PROPERTY_PATHS,
  isEffectParamPath,
  parseGraphicParamPath,
} from '../animation/paths.ts';
import { getElementKeyframes } from '../animation/queries.ts';
import type { ElementAnimations, PropertyPath } from '../animation/types.ts';
import type { TimelineTrack } from '../project/types.ts';
import { KEYFRAME_LANE_HEIGHT_PX } from './layout.ts';

export interface ExpandedRow {
  readonly propertyPath: PropertyPath;
  readonly label: string;
}

const PROPERTY_LABELS: Readonly<Record<(typeof ANIMATION_PROPERTY_PATHS)[number], string>> = {
  'transform.positionX': '위치 X',
  'transform.positionY': '위치 Y',
  'transform.scaleX': '크기 X',
  'transform.scaleY': '크기 Y',
  'transform.rotate': '회전',
  opacity: '불투명도',
  volume: '볼륨',
  color: '색상',
  'background.color': '배경 색',
  'background.paddingX': '배경 여백 X',
  'background.paddingY': '배경 여백 Y',
  'background.offsetX': '배경 이동 X',
  'background.offsetY': '배경 이동 Y',
  'background.cornerRadius': '모서리 둥글기',
};

/** Values of graphics and effects go by their key. */
export function getPropertyLabel(propertyPath: PropertyPath): string {
  const graphic = parseGraphicParamPath({ propertyPath });
  if (graphic) return graphic.paramKey;
  if (isEffectParamPath(propertyPath)) return propertyPath.slice(propertyPath.lastIndexOf('.') + 1);
  return PROPERTY_LABELS[propertyPath] ?? propertyPath;
}

/** Lanes of one group stand together, in this order. */
const LANE_GROUPS = [
  /^(transform\.|opacity$)/,
  /^(volume|color)$/,
  /^background\./,
  /^params\./,
  /^effects\./,
];

export function getExpandedRows({ animations }: { animations?: ElementAnimations }): ExpandedRow[] {
  const paths = [...new Set(getElementKeyframes({ animations }).map(({ propertyPath }) => propertyPath))];
  return LANE_GROUPS.flatMap((group) => paths.filter((path) => group.test(path))).map((propertyPath) => ({
    propertyPath,
    label: getPropertyLabel(propertyPath),
  }));
}

export const getExpansionHeight = ({ rows }: { rows: readonly ExpandedRow[] }): number =>
  rows.length * KEYFRAME_LANE_HEIGHT_PX;

interface ExpandedTrack {
  track: TimelineTrack;
  expandedElementIds: ReadonlySet<string>;
}

/** The lanes of the opened clip that has the most. */
export const getTrackExpandedRows = ({ track, expandedElementIds }: ExpandedTrack): ExpandedRow[] =>
  track.elements
    .filter(({ id }) => expandedElementIds.has(id))
    .map(getExpandedRows)
    .reduce((most, rows) => (rows.length > most.length ? rows : most), []);

/** How much taller the track's row is for its opened clips. */
export const computeTrackExpansionHeight = (input: ExpandedTrack): number =>
  getExpansionHeight({ rows: getTrackExpandedRows(input) });
