import { useEffect } from 'react';
import { type Holder, useCommittedRef } from '../lib/use-committed-ref.ts';
import type { ActionId } from './actions.ts';
import { type ActionHandler, bindAction, unbindAction } from './bus.ts';

/** Answers an action while the component is shown and enabled, always with its newest handler. */
export function useActionHandler<Id extends ActionId>(
  action: Id,
  handler: ActionHandler<Id>,
  enabled: boolean | Holder<boolean> = true,
): void {
  const latest = useCommittedRef(handler);
  useEffect(() => {
    if (!(typeof enabled === 'boolean' ? enabled : enabled.current)) return;
    const bound: ActionHandler<Id> = (args, trigger) => latest.current(args, trigger);
    bindAction(action, bound);
    return () => unbindAction(action, bound);
  }, [action, enabled, latest]);
}
