import { useEffect, useState, useSyncExternalStore } from 'react';
import { registerCanceller } from './cancel-registry.ts';
import { type Holder, useCommittedRef } from './use-committed-ref.ts';

const IDLE = { kind: 'idle' } as const;
type Idle = typeof IDLE;

/**
 * One pointer gesture, kept outside the components that show it.
 *
 *     idle --press--> pending --moved far enough--> dragging --release--> commit, idle
 *                        |                             |
 *                        '-----------cancel()----------'----> discard(), idle
 *
 * A controller lives as long as its view. It reads the view's newest values, callbacks and elements through
 * `inputs` at the moment of use, and calls `notify` whenever what it shows has changed.
 */
export abstract class GestureController<Inputs, State extends { readonly kind: string }> {
  protected state: State | Idle = IDLE;
  protected readonly inputs: Holder<Inputs>;
  readonly #listeners = new Set<() => void>();
  #cleanups: (() => void)[] = [];
  #repeatMove: (() => void) | null = null;

  constructor(inputs: Holder<Inputs>) {
    this.inputs = inputs;
  }

  get isActive(): boolean {
    return this.state.kind !== 'idle';
  }

  /** Whether Escape aborts the gesture now. */
  get isCancellable(): boolean {
    return this.isActive;
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => {
      this.#listeners.delete(listener);
    };
  };

  protected notify(): void {
    for (const listener of this.#listeners) listener();
  }

  protected setState(state: State): void {
    this.state = state;
    this.notify();
  }

  /** Takes back what the gesture showed (a live preview, snap lines). Called only while it is in progress. */
  protected discard(): void {}

  /** Aborts the gesture without committing. */
  readonly cancel = (): void => {
    if (!this.isActive) return;
    this.discard();
    this.finish();
  };

  /** Ends the gesture: call it after the commit. */
  protected finish(): void {
    this.#end();
    this.notify();
  }

  /** The view is gone: ends a gesture in progress and forgets the subscribers. */
  destroy(): void {
    if (this.isActive) this.discard();
    this.#end();
    this.#listeners.clear();
  }

  /** Runs a clean-up as soon as the gesture ends, however it ends. */
  protected whileActive(cleanup: () => void): void {
    this.#cleanups.push(cleanup);
  }

  /** Follows events, usually of the whole document, until the gesture ends. */
  protected listen<Type extends keyof DocumentEventMap>(
    type: Type,
    handler: (event: DocumentEventMap[Type]) => void,
    target: EventTarget = document,
  ): void {
    target.addEventListener(type, handler as EventListener);
    this.whileActive(() => target.removeEventListener(type, handler as EventListener));
  }

  /** Follows the pressed mouse over the whole window. Let go outside, it comes back without its button: that cancels. */
  protected followMouse(move: (event: MouseEvent) => void, release: (event: MouseEvent) => void): void {
    const follow = (event: MouseEvent) => {
      if (!event.buttons) return this.cancel();
      this.#repeatMove = () => move(event);
      move(event);
    };
    this.listen('mousemove', follow, window);
    this.listen('mouseup', release, window);
  }

  /** For when the view moves under a mouse that rests. */
  readonly repeatMove = (): void => this.#repeatMove?.();

  /** Sends all further events of the pointer to the element until the gesture ends. */
  protected capturePointer(element: Element, pointerId: number): void {
    element.setPointerCapture(pointerId);
    this.whileActive(() => {
      if (element.hasPointerCapture(pointerId)) element.releasePointerCapture(pointerId);
    });
  }

  #end(): void {
    this.state = IDLE;
    this.#repeatMove = null;
    const cleanups = this.#cleanups;
    this.#cleanups = [];
    for (const cleanup of cleanups) cleanup();
  }
}

interface Hosted {
  readonly isCancellable: boolean;
  readonly subscribe: (listener: () => void) => () => void;
  readonly cancel: () => void;
  destroy(): void;
}

/**
 * Makes a view's controller once, gives it the view's newest inputs and lets Escape abort it.
 * The view itself is drawn anew only when the gesture starts and ends; what changes with every pointer move
 * is read with `useGestureView`, in as small a component as possible.
 */
export function useGestureController<Inputs, Controller extends Hosted>(
  Gesture: new (inputs: Holder<Inputs>) => Controller,
  inputs: Inputs,
): Controller {
  const holder = useCommittedRef(inputs);
  const [controller] = useState(() => new Gesture(holder));
  const isCancellable = useGestureView(controller, () => controller.isCancellable);
  useEffect(
    () => (isCancellable ? registerCanceller({ fn: controller.cancel }) : undefined),
    [controller, isCancellable],
  );
  useEffect(() => () => controller.destroy(), [controller]);
  return controller;
}

/** Draws a component anew when what `read` gives has changed; it must give the same object while nothing did. */
export const useGestureView = <View>(controller: Pick<Hosted, 'subscribe'>, read: () => View): View =>
  useSyncExternalStore(controller.subscribe, read);
