/*
 * Turns pointer events on the picture into a selection, a move of clips or the start of typing. A
 * press is kept as pending, with the clips that lay under it; a move beyond the threshold makes it
 * a drag, and a release before that counts as a click. A drag previews new positions on the
 * timeline with each move, and the release commits them. The text being typed is held apart from
 * the gesture's state, and no press is taken while it is set. Editor, viewport and Shift are read
 * from `inputs.current` in each handler, so nothing from an earlier event goes stale.
 */
import type { PointerEvent } from 'react';
import { ClipGesture } from '../../../editor/clip-gesture.ts';
import { SNAP_THRESHOLD_SCREEN_PIXELS, snapPosition } from '../../../model/elements/canvas-snapping.ts';
import { isVisualElement } from '../../../model/elements/kinds.ts';
import type { ElementRef, TextElement, VisualElement } from '../../../model/elements/types.ts';
import type { ElementWithBounds } from '../../../render/scene/element-bounds.ts';
import { buildTransformFromParams } from '../../../render/scene/element-readers.ts';
import type { CanvasPoint, ScreenPoint } from '../viewport/geometry.ts';
import { getHitElements, hitTest, resolvePreferredHit } from './hit-test.ts';
import { listShownElements, NO_SNAP_LINES, type PreviewInputs } from './inputs.ts';

/** Canvas pixels that a press may move and still be a click. */
const DRAG_THRESHOLD = 0.5;

interface InteractionInputs extends PreviewInputs {
  /** Masks take the pointer instead. */
  readonly isMaskMode: boolean;
}

/** The text being typed on the picture, as it was when that began. */
export interface EditedText extends ElementRef {
  readonly element: TextElement;
}

/**
 * Hits and selection are those of the press, so what follows acts on what lay under the pointer
 * then.
 */
interface Pending {
  readonly kind: 'pending';
  readonly origin: CanvasPoint;
  readonly topmostHit: ElementWithBounds | null;
  /**
   * When set, a drag takes the whole selection, even if another clip lies above the selected one.
   */
  readonly selectedHit: ElementWithBounds | null;
  readonly selectedElements: readonly ElementRef[];
}

interface Dragging {
  readonly kind: 'dragging';
  readonly origin: CanvasPoint;
  readonly grabbed: ElementWithBounds;
  /**
   * These hold the positions from which the drag began. Each move adds the whole distance since
   * the press to them: from 100, moves to 10 and then 15 give 110 and 115, not 125.
   */
  readonly moving: readonly VisualElement[];
}

/** Selects clips on the picture by click, moves them by dragging, and opens a text with a double click. */
export class PreviewInteractionController extends ClipGesture<InteractionInputs, Pending | Dragging> {
  #editingText: EditedText | null = null;
  #wasPlaying = false;

  get isDragging(): boolean {
    return this.state.kind === 'dragging';
  }

  /**
   * A pending press has previewed nothing yet, so it has nothing to take back.
   */
  override get isCancellable(): boolean {
    return this.isDragging;
  }

  get editingText(): EditedText | null {
    return this.#editingText;
  }

  readonly onPointerDown = (event: PointerEvent): void => {
    const { editor, viewport, isMaskMode } = this.inputs.current;
    // A second press during a gesture, typing, mask mode and any button but the main one leave the
    // state as it is.
    if (this.isActive || this.#editingText || isMaskMode || event.button !== 0) return;
    const origin = viewport.screenToCanvas(event);
    if (!origin) return;
    const hits = getHitElements({
      canvasX: origin.x,
      canvasY: origin.y,
      elementsWithBounds: this.#listShown(),
    });
    const selectedElements = editor.selection.getSelectedElements();
    this.capturePointer(event.currentTarget, event.pointerId);
    // The callback looks up `inputs.current` when it runs, so it reaches the handler of that
    // moment and not the one of the press.
    this.whileActive(() => this.inputs.current.onSnapLinesChange(NO_SNAP_LINES));
    this.setState({
      kind: 'pending',
      origin,
      topmostHit: hits[0] ?? null,
      selectedHit: resolvePreferredHit({ hits, preferredElements: selectedElements }),
      selectedElements,
    });
  };

  readonly onPointerMove = (event: PointerEvent): void => {
    if (this.state.kind === 'idle') return;
    const point = this.inputs.current.viewport.screenToCanvas(event);
    if (!point) return;
    if (this.state.kind === 'pending') this.#startDrag(this.state, point);
    // Reads the state anew: `#startDrag` may just have begun the drag, and then this same event
    // already moves the clips, or it may have ended the gesture.
    if (this.state.kind === 'dragging') this.#drag(this.state, point);
  };

  readonly onPointerUp = (event: Pick<PointerEvent, 'type'>): void => {
    if (this.state.kind === 'idle') return;
    if (event.type === 'pointercancel') {
      this.cancel();
      return;
    }
    // Taken before `finish()`, because the branches below still need the kind of the gesture and
    // its hit.
    const { state } = this;
    const { timeline, selection } = this.inputs.current.editor;
    this.finish();
    // A click selects the topmost hit alone, even where a selected clip lies beneath it or several
    // were selected; on an empty spot it clears the selection.
    if (state.kind === 'dragging') timeline.commitPreview();
    else if (state.topmostHit) selection.setSelectedElements({ elements: [refOf(state.topmostHit)] });
    else selection.clearSelection();
  };

  readonly onDoubleClick = (point: ScreenPoint): void => {
    const { viewport, isMaskMode } = this.inputs.current;
    const at = viewport.screenToCanvas(point);
    if (this.#editingText || isMaskMode || !at) return;
    const hit = hitTest({ canvasX: at.x, canvasY: at.y, elementsWithBounds: this.#listShown() });
    // A double click on no clip at all also ends here, as `undefined` is not 'text'.
    if (hit?.element.type !== 'text') return;
    this.#editingText = { ...refOf(hit), element: hit.element };
    this.notify();
  };

  /**
   * May be called more than once for one edit, by blur, by the field's removal and by the start of
   * the film. The first call clears the field, and the others return at once.
   */
  readonly commitTextEdit = (): void => {
    if (!this.#editingText) return;
    this.#editingText = null;
    this.inputs.current.editor.timeline.commitPreview();
    this.notify();
  };

  /** Hears every change of the playback: who starts the film has finished typing. */
  readonly followPlayback = (): void => {
    const isPlaying = this.inputs.current.editor.playback.getIsPlaying();
    // Only the step from paused to playing counts. Without `#wasPlaying`, a text opened while the
    // film runs would close at the next notice from the playback.
    if (isPlaying && !this.#wasPlaying) this.commitTextEdit();
    this.#wasPlaying = isPlaying;
  };

  override destroy(): void {
    // Cleared without a commit, so a `commitTextEdit` that comes later does nothing.
    this.#editingText = null;
    super.destroy();
  }

  /**
   * Without an active scene the list is empty, and a press hits nothing.
   */
  #listShown(): ElementWithBounds[] {
    const { editor } = this.inputs.current;
    return listShownElements(editor, editor.scenes.getActiveSceneOrNull()?.tracks ?? null);
  }

  #startDrag({ origin, topmostHit, selectedHit, selectedElements }: Pending, point: CanvasPoint): void {
    // Each axis is measured by itself: a move of (0.5, 0.4) is still a click, one of (0.6, 0) is a
    // drag.
    if (Math.abs(point.x - origin.x) <= DRAG_THRESHOLD && Math.abs(point.y - origin.y) <= DRAG_THRESHOLD)
      return;
    const { timeline, selection } = this.inputs.current.editor;
    const grabbed = selectedHit ?? topmostHit;
    // A selected clip takes the whole selection along; any other moves alone and becomes the
    // selection below.
    const refs = selectedHit ? selectedElements : grabbed ? [refOf(grabbed)] : [];
    const moving = timeline
      .getElementsWithTracks({ elements: refs })
      .flatMap(({ element }) => (isVisualElement(element) ? [element] : []));
    // A drag from an empty spot, or with nothing visual to move, ends the gesture here. Its
    // release then finds no gesture and leaves the selection alone.
    if (!grabbed || moving.length === 0) {
      this.finish();
      return;
    }
    if (!selectedHit) selection.setSelectedElements({ elements: refs });
    this.setState({ kind: 'dragging', origin, grabbed, moving });
  }

  #drag({ origin, grabbed, moving }: Dragging, point: CanvasPoint): void {
    const { editor, onSnapLinesChange } = this.inputs.current;
    const { x, y, activeLines } = this.#snap(grabbed, { x: point.x - origin.x, y: point.y - origin.y });
    onSnapLinesChange(activeLines);
    editor.timeline.previewElements({
      updates: moving.map(({ id, params }) => {
        // Every clip gets the same distance on top of its own position, so the clips keep their
        // places relative to each other.
        const { position } = buildTransformFromParams({ params });
        const moved = { 'transform.positionX': position.x + x, 'transform.positionY': position.y + y };
        return { elementId: id, updates: { params: { ...params, ...moved } } };
      }),
    });
  }

  /** The grabbed clip alone decides where the distance ends: its box meets a line of the canvas. */
  #snap({ bounds }: ElementWithBounds, distance: CanvasPoint) {
    const { editor, viewport, isShiftDown } = this.inputs.current;
    if (isShiftDown.current) return { ...distance, activeLines: NO_SNAP_LINES };
    const { canvasSize } = editor.project.getActive().settings;
    // Positions count from the middle of the canvas, while bounds count from its corner. On a
    // canvas 1920 wide, a box centred at 1060 starts at 100; dragged by -97 it is proposed at 3,
    // and if that snaps to 0, the distance returned is -100.
    const start = { x: bounds.cx - canvasSize.width / 2, y: bounds.cy - canvasSize.height / 2 };
    const { snappedPosition, activeLines } = snapPosition({
      proposedPosition: { x: start.x + distance.x, y: start.y + distance.y },
      canvasSize,
      elementSize: bounds,
      rotation: bounds.rotation,
      snapThreshold: viewport.screenPixelsToLogicalThreshold({ screenPixels: SNAP_THRESHOLD_SCREEN_PIXELS }),
    });
    return { x: snappedPosition.x - start.x, y: snappedPosition.y - start.y, activeLines };
  }
}

/**
 * Keeps just the two ids, so that bounds and element of a hit do not get into the selection.
 */
const refOf = ({ trackId, elementId }: ElementRef): ElementRef => ({ trackId, elementId });
