/*
 * Stores runs of workflows, a row for each, with everything that changes on the way as JSON in its
 * progress column. Creating and changing a run both cut long values, write that text and record
 * the files named in it within one transaction, then read the row back for the reply. Rows are
 * looked up by account and run_id together, so another account's run counts as not found.
 */
import { z } from 'zod';
import type { NodeChat, WorkflowRun, WorkflowRunRow } from '../base/records.ts';
import { refuse } from '../base/refusal.ts';
import { stamp } from '../base/time.ts';
import { ownsFolder } from '../library/folders.ts';
import { ofRun } from '../library/items.ts';
import type { Database } from '../store/database.ts';
import type { Store } from '../store/store.ts';
import { Graph, storable, Values } from './graph.ts';

/**
 * The caller picks the run_id, which is what lets it repeat a request without making a second run.
 * It has to be unique within the account only.
 */
export const NewRun = z.object({
  run_id: z.string().regex(/^[\w-]{1,40}$/),
  mode: z.string().max(20).default(''),
  folder: z.int().nullish(),
  graph: Graph.optional(),
  outputs: Values.default({}),
});

/** What changes while a run goes on. */
type Progress = Pick<WorkflowRun, 'outputs' | 'done' | 'graph'> & {
  /**
   * `at` is a time in milliseconds that grows with each change of that node's chat.
   */
  chats: Record<string, { at: number; msgs: NodeChat }>;
};

type Row = Pick<WorkflowRun, 'wf' | 'mode' | 'created_at' | 'updated_at'> & {
  id: number;
  folder_id: number | null;
  progress: string;
};

const findRow = (db: Database, account: number, runId: string) =>
  db.get<Row>('SELECT * FROM runs WHERE account = ? AND run_id = ?', account, runId);
const ownRow = (db: Database, account: number, runId: string) =>
  findRow(db, account, runId) ?? refuse(404, '그 실행 기록을 찾을 수 없어요.');

export function readRun(db: Database, account: number, runId: string): WorkflowRun {
  const { wf, mode, folder_id, created_at, updated_at, progress } = ownRow(db, account, runId);
  return {
    wf,
    ...(JSON.parse(progress) as Progress),
    state: 'active',
    mode,
    folder: folder_id,
    created_at,
    updated_at,
  };
}

/** A run that exists already stays as it is, so the request can be sent again. */
export function createRun(
  { db, files }: Store,
  account: number,
  wf: string,
  { run_id, mode, folder, graph, outputs: sent }: z.infer<typeof NewRun>,
): WorkflowRun {
  // The content of a repeated request is ignored, even if it differs from the first, and the reply
  // then has no `truncated`.
  if (findRow(db, account, run_id)) return readRun(db, account, run_id);
  const { outputs, truncated } = storable(sent);
  const progress = JSON.stringify({
    outputs,
    done: 0,
    graph: { nodes: graph?.nodes ?? [] },
    chats: {},
  } satisfies Progress);
  // A folder that was deleted meanwhile must not cost the run.
  const folder_id = folder && ownsFolder(db, account, folder) ? folder : null;
  const now = stamp();
  db.transaction(() =>
    files.hold(
      'runs',
      db.insert('runs', { account, run_id, wf, mode, folder_id, progress, created_at: now, updated_at: now }),
      progress,
    ),
  );
  return { ...readRun(db, account, run_id), truncated };
}

/** `change` says what becomes of the run; `values` are then laid over its outputs. */
export function changeRun(
  { db, files }: Store,
  account: number,
  runId: string,
  change: (before: Progress) => Partial<Progress>,
  values?: z.infer<typeof Values>,
): WorkflowRun {
  // Nothing from here to the commit waits, so within one process no other request can change the
  // run between reading and writing.
  const row = ownRow(db, account, runId);
  const before: Progress = JSON.parse(row.progress);
  // `change` replaces whole fields: one that gives back chats must include those it wants to keep.
  // If it refuses by throwing, nothing has been written yet.
  const after = { ...before, ...change(before) };
  const { outputs, truncated } = storable(values ?? {});
  // New values win over old ones node by node: { n1: 'a', n2: 'b' } with { n2: 'c' } gives { n1:
  // 'a', n2: 'c' }.
  const progress = JSON.stringify({ ...after, outputs: { ...after.outputs, ...outputs } });
  db.transaction(() => {
    db.run('UPDATE runs SET progress = ?, updated_at = ? WHERE id = ?', progress, stamp(), row.id);
    // The whole text is searched, so files named in the graph or a chat are held too. One that is
    // no longer named loses this holder, and a later sweep deletes it if no other is left.
    files.holdOnly('runs', row.id, progress);
  });
  // Changes without values, such as those of graph and chat, leave `truncated` out.
  return { ...readRun(db, account, runId), ...(values && { truncated }) };
}

/**
 * Newest first. The order names runs.id in full because plain `id` would mean the run_id that the
 * query gives out under that name.
 */
export const listRuns = (db: Database, account: number, wf: string): WorkflowRunRow[] =>
  db
    .all<Omit<WorkflowRunRow, 'count'>>(
      'SELECT run_id AS id, created_at FROM runs WHERE account = ? AND wf = ? ORDER BY runs.id DESC',
      account,
      wf,
    )
    .map((run) => {
      // The condition becomes part of the query text and its values are bound, so they must follow
      // the account in the order of their marks. A run 'r1' is looked up as 'wr1'.
      const [sql, ...values] = ofRun(`w${run.id}`);
      return {
        ...run,
        count:
          db.value<number>(`SELECT count(*) FROM items WHERE account = ? AND ${sql}`, account, ...values) ??
          0,
      };
    });
