/*
 * Fixes the order in which the bus runs handlers and what unbinding does to them. Each test
 * unbinds its handlers, so none are left for the next.
 */
import { expect, test } from 'vitest';
import { bindAction, invokeAction, unbindAction } from './bus.ts';

test('every handler runs in binding order; one unbinding removes all bindings of a handler', () => {
  const calls: string[] = [];
  const panel = (args?: { seconds: number }) => calls.push(`panel ${args?.seconds}`);
  const bar = (_args: unknown, trigger?: string) => calls.push(`bar ${trigger}`);
  bindAction('seek-forward', panel);
  bindAction('seek-forward', bar);
  // Binding the same handler again adds a second run, after `bar`.
  bindAction('seek-forward', panel);
  invokeAction('seek-forward', { seconds: 2 }, 'keypress');
  unbindAction('seek-forward', panel);
  invokeAction('seek-forward', { seconds: 2 });
  unbindAction('seek-forward', bar);
  // With no handler left the call adds nothing to the list.
  invokeAction('seek-forward', { seconds: 2 });
  expect(calls).toEqual(['panel 2', 'bar keypress', 'panel 2', 'bar undefined']);
});

test('a handler that unbinds itself does not keep the next one from running', () => {
  const calls: string[] = [];
  const once = () => {
    calls.push('once');
    // Removing an entry while the handlers run could shift `always` into the place just passed and
    // skip it.
    unbindAction('undo', once);
  };
  const always = () => calls.push('always');
  bindAction('undo', once);
  bindAction('undo', always);
  invokeAction('undo');
  unbindAction('undo', always);
  expect(calls).toEqual(['once', 'always']);
});
