/** What the side panel lets the user drag onto the canvas. */
import type { NodeType } from '../../../lib/api/index.ts';
import { parseRecord } from '../../../lib/base/text.ts';
import { isNodeType } from '../../../lib/runs/labels.ts';

export const NODE_DRAG_TYPE = 'application/x-qd-node';
export const ASSET_DRAG_TYPE = 'application/x-qd-asset';

/** A kind of node to add. */
export interface NewNode {
  type: NodeType;
  asset: boolean;
}

interface Asset {
  type: NodeType;
  value: string;
}

export function startDrag(drag: DataTransfer, dragType: string, data: string, plain = data): void {
  drag.setData(dragType, data);
  drag.setData('text/plain', plain);
  drag.effectAllowed = 'copy';
}

export const writeNodeDrag = (drag: DataTransfer, { type, asset }: NewNode) =>
  startDrag(drag, NODE_DRAG_TYPE, asset ? `a:${type}` : type);

export function readNodeDrag(drag: DataTransfer): NewNode | undefined {
  const text = drag.getData(NODE_DRAG_TYPE);
  const type = text.replace(/^a:/, '');
  return isNodeType(type) ? { type, asset: type !== text } : undefined;
}

export const writeAssetDrag = (drag: DataTransfer, asset: Asset) =>
  startDrag(drag, ASSET_DRAG_TYPE, JSON.stringify(asset), asset.type);

export function readAssetDrag(drag: DataTransfer): Asset | undefined {
  const { type, value } = parseRecord(drag.getData(ASSET_DRAG_TYPE)) ?? {};
  return isNodeType(type) && typeof value === 'string' && value ? { type, value } : undefined;
}
