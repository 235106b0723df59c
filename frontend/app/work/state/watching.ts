/** What the page does by itself whenever its state changes. */
import { shallow } from 'zustand/shallow';
import { oneLine } from '../../../lib/base/text.ts';
import { tellHost } from '../../../lib/host/messages.ts';
import { mirrorIn } from '../../../lib/runs/mirrors.ts';
import { isUnderWay, orderIn } from '../../../lib/runs/orders.ts';
import { listRuns } from '../../../lib/runs/run-store.ts';
import { awaitOrders } from './awaiting.ts';
import { readNews, writeRound } from './round.ts';
import { type CanvasState, get, hasUnsavedWork, set, useCanvas } from './store.ts';
import { storedView, storeView } from './view-memory.ts';

const ROUND_QUIET_MS = 500;
const ROUND_RETRY_MS = 5000;
const VIEW_QUIET_MS = 300;

/** Its signal is aborted when the values change again, and when the watch ends. */
type Effect<Values> = (values: Values, signal: AbortSignal) => void;

function watch<Values>(pick: (state: CanvasState) => Values, effect: Effect<Values>): () => void {
  let values = pick(get());
  let running = new AbortController();
  const unsubscribe = useCanvas.subscribe(() => {
    const next = pick(get());
    if (shallow(values, next)) return;
    values = next;
    running.abort();
    running = new AbortController();
    effect(values, running.signal);
  });
  return () => {
    unsubscribe();
    running.abort();
  };
}

function later(milliseconds: number, signal: AbortSignal, action: () => void): void {
  const timer = setTimeout(() => signal.aborted || action(), milliseconds);
  signal.addEventListener('abort', () => clearTimeout(timer));
}

function sendRound(milliseconds: number, signal: AbortSignal): void {
  later(milliseconds, signal, async () => {
    if (!(await writeRound())) sendRound(ROUND_RETRY_MS + ROUND_QUIET_MS, signal);
  });
}

const savedId = (state: CanvasState) => state.savedWorkflow?.id ?? '';

/** To be called before anything is opened. Gives what ends it. */
export function watchCanvas(): () => void {
  const ends = [
    watch(
      ({ workflow, openedName, nodes, untouched, outputs, questions }) => ({
        ...{ workflow, openedName, nodes, untouched, outputs, questions },
      }),
      ({ workflow, nodes }) => {
        const words = [workflow?.name, ...nodes.map(({ prompt }) => prompt)].filter(Boolean).join(' · ');
        tellHost({ type: 'qd:dirty', dirty: hasUnsavedWork(get()), words: oneLine(words).slice(0, 40) });
      },
    ),

    watch(savedId, (id) => set({ rounds: [], view: storedView(id) ?? get().view })),

    watch(
      (state) => ({ id: savedId(state), view: state.view }),
      ({ id, view }, signal) => id && later(VIEW_QUIET_MS, signal, () => storeView(id, view)),
    ),

    watch(savedId, (id, signal) => {
      if (!id) return;
      addEventListener('focus', readNews, { signal });
      const onStorage = (event: StorageEvent) => {
        // Other windows that tell a node write its round last.
        if (mirrorIn(event)?.wf === id) void readNews();
        const order = orderIn(event);
        if (order?.job_id && isUnderWay(order)) awaitOrders([order], { isElsewhere: true });
      };
      addEventListener('storage', onStorage, { signal });
    }),

    watch(
      ({ roundId, nodes, outputs }) => ({ roundId, nodes, outputs }),
      ({ roundId }, signal) => roundId && sendRound(ROUND_QUIET_MS, signal),
    ),

    watch(
      (state) => ({
        id: savedId(state),
        roundId: state.roundId,
        count: Object.keys(state.outputs).length,
        jobs: Object.keys(state.jobStates).length,
      }),
      async ({ id, roundId, count }, signal) => {
        const rounds = await listRuns(id);
        if (!rounds || signal.aborted) return;
        const isListed = !roundId || rounds.some((round) => round.id === roundId);
        set({ rounds: isListed ? rounds : [{ id: roundId, at: Date.now(), count }, ...rounds] });
      },
    ),
  ];
  return () => {
    for (const end of ends) end();
  };
}
