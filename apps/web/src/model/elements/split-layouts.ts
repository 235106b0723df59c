/** Several clips on the canvas at once. */
import type { ElementParams } from '../params/types.ts';

/** The middle of a clip's place, in shares of the canvas from its centre, and the clip's scale. */
type Cell = readonly [x: number, y: number, scale: number];

export interface SplitLayout {
  readonly id: string;
  readonly name: string;
  /** In the order in which they are filled. */
  readonly cells: readonly Cell[];
}

const layout = (id: string, name: string, ...cells: Cell[]): SplitLayout => ({ id, name, cells });

export const SPLIT_LAYOUTS: readonly SplitLayout[] = [
  layout('side-by-side', '좌우 2분할', [-0.25, 0, 0.5], [0.25, 0, 0.5]),
  layout('stacked', '상하 2분할', [0, -0.25, 0.5], [0, 0.25, 0.5]),
  layout('three-row', '좌우 3분할', [-1 / 3, 0, 1 / 3], [0, 0, 1 / 3], [1 / 3, 0, 1 / 3]),
  layout(
    'grid-four',
    '4분할 격자',
    [-0.25, -0.25, 0.5],
    [0.25, -0.25, 0.5],
    [-0.25, 0.25, 0.5],
    [0.25, 0.25, 0.5],
  ),
  layout('pip', '작은 화면 (PIP)', [0, 0, 1], [0.32, 0.32, 0.3]),
];

/** What puts a clip into a cell. */
export function getCellParams(input: {
  cell: Cell;
  canvasWidth: number;
  canvasHeight: number;
}): ElementParams {
  const [x, y, scale] = input.cell;
  return {
    'transform.positionX': x * input.canvasWidth,
    'transform.positionY': y * input.canvasHeight,
    'transform.scaleX': scale,
    'transform.scaleY': scale,
  };
}
