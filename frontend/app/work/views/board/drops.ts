import { type DragEvent, useState } from 'react';
import { GEN_DRAG_TYPE, readGenDrag } from '../../../../lib/library/drag.ts';
import { ASSET_DRAG_TYPE, NODE_DRAG_TYPE, readAssetDrag, readNodeDrag } from '../../rules/drags.ts';
import { addNode } from '../../state/editing.ts';
import { canvasPoint, nodeIdAt } from '../../state/gestures.ts';
import { addImportNode, dropOnCanvas, dropResultOnNode } from '../../state/importing.ts';
import { get } from '../../state/store.ts';

type BoardDrag = DragEvent<HTMLElement>;

/** Where the drag would land: a node's id, the empty text for the canvas, or nowhere. Only library items fill nodes. */
function targetOf({ dataTransfer: { types }, target }: BoardDrag): string | undefined {
  if (get().busy) return undefined;
  if (types.includes(GEN_DRAG_TYPE)) return nodeIdAt(target) ?? '';
  return types.includes(NODE_DRAG_TYPE) || types.includes(ASSET_DRAG_TYPE) ? '' : undefined;
}

function drop(event: BoardDrag, nodeId: string): void {
  const drag = event.dataTransfer;
  const point = canvasPoint(event.currentTarget, event);
  const [asset, tile, kind] = [readAssetDrag(drag), readGenDrag(drag), readNodeDrag(drag)];
  if (asset) addImportNode(asset.type, asset.value, point);
  else if (tile && nodeId) dropResultOnNode(nodeId, tile);
  else if (tile) dropOnCanvas(tile, point);
  else if (kind) addNode(kind.type, point, kind.asset);
}

export function useDrops() {
  const [dropTarget, setDropTarget] = useState<string>();
  const onDragOver = (event: BoardDrag) => {
    const target = targetOf(event);
    setDropTarget(target);
    if (target === undefined) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
  };
  const onDragLeave = ({ currentTarget, relatedTarget }: BoardDrag) => {
    if (!currentTarget.contains(relatedTarget as Node | null)) setDropTarget(undefined);
  };
  const onDrop = (event: BoardDrag) => {
    const target = targetOf(event);
    setDropTarget(undefined);
    if (target === undefined) return;
    event.preventDefault();
    drop(event, target);
  };
  return [dropTarget, { onDragEnter: onDragOver, onDragOver, onDragLeave, onDrop }] as const;
}
