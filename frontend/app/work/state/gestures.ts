/**
 * The pointer and the keys on the canvas. The views only mark what can be pressed:
 *
 *   data-node="n1"   a card      data-handle="output" | "resize"   on it      data-slot="prompt"   an input point
 *   data-inert       whatever lies on the canvas and takes its own presses
 */
import { CARD, toCanvas, toScreen, type View, wheelFactor, zoomAbout } from '../rules/geometry.ts';
import type { Place, Point, Slot } from '../rules/nodes.ts';
import { deleteNode, linkNodes } from './editing.ts';
import { openNodeWindow } from './running.ts';
import { findNode, get, patchNode, select, set } from './store.ts';

const MOVE_THRESHOLD_PX = 4;
const CALM_BEFORE_OPENING_MS = 300;

/** Each kind with what it began from. */
type Grip =
  | { kind: 'pan'; view: View }
  | { kind: 'move'; id: string; place: Place }
  | { kind: 'resize'; id: string; w: number; h: number }
  | { kind: 'link'; id: string };

type Gesture = Grip & { pointerId: number; start: Point; moved: boolean };

const closest = (target: EventTarget | null, selector: string) =>
  target instanceof Element ? target.closest<HTMLElement>(selector) : null;

export const nodeIdAt = (target: EventTarget | null) => closest(target, '[data-node]')?.dataset.node;

/** The one way from a pointer to the board, for gestures, the wheel and drops alike. */
const screenPoint = (board: HTMLElement, { clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>) =>
  toScreen({ x: clientX, y: clientY }, board.getBoundingClientRect(), board.currentCSSZoom);

export const canvasPoint = (board: HTMLElement, pointer: Pick<MouseEvent, 'clientX' | 'clientY'>) =>
  toCanvas(screenPoint(board, pointer), get().view);

export function zoomAboutMiddle(board: HTMLElement, factor: number): void {
  set({ view: zoomAbout(get().view, factor, { x: board.clientWidth / 2, y: board.clientHeight / 2 }) });
}

const disarm = () => set({ linkFrom: '', drawnLink: undefined });

export class GestureController {
  readonly #board: HTMLElement;
  readonly #listeners = new AbortController();
  #gesture: Gesture | undefined;
  #lastMovedCard = false;
  #lastEndedAt = Number.NEGATIVE_INFINITY;

  constructor(board: HTMLElement) {
    this.#board = board;
    const options = { signal: this.#listeners.signal };
    board.addEventListener('pointerdown', (event) => this.#press(event), options);
    board.addEventListener('pointermove', (event) => this.#move(event), options);
    board.addEventListener('pointerup', (event) => this.#release(event), options);
    board.addEventListener('pointerleave', () => this.#end(), options);
    board.addEventListener('dblclick', (event) => this.#open(event), options);
    board.addEventListener('wheel', (event) => this.#zoom(event), { ...options, passive: false });
    for (const type of ['pointerup', 'pointercancel', 'blur'])
      addEventListener(type, () => this.#end(), options);
    addEventListener('keydown', (event) => this.#key(event), options);
  }

  destroy(): void {
    this.#listeners.abort();
  }

  #press(event: PointerEvent): void {
    if (event.button !== 0 || this.#gesture || closest(event.target, '[data-inert]')) return;
    const grip = this.#grip(event.target);
    const start = screenPoint(this.#board, event);
    this.#gesture = grip && { ...grip, pointerId: event.pointerId, start, moved: false };
  }

  #grip(target: EventTarget | null): Grip | undefined {
    const { view, linkFrom, busy } = get();
    const card = closest(target, '[data-node]');
    const node = findNode(card?.dataset.node ?? '');
    if (!card || !node) {
      disarm();
      set({ linkMenu: undefined });
      return { kind: 'pan', view };
    }
    const { id } = node;
    const handle = closest(target, '[data-handle]')?.dataset.handle;
    if (handle === 'resize') return { kind: 'resize', id, w: card.offsetWidth, h: card.offsetHeight };
    if (handle !== 'output') {
      select(id);
      return { kind: 'move', id, place: node };
    }
    if (busy) return undefined;
    if (!linkFrom) return { kind: 'link', id };
    this.#link(linkFrom, id);
    return undefined;
  }

  #move(event: PointerEvent): void {
    const gesture = this.#gesture;
    const { view, linkFrom } = get();
    const from = gesture?.kind === 'link' ? gesture.id : linkFrom;
    if (from) set({ drawnLink: { from, tip: canvasPoint(this.#board, event) } });
    if (gesture?.pointerId !== event.pointerId) return;

    const point = screenPoint(this.#board, event);
    const [dx, dy] = [point.x - gesture.start.x, point.y - gesture.start.y];
    gesture.moved ||= Math.abs(dx) + Math.abs(dy) > MOVE_THRESHOLD_PX;
    if (!gesture.moved) return;
    if (gesture.kind === 'pan') set({ view: { ...view, x: gesture.view.x + dx, y: gesture.view.y + dy } });
    if (gesture.kind === 'move')
      patchNode(gesture.id, { x: gesture.place.x + dx / view.z, y: gesture.place.y + dy / view.z });
    if (gesture.kind === 'resize')
      patchNode(gesture.id, {
        w: Math.max(CARD.leastWidth, gesture.w + dx / view.z),
        h: Math.max(CARD.height, gesture.h + dy / view.z),
      });
  }

  #release(event: PointerEvent): void {
    const gesture = this.#gesture;
    if (gesture?.pointerId !== event.pointerId) return;
    // Not the event's target: that of a finger is where it came down.
    const under = document.elementFromPoint(event.clientX, event.clientY);
    const targetId = nodeIdAt(under);
    const isClick = gesture.kind === 'move' && !gesture.moved;
    const sourceId = gesture.kind === 'link' ? gesture.id : isClick && get().linkFrom;
    if (sourceId && targetId && sourceId !== targetId) {
      gesture.moved ||= gesture.kind === 'link';
      this.#link(sourceId, targetId, closest(under, '[data-slot]')?.dataset.slot as Slot | undefined);
    }
    this.#end();
  }

  #link(sourceId: string, targetId: string, slot?: Slot): void {
    disarm();
    this.#lastEndedAt = performance.now();
    if (!get().busy) linkNodes(sourceId, targetId, slot);
  }

  #end(): void {
    const gesture = this.#gesture;
    if (!gesture) return;
    this.#gesture = undefined;
    const { kind, moved } = gesture;
    this.#lastMovedCard = kind === 'move' && moved;
    if (moved || kind === 'resize' || kind === 'link') this.#lastEndedAt = performance.now();
    if (kind === 'link') set({ drawnLink: undefined, linkFrom: moved ? '' : gesture.id });
    if (kind === 'pan' && !moved) select('');
  }

  #open({ target }: MouseEvent): void {
    const id = nodeIdAt(target);
    if (!id || closest(target, '[data-inert]')) return;
    if (closest(target, '[data-handle=resize]')) patchNode(id, { w: undefined, h: undefined });
    else if (!this.#lastMovedCard && performance.now() - this.#lastEndedAt >= CALM_BEFORE_OPENING_MS)
      openNodeWindow(id);
  }

  #zoom(event: WheelEvent): void {
    event.preventDefault();
    // What is held was measured at the zoom of the press.
    if (this.#gesture && this.#gesture.kind !== 'link') return;
    set({ view: zoomAbout(get().view, wheelFactor(event), screenPoint(this.#board, event)) });
  }

  #key({ key, target }: KeyboardEvent): void {
    const { selected, busy } = get();
    if (key === 'Escape') disarm();
    const isElsewhere =
      closest(target, 'input, textarea, select, [contenteditable]') ||
      document.querySelector('[aria-modal=true]');
    if (key === 'Delete' && selected && !busy && !isElsewhere) deleteNode(selected);
  }
}
