import { z } from 'zod';
import type { SavedWorkflow, Workflow, WorkflowNode } from '../base/records.ts';
import { refuse } from '../base/refusal.ts';
import { stamp } from '../base/time.ts';
import type { Database } from '../store/database.ts';
import type { Store } from '../store/store.ts';
import { BUILT_IN } from './built-in.ts';
import { Chat, Graph, NodeId, storable, Values } from './graph.ts';

export const Draft = z.object({
  name: z.string().trim().min(1, '이름을 입력해 주세요.').max(60, '이름은 60자까지 쓸 수 있어요.'),
  description: z.string().max(4000).default(''),
  emoji: z
    .string()
    .max(32)
    .default('')
    .transform((emoji) => emoji || '🧩'),
  graph: Graph,
  outputs: Values.default({}),
  chats: z.record(NodeId, Chat).default({}),
  states: z.record(NodeId, z.enum(['done', 'failed', 'stopped'])).default({}),
});

type Row = { id: number; draft: string; author: string };

const OWN = `SELECT workflows.id, draft, iif(nickname = '', user_id, nickname) AS author
  FROM workflows JOIN accounts ON accounts.id = account WHERE account = ?`;

const numberOf = (id: string) => Number(/^u([1-9]\d{0,11})$/.exec(id)?.[1] ?? 0);

function workflowOf({ id, draft, author }: Row): Workflow {
  const saved: Workflow = JSON.parse(draft);
  return {
    ...saved,
    id: `u${id}`,
    builtin: false,
    category: saved.graph.nodes.at(-1)?.type ?? 'text',
    gradient: '',
    author,
  };
}

export const listWorkflows = (db: Database, account: number): Workflow[] => [
  ...BUILT_IN,
  ...db.all<Row>(`${OWN} ORDER BY updated_at DESC, workflows.id DESC`, account).map(workflowOf),
];

export const workflowNamed = (db: Database, account: number, id: string): Workflow =>
  BUILT_IN.find((one) => one.id === id) ??
  workflowOf(
    db.get<Row>(`${OWN} AND workflows.id = ?`, account, numberOf(id)) ??
      refuse(404, '그 워크플로우를 찾을 수 없어요.'),
  );

/** What these nodes have made stays in the library, as plain items. Gives their number. */
function detach(db: Database, account: number, workflowId: string, removed: readonly WorkflowNode[]): number {
  const isTheirs = (session: string) =>
    removed.some(({ id, sid }) => session === sid || /^wr_[a-z0-9]+_(.+)$/.exec(session)?.[1] === id);
  const items = db
    .all<{ id: number; session_id: string }>(
      'SELECT id, session_id FROM items WHERE account = ? AND workflow_id = ?',
      account,
      workflowId,
    )
    .filter(({ session_id }) => isTheirs(session_id));
  for (const { id } of items) db.run("UPDATE items SET workflow_id = '' WHERE id = ?", id);
  return items.length;
}

/** Saves the draft as a new workflow, or in the place of `before`. */
export function saveWorkflow(
  { db, files }: Store,
  account: number,
  sent: z.infer<typeof Draft>,
  before?: Workflow,
): SavedWorkflow {
  const remains = (node: string) => sent.graph.nodes.some(({ id }) => id === node);
  const ofNodes = <Value>(byNode: Record<string, Value>) =>
    Object.fromEntries(Object.entries(byNode).filter(([node]) => remains(node)));
  const { outputs, truncated } = storable(ofNodes(sent.outputs));
  const draft = JSON.stringify({
    ...sent,
    outputs,
    chats: ofNodes(sent.chats),
    states: ofNodes(sent.states),
  });
  return db.transaction(() => {
    const number = before
      ? numberOf(before.id)
      : db.insert('workflows', { account, draft, updated_at: stamp() });
    if (before) db.run('UPDATE workflows SET draft = ?, updated_at = ? WHERE id = ?', draft, stamp(), number);
    files.holdOnly('workflows', number, draft);
    const id = `u${number}`;
    const removed = before?.graph.nodes.filter((node) => !remains(node.id)) ?? [];
    return { id, truncated, detached: removed.length > 0 ? detach(db, account, id, removed) : 0 };
  });
}
