/** Where the handles and outlines of masks stand on the canvas. */
import type { Point } from '../../lib/points.ts';
import { FEATHER_HANDLE_SCALE } from './feather.ts';
import { getMaskCenter, placeInMask } from './place.ts';
import type {
  MaskBounds,
  MaskHandle,
  MaskHandleId,
  MaskOverlay,
  MaskPlace,
  MaskSide,
  MaskSizeMode,
  Size,
} from './types.ts';

/** Screen pixels between a mask and the handles that turn and soften it. */
const HANDLE_MARGIN = 20;

/** A line is drawn so many times as long as its clip to each side: it has no end that anyone sees. */
const LINE_REACH = 50;

const MOVES_MASK = { handleId: { kind: 'position' }, cursor: 'move' } as const;

/** The direction in which each side lies. */
export const SIDE_SIGNS = { left: -1, right: 1, top: -1, bottom: 1 } as const;

export const isUpright = (side: MaskSide): boolean => side === 'left' || side === 'right';

/** Tells the handles of one mask apart. */
export function maskHandleIdKey({ id }: { id: MaskHandleId }): string {
  if (id.kind === 'edge') return id.side;
  if (id.kind === 'corner') return `${id.corner.y}-${id.corner.x}`;
  if (id.kind === 'anchor') return `point:${id.pointId}:anchor`;
  return id.kind === 'segment' ? `segment:${id.index}` : id.kind;
}

type PlacedMask = MaskPlace & { readonly bounds: MaskBounds };
type HandledMask = PlacedMask & { readonly feather: number; readonly displayScale: number };

const iconHandles = (rotation: Point, feather: Point, featherCursor: string): MaskHandle[] => [
  { ...rotation, id: { kind: 'rotation' }, kind: 'icon', icon: 'rotate', cursor: 'crosshair' },
  { ...feather, id: { kind: 'feather' }, kind: 'icon', icon: 'feather', cursor: featherCursor },
];

export function getLineMaskHandlePositions(mask: HandledMask): MaskHandle[] {
  const margin = HANDLE_MARGIN / mask.displayScale;
  const at = (x: number) => placeInMask(mask, mask.bounds, x, 0);
  return iconHandles(at(margin), at(-margin - mask.feather * FEATHER_HANDLE_SCALE), 'ew-resize');
}

export function getLineMaskOverlay(mask: PlacedMask): MaskOverlay {
  const { bounds } = mask;
  const reach = LINE_REACH * Math.max(bounds.width, bounds.height);
  const [start, end] = [placeInMask(mask, bounds, 0, -reach), placeInMask(mask, bounds, 0, reach)];
  return { ...MOVES_MASK, id: 'line', type: 'line', start, end };
}

const CORNERS = [
  { x: 'left', y: 'top' },
  { x: 'right', y: 'top' },
  { x: 'right', y: 'bottom' },
  { x: 'left', y: 'bottom' },
] as const;

/** With both sizes there is no handle at the top: the one that turns stands there. */
const EDGES: Readonly<Partial<Record<MaskSizeMode, readonly MaskSide[]>>> = {
  'width-height': ['left', 'right', 'bottom'],
  'height-only': ['top', 'bottom'],
  'width-only': ['left', 'right'],
};

/** Width and height are fractions of the clip's box. */
export function getBoxMaskHandlePositions(
  mask: HandledMask & Size & { sizeMode: MaskSizeMode },
): MaskHandle[] {
  const { bounds, sizeMode, rotation } = mask;
  const [halfWidth, halfHeight] = [(mask.width * bounds.width) / 2, (mask.height * bounds.height) / 2];
  const beyond = halfHeight + HANDLE_MARGIN / mask.displayScale;
  const at = (x: number, y: number) => placeInMask(mask, bounds, x, y);
  const cornerHandle = (id: MaskHandleId, { x, y }: (typeof CORNERS)[number]): MaskHandle => ({
    ...at(SIDE_SIGNS[x] * halfWidth, SIDE_SIGNS[y] * halfHeight),
    id,
    kind: 'corner',
    cursor: 'nwse-resize',
  });
  const edgeHandle = (side: MaskSide): MaskHandle => ({
    id: { kind: 'edge', side },
    kind: 'edge',
    rotation,
    ...(isUpright(side)
      ? { ...at(SIDE_SIGNS[side] * halfWidth, 0), edgeAxis: 'horizontal', cursor: 'ew-resize' }
      : { ...at(0, SIDE_SIGNS[side] * halfHeight), edgeAxis: 'vertical', cursor: 'ns-resize' }),
  });
  return [
    ...iconHandles(at(0, -beyond), at(0, beyond + mask.feather * FEATHER_HANDLE_SCALE), 'ns-resize'),
    ...(sizeMode === 'width-height' ? CORNERS : []).map((corner) =>
      cornerHandle({ kind: 'corner', corner }, corner),
    ),
    ...(EDGES[sizeMode] ?? []).map(edgeHandle),
    ...(sizeMode === 'uniform' ? [cornerHandle({ kind: 'scale' }, { x: 'right', y: 'bottom' })] : []),
  ];
}

/** The mask's box; with the path of a shape it is dashed, and the shape lies in it. */
export function getBoxMaskOverlays(input: {
  params: MaskPlace & Size;
  bounds: MaskBounds;
  pathData?: string;
}): MaskOverlay[] {
  const { params, bounds, pathData } = input;
  const box = {
    ...MOVES_MASK,
    center: getMaskCenter(params, bounds),
    width: params.width * bounds.width,
    height: params.height * bounds.height,
    rotation: params.rotation,
  };
  const rect: MaskOverlay = { ...box, id: 'bounding-box', type: 'rect', dashed: pathData !== undefined };
  return pathData === undefined ? [rect] : [rect, { ...box, id: 'shape-outline', type: 'shape', pathData }];
}
