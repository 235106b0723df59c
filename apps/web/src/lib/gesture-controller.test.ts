import { expect, test } from 'vitest';
import { cancelInteraction, registerCanceller, runEscapeFallbacks } from './cancel-registry.ts';
import { GestureController } from './gesture-controller.ts';

type Drag = { kind: 'dragging'; distance: number };

class DragController extends GestureController<{ commit(distance: number): void }, Drag> {
  discarded = 0;
  readonly target = new EventTarget();

  press() {
    this.listen('pointermove', () => this.move(1), this.target);
    this.setState({ kind: 'dragging', distance: 0 });
  }
  move(by: number) {
    if (this.state.kind === 'dragging') this.setState({ ...this.state, distance: this.state.distance + by });
  }
  release() {
    if (this.state.kind === 'dragging') this.inputs.current.commit(this.state.distance);
    this.finish();
  }
  protected override discard() {
    this.discarded++;
  }
}

function drag() {
  const commits: string[] = [];
  const inputs = { current: { commit: (distance: number) => void commits.push(`old ${distance}`) } };
  const controller = new DragController(inputs);
  inputs.current = { commit: (distance) => void commits.push(`new ${distance}`) };
  controller.press();
  controller.target.dispatchEvent(new Event('pointermove'));
  return { controller, commits };
}

test('a released gesture commits once, through the newest inputs, and follows no further event', () => {
  const { controller, commits } = drag();
  controller.release();
  controller.target.dispatchEvent(new Event('pointermove'));
  controller.cancel();
  expect(commits).toEqual(['new 1']);
  expect([controller.isActive, controller.discarded]).toEqual([false, 0]);
});

test('a cancelled gesture discards and commits nothing', () => {
  const { controller, commits } = drag();
  let notified = 0;
  controller.subscribe(() => notified++);
  controller.cancel();
  expect([commits, controller.isActive, controller.discarded, notified]).toEqual([[], false, 1, 1]);
});

test('Escape aborts every gesture in progress once; what registers meanwhile waits for the next', () => {
  const calls: string[] = [];
  const remove = registerCanceller({ fn: () => calls.push('ended') });
  remove();
  expect(cancelInteraction()).toBe(false);
  const first = () => {
    calls.push('first');
    registerCanceller({ fn: () => calls.push('late') });
  };
  registerCanceller({ fn: first });
  const removeSecond = registerCanceller({ fn: () => calls.push('second') });
  expect(cancelInteraction()).toBe(true);
  removeSecond();
  expect(calls).toEqual(['first', 'second']);
  expect(cancelInteraction()).toBe(true);
  expect(calls).toEqual(['first', 'second', 'late']);
  expect(cancelInteraction()).toBe(false);
});

test('where no gesture runs, Escape does what is left for it, each time', () => {
  const calls: string[] = [];
  const removeFallback = registerCanceller({ fn: () => calls.push('fallback'), isFallback: true });
  registerCanceller({ fn: () => calls.push('gesture') });
  expect([runEscapeFallbacks(), cancelInteraction(), cancelInteraction()]).toEqual([false, true, false]);
  for (const _ of [1, 2]) expect(runEscapeFallbacks()).toBe(true);
  removeFallback();
  expect(runEscapeFallbacks()).toBe(false);
  expect(calls).toEqual(['gesture', 'fallback', 'fallback']);
});
