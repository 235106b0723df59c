import { bringHome } from '../../lib/runs/bring-home.ts';
import { hasOtherOrders, isUnderWay, openOrders } from '../../lib/runs/orders.ts';
import { raiseCreditEvent } from './credits.ts';

// The lists show the jobs of other windows, too.
addEventListener('storage', (event) => {
  if (hasOtherOrders(event)) raiseCreditEvent();
});

const followed = new Set<string>();

/** Jobs go on when their page has gone: the Studio's own brings their results home. */
export function followOrders(): void {
  for (const order of openOrders().filter(isUnderWay)) {
    const { idempotency_key: key } = order;
    if (followed.has(key)) continue;
    followed.add(key);
    const end = () => {
      followed.delete(key);
      raiseCreditEvent();
    };
    bringHome(order)
      .then(({ home }) => home)
      .then(end, end);
  }
}
