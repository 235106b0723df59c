/*
 * Binds the web addresses of workflows and their runs to the functions that do the work, passing
 * on the number of the signed-in account. Bodies go through a schema first. The routes that alter
 * a run hand changeRun a function, which gets the old progress and gives back the parts to
 * replace, and, for outputs, new values to lay over the result.
 */
import { z } from 'zod';
import { type Route, signedIn } from '../accounts/access.ts';
import { refuse } from '../base/refusal.ts';
import type { Store } from '../store/store.ts';
import { estimateWorkflow } from './estimate.ts';
import { Chat, NodeId, Nodes, Value, Values } from './graph.ts';
import { changeRun, createRun, listRuns, NewRun, readRun } from './runs.ts';
import { Draft, listWorkflows, saveWorkflow, workflowNamed } from './workflows.ts';

const OutputChange = z.object({ set: Values.nullish(), drop: z.array(z.string()).nullish() });
/**
 * Unlike the values in OutputChange, this one can't be null: a step is committed with a result.
 */
const Commit = z.object({ step: z.int().min(0), node_id: NodeId, value: Value });

/**
 * Reading a run needs the database alone; changing one takes the whole store, because the files it
 * names are then held anew.
 */
export function workflowRoutes(store: Store): Route[] {
  const { db } = store;
  return [
    signedIn('GET /workflows/runs/:run', ({ me, param }) => readRun(db, me.id, param('run'))),

    signedIn('POST /workflows/runs/:run/outputs', ({ me, param, body }) => {
      const { set, drop } = body(OutputChange);
      // Removal comes first, then the new values. With outputs { n1: 'a', n2: 'b' }, a drop of n1
      // and a set of { n2: null, n3: 'c' }, both old ones go and { n3: 'c' } is left. A node in
      // both drop and set ends up with its set value.
      const stays = ([node]: [string, unknown]) => !drop?.includes(node) && set?.[node] !== null;
      return changeRun(
        store,
        me.id,
        param('run'),
        ({ outputs }) => ({ outputs: Object.fromEntries(Object.entries(outputs).filter(stays)) }),
        set ?? undefined,
      );
    }),

    signedIn('POST /workflows/runs/:run/commit', ({ me, param, body }) => {
      // The step must equal the number of steps done. If two pages send step 2 while done is 2,
      // the first raises it to 3 and the second gets 409, with its value unwritten. Sending a
      // commit again after it succeeded is refused likewise.
      const { step, node_id, value } = body(Commit);
      return changeRun(
        store,
        me.id,
        param('run'),
        ({ done }) =>
          step === done ? { done: done + 1 } : refuse(409, '이미 다른 단계로 넘어간 실행이에요.'),
        { [node_id]: value },
      );
    }),

    signedIn('POST /workflows/runs/:run/chat', ({ me, param, body }) => {
      // The messages replace the node's whole chat, so a page sends all of them, not just the new
      // ones; chats of other nodes stay.
      const { node_id, msgs } = body(z.object({ node_id: NodeId, msgs: Chat }));
      // Pages take a chat only when its stamp has grown, also within one millisecond.
      return changeRun(store, me.id, param('run'), ({ chats }) => ({
        chats: { ...chats, [node_id]: { at: Math.max(Date.now(), (chats[node_id]?.at ?? 0) + 1), msgs } },
      }));
    }),

    signedIn('PUT /workflows/runs/:run/graph', ({ me, param, body }) =>
      changeRun(store, me.id, param('run'), () => ({ graph: body(z.object({ nodes: Nodes })) })),
    ),

    signedIn('GET /workflows', ({ me }) => listWorkflows(db, me.id)),
    signedIn('POST /workflows', ({ me, body }) => saveWorkflow(store, me.id, body(Draft))),
    signedIn('GET /workflows/:wf', ({ me, param }) => workflowNamed(db, me.id, param('wf'))),
    signedIn('PUT /workflows/:wf', ({ me, param, body }) => {
      // Looked up before saving, both to turn down built-in workflows and to tell saveWorkflow
      // which one is being changed.
      const before = workflowNamed(db, me.id, param('wf'));
      if (before.builtin) refuse(403, '기본 워크플로우는 고칠 수 없어요 — 내 워크플로우로 저장해 주세요.');
      return saveWorkflow(store, me.id, body(Draft), before);
    }),
    signedIn('GET /workflows/:wf/estimate', ({ me, param }) =>
      estimateWorkflow(db, me, workflowNamed(db, me.id, param('wf'))),
    ),
    signedIn('GET /workflows/:wf/runs', ({ me, param }) => ({
      runs: listRuns(db, me.id, workflowNamed(db, me.id, param('wf')).id),
    })),
    signedIn('POST /workflows/:wf/runs', ({ me, param, body }) =>
      createRun(store, me.id, workflowNamed(db, me.id, param('wf')).id, body(NewRun)),
    ),

    signedIn('GET /social/youtube/enabled', () => ({ enabled: false })),
    signedIn('POST /social/youtube', () => refuse(503, '이 서비스는 유튜브 반응을 수집할 수 없어요.')),
  ];
}
