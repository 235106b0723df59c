import type { ActionArgs, ActionId } from './actions.ts';

/** Names what called an action; the keyboard says "keypress", others say nothing. */
export type ActionTrigger = 'keypress';

export type ActionHandler<Id extends ActionId = ActionId> = (
  args?: ActionArgs<Id>,
  trigger?: ActionTrigger,
) => void;

// A list is replaced, never changed, so that a running invocation keeps the one it began with.
const handlers = new Map<ActionId, readonly ActionHandler<never>[]>();

export function bindAction<Id extends ActionId>(action: Id, handler: ActionHandler<Id>): void {
  handlers.set(action, [...(handlers.get(action) ?? []), handler]);
}

export function unbindAction<Id extends ActionId>(action: Id, handler: ActionHandler<Id>): void {
  const left = (handlers.get(action) ?? []).filter((one) => one !== handler);
  if (left.length > 0) handlers.set(action, left);
  else handlers.delete(action);
}

/** Calls all that is bound to an action, at once and in binding order. */
export function invokeAction<Id extends ActionId>(
  action: Id,
  args?: ActionArgs<Id>,
  trigger?: ActionTrigger,
): void {
  for (const handler of handlers.get(action) ?? []) (handler as ActionHandler<Id>)(args, trigger);
}
