/*
 * Turns a mouse press and drag into a rubber-band selection. A press stores a pending band with a
 * snapshot of the selection; movement past a threshold makes it active, and from then on each move
 * reports that snapshot with the ids now inside. Release ends the gesture and leaves the last
 * report standing, while a cancel reports the snapshot alone. After an active band, a short-lived
 * flag tells the owner to disregard the click that follows.
 */
import { GestureController } from '../../lib/gesture-controller.ts';
import type { Holder } from '../../lib/use-committed-ref.ts';
import { type BoxSelectionChange, isAdditive } from './selection.ts';
import type { BoxBounds } from './selection-box.tsx';

/** In client coordinates. */
export interface BoxPoint {
  readonly x: number;
  readonly y: number;
}

export interface BoxSpan {
  readonly startPos: BoxPoint;
  readonly currentPos: BoxPoint;
}

export interface BoxSelectInputs {
  /**
   * Origin for the drawn rectangle; without an element, bounds stay in client coordinates.
   */
  readonly containerRef: Holder<HTMLElement | null>;
  /** What lies inside the band now. */
  readonly resolveIntersections: (span: BoxSpan) => readonly string[];
  readonly selectedIds: readonly string[];
  readonly anchorId: string | null;
  readonly onSelectionChange: (change: BoxSelectionChange) => void;
  readonly shouldStartSelection?: (event: MouseLike) => boolean;
  /** Ctrl or Command when absent. */
  readonly getIsAdditiveSelection?: (event: MouseLike) => boolean;
  readonly isEnabled?: boolean;
}

/** A mouse event of the browser or of React. */
export type MouseLike = Pick<
  MouseEvent,
  'button' | 'clientX' | 'clientY' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'target'
>;

interface Band extends BoxSpan {
  /**
   * Pending means pressed but not yet moved far enough to count as a drag.
   */
  readonly kind: 'pending' | 'active';
  readonly bounds: BoxBounds;
  /**
   * Taken at the press, because selectedIds in the inputs changes with every report during the
   * drag.
   */
  readonly initial: Omit<BoxSelectionChange, 'intersectedIds'>;
}

/**
 * Pixels on the longer axis that a drag must exceed: 3 across and 5 down is still a click, 6 down
 * starts a band.
 */
const THRESHOLD = 5;

/** Draws a rubber band and reports what it holds at every move. */
export class BoxSelectController extends GestureController<BoxSelectInputs, Band> {
  #hasJustEnded = false;

  /** The band's rectangle in its container, or null while none is drawn. */
  get bounds(): BoxBounds | null {
    return this.state.kind === 'active' ? this.state.bounds : null;
  }

  /**
   * A pending press has drawn and reported nothing, so there is nothing to cancel.
   */
  override get isCancellable(): boolean {
    return this.state.kind === 'active';
  }

  /** True for the click that the end of a band produces. */
  readonly shouldIgnoreClick = (): boolean => this.#hasJustEnded;

  readonly handleMouseDown = (event: MouseLike): void => {
    const {
      isEnabled = true,
      shouldStartSelection,
      getIsAdditiveSelection = isAdditive,
    } = this.inputs.current;
    // Only the primary button starts a band, and only an explicit false from shouldStartSelection
    // refuses it.
    if (event.button !== 0 || !isEnabled || shouldStartSelection?.(event) === false) return;
    const { selectedIds, anchorId, containerRef } = this.inputs.current;
    const startPos = { x: event.clientX, y: event.clientY };

    // Without this, the drag would select the page's text along with the items.
    this.#keepTextUnselected(document.body, containerRef.current);
    this.followMouse(
      ({ clientX: x, clientY: y }) => this.#move({ x, y }),
      () => this.#release(),
    );
    this.setState({
      kind: 'pending',
      startPos,
      currentPos: startPos,
      bounds: this.#boundsOf(startPos, startPos),
      initial: {
        initialSelectedIds: selectedIds,
        initialAnchorId: anchorId,
        isAdditive: getIsAdditiveSelection(event),
      },
    });
  };

  #move(currentPos: BoxPoint): void {
    if (this.state.kind === 'idle') return;
    const { startPos, initial } = this.state;
    const distance = Math.max(Math.abs(currentPos.x - startPos.x), Math.abs(currentPos.y - startPos.y));
    // Once active it stays active, even when the pointer comes back to where it started.
    const kind = distance > THRESHOLD ? 'active' : this.state.kind;
    this.setState({ kind, startPos, currentPos, bounds: this.#boundsOf(startPos, currentPos), initial });
    if (kind !== 'active') return;
    const { resolveIntersections, onSelectionChange } = this.inputs.current;
    onSelectionChange({ ...initial, intersectedIds: resolveIntersections({ startPos, currentPos }) });
  }

  #release(): void {
    // Checked before finish() ends the gesture; a press that never became a band must keep its
    // click.
    if (this.state.kind === 'active') this.#ignoreClick();
    this.finish();
  }

  /** Gives back the selection that the band began with. */
  protected override discard(): void {
    if (this.state.kind !== 'active') return;
    this.#ignoreClick();
    // Adding nothing to the initial selection leaves just that selection, whatever mode the band
    // had.
    this.inputs.current.onSelectionChange({ ...this.state.initial, intersectedIds: [], isAdditive: true });
  }

  #ignoreClick(): void {
    this.#hasJustEnded = true;
    // The browser sends the click right after the mouse is released, so the flag has to last only
    // until the next frame.
    requestAnimationFrame(() => {
      this.#hasJustEnded = false;
    });
  }

  /**
   * Works for a drag in either direction. With the container's left at 100, points at x 150 and
   * 120 give left 20 and width 30.
   */
  #boundsOf(a: BoxPoint, b: BoxPoint): BoxBounds {
    const container = this.inputs.current.containerRef.current?.getBoundingClientRect();
    return {
      left: Math.min(a.x, b.x) - (container?.left ?? 0),
      top: Math.min(a.y, b.y) - (container?.top ?? 0),
      width: Math.abs(a.x - b.x),
      height: Math.abs(a.y - b.y),
    };
  }

  #keepTextUnselected(...elements: (HTMLElement | null)[]): void {
    for (const element of elements) {
      if (!element) continue;
      // Keeps the inline value, so that the end of the gesture puts back what was there rather
      // than clearing it.
      const { userSelect } = element.style;
      element.style.userSelect = 'none';
      this.whileActive(() => {
        element.style.userSelect = userSelect;
      });
    }
  }
}
