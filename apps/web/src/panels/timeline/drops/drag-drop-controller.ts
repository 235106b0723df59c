import { hasDragLeft } from '../../../lib/dom.ts';
import { GestureController } from '../../../lib/gesture-controller.ts';
import { importMediaFiles } from '../../../media/import-media-files.ts';
import { buildElementFromAsset } from '../../../model/elements/builders.ts';
import type { ElementType } from '../../../model/elements/types.ts';
import { roundFrameTime } from '../../../model/time/media-time.ts';
import type { MediaTime } from '../../../model/time/types.ts';
import type { TimelineDragData } from '../../../model/timeline/drag-source.ts';
import { computeDropTarget, type DropTarget } from '../../../model/timeline/drop-target.ts';
import type { TimelineInputs } from '../inputs.ts';
import type { ClientPoint } from '../stage.ts';
import { dropAsset, getDroppedDuration, getDroppedElementType, insertAtTarget } from './drop-on-timeline.ts';

interface Over {
  readonly kind: 'over';
  readonly dropTarget: DropTarget | null;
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

  readonly onDragOver = (event: PanelDragEvent): void => {
    event.preventDefault();
    const data = this.#getActive();
    if (!data && !hasFiles(event)) return;
    event.dataTransfer.dropEffect = 'copy';
    // A drag that Escape ends is not always heard leaving.
    if (!this.isActive) this.listen('dragend', this.cancel);
    // Files tell nothing of themselves until they are let go.
    this.setState({ kind: 'over', dropTarget: data && this.#findAssetTarget(data, event) });
  };

  readonly onDragLeave = (event: PanelDragEvent): void => {
    event.preventDefault();
    if (hasDragLeft(event)) this.cancel();
  };

  readonly onDrop = (event: PanelDragEvent): void => {
    event.preventDefault();
    const data = this.#getActive();
    const { dropTarget } = this;
    this.finish();
    if (!data) void this.#dropFiles([...event.dataTransfer.files], event);
    else if (dropTarget) dropAsset(this.inputs.current.editor, data, dropTarget);
  };

  #getActive(): TimelineDragData | null {
    return this.inputs.current.editor.timeline.dragSource.getActive();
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
