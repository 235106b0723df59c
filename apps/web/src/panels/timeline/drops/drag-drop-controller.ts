import { hasDragLeft } from '../../../lib/dom.ts';
import { GestureController } from '../../../lib/gesture-controller.ts';
import { importMediaFiles } from '../../../media/import-media-files.ts';
import { buildElementFromAsset } from '../../../model/elements/builders.ts';
import type { ElementType } from '../../../model/elements/types.ts';
import { roundFrameTime } from '../../../model/time/media-time.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import type { TimelineDragData } from '../../../model/timeline/drag-source.ts';
import { computeDropTarget, type DropTarget } from '../../../model/timeline/drop-target.ts';
import { layOutRows } from '../../../model/timeline/rows.ts';
import { findTransitionTarget, hasRoom } from '../../../model/transitions/targets.ts';
import { type ClipSide, findClipSide, findRowAt } from '../clip-side.tsx';
import { type Cut, chooseTransition } from '../edit-points/edits.ts';
import type { TimelineInputs } from '../inputs.ts';
import type { ClientPoint } from '../stage.ts';
import {
  executeAssetDrop,
  getDroppedDuration,
  getDroppedElementType,
  insertAtTarget,
} from './drop-on-timeline.ts';

interface Over {
  readonly kind: 'over';
  readonly dropTarget: DropTarget | null;
  /** Where a dragged transition would go. */
  readonly cut: (Cut & ClipSide) | null;
}

type PanelDragEvent = ClientPoint &
  Pick<DragEvent, 'preventDefault' | 'relatedTarget'> & {
    readonly currentTarget: EventTarget;
    readonly dataTransfer: DataTransfer;
  };

interface Dragged {
  readonly elementType: ElementType;
  readonly elementDuration: MediaTime;
  readonly isExternalDrop: boolean;
  readonly targetElementTypes?: readonly ElementType[];
}

const hasFiles = ({ dataTransfer }: PanelDragEvent) => dataTransfer.types.includes('Files');

/** Takes what is dragged onto the panel: from the assets panel, or files from outside. */
export class DragDropController extends GestureController<TimelineInputs, Over> {
  override get isCancellable(): boolean {
    return false;
  }

  get dropTarget(): DropTarget | null {
    return this.state.kind === 'over' ? this.state.dropTarget : null;
  }

  get transitionSide(): ClipSide | null {
    return this.state.kind === 'over' ? this.state.cut : null;
  }

  readonly onDragOver = (event: PanelDragEvent): void => {
    event.preventDefault();
    const data = this.#getActive();
    if (!data && !hasFiles(event)) return;
    const isTransition = data?.type === 'transition';
    const cut = isTransition ? this.#findCut(event) : null;
    event.dataTransfer.dropEffect = isTransition && !cut ? 'none' : 'copy';
    // A drag that Escape ends is not always heard leaving.
    if (!this.isActive) this.listen('dragend', this.cancel);
    // Files tell nothing of themselves until they are let go.
    this.setState({ kind: 'over', dropTarget: data && this.#findAssetTarget(data, event), cut });
  };

  readonly onDragLeave = (event: PanelDragEvent): void => {
    event.preventDefault();
    if (hasDragLeft(event)) this.cancel();
  };

  readonly onDrop = (event: PanelDragEvent): void => {
    event.preventDefault();
    const data = this.#getActive();
    const { editor } = this.inputs.current;
    const { dropTarget } = this;
    this.finish();
    if (!data) void this.#dropFiles([...event.dataTransfer.files], event);
    else if (data.type === 'transition') {
      const cut = this.#findCut(event);
      if (cut) chooseTransition(editor, cut, data.transitionType);
    } else if (dropTarget) executeAssetDrop(editor, data, dropTarget);
  };

  #getActive(): TimelineDragData | null {
    return this.inputs.current.editor.timeline.dragSource.getActive();
  }

  /** Only the cut on the pointer's half of a clip counts. */
  #findCut(pointer: ClientPoint): Over['cut'] {
    const { editor, stage, zoomLevel, getExtraHeight } = this.inputs.current;
    const rows = layOutRows({ tracks: editor.scenes.getActiveScene().tracks, getExtraHeight });
    const found = findClipSide(
      findRowAt(rows, stage.contentPoint(pointer).y),
      stage.timeAt(pointer, zoomLevel),
    );
    if (!found) return null;
    const cut = findTransitionTarget({
      track: found.row.track,
      elementId: found.element.id,
      side: found.side,
    });
    return cut && hasRoom(cut.boundary) ? { ...found, ...cut } : null;
  }

  #findAssetTarget(data: TimelineDragData, pointer: ClientPoint): DropTarget | null {
    const { editor } = this.inputs.current;
    const elementType = getDroppedElementType(data);
    if (!elementType) return null;
    const target = this.#findTarget(pointer, {
      elementType,
      elementDuration: getDroppedDuration(editor, data),
      isExternalDrop: false,
      targetElementTypes: 'targetElementTypes' in data ? data.targetElementTypes : undefined,
    });
    const { fps } = editor.project.getActive().settings;
    return { ...target, xPosition: roundFrameTime({ time: target.xPosition, fps }) };
  }

  #findTarget(pointer: ClientPoint, dragged: Dragged): DropTarget {
    const { editor, stage, zoomLevel, getExtraHeight } = this.inputs.current;
    const { x, y } = stage.contentPoint(pointer);
    return computeDropTarget({
      ...dragged,
      tracks: editor.scenes.getActiveScene().tracks,
      getExtraHeight,
      mouseX: x,
      mouseY: y,
      zoomLevel,
      playheadTime: editor.playback.getCurrentTime(),
    });
  }

  /** Each becomes a clip at the playhead as soon as it is imported; the next finds it there. */
  #dropFiles(files: readonly File[], { clientX, clientY }: ClientPoint): Promise<void> {
    const { editor } = this.inputs.current;
    return importMediaFiles({
      editor,
      files,
      onStored: (asset) => {
        const element = buildElementFromAsset({ asset, startTime: editor.playback.getCurrentTime() });
        const dragged = { elementType: asset.type, elementDuration: element.duration, isExternalDrop: true };
        insertAtTarget(editor, element, this.#findTarget({ clientX, clientY }, dragged));
      },
    });
  }
}
