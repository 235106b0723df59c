/*
 * Stores, lists and deletes what an account has generated. Conditions travel as Selections, SQL
 * text paired with its values, which are joined to a condition on the account. Params and outputs
 * are JSON text in the table and are parsed on the way out. Rows and the holds on the files they
 * name change in the same transaction.
 */
import { z } from 'zod';
import type { Generation } from '../base/records.ts';
import { refuse } from '../base/refusal.ts';
import { stamp } from '../base/time.ts';
import type { Files } from '../store/files.ts';
import type { Store } from '../store/store.ts';

/**
 * The model_id that tells a saved note from a chat, as both have the modality 'text'.
 */
export const NOTE = 'prompt_note';

/** As stored, the outputs of all but a text are names of files: their addresses depend on where the service stands. */
export type Content = Pick<Generation, 'modality' | 'model_id' | 'prompt' | 'outputs'>;

type NewItem = Content & Partial<Pick<Generation, 'params' | 'session_id' | 'workflow_id'>>;
type Row = Omit<Generation, 'params' | 'outputs'> & { params: string; outputs: string };

const COLUMNS =
  'id, modality, model_id, prompt, params, outputs, session_id, folder_id, workflow_id, created_at';

const parsed = (row: Row): Generation => ({
  ...row,
  params: JSON.parse(row.params),
  outputs: JSON.parse(row.outputs),
});

export const withAddresses = <Item extends Pick<Content, 'modality' | 'outputs'>>(
  files: Files,
  item: Item,
): Item =>
  item.modality === 'text' ? item : { ...item, outputs: item.outputs.map((name) => files.addressOf(name)) };

/** Some of an account's items or sessions, as a condition with its values. */
export type Selection = readonly [sql: string, ...values: (string | number)[]];

export const ofSession = (sessionId: string): Selection => ['session_id = ?', sessionId];

/** All that begin with the tag and "_", whose next sign is "`". Unlike LIKE, this reads no sign as a pattern. */
export const ofRun = (tag: string): Selection => [
  'session_id >= ? AND session_id < ?',
  `${tag}_`,
  `${tag}\``,
];

/**
 * JSON.stringify calls this for nested values too, so a picture inside a list is also left out.
 * Text that merely starts with "data:" stays, as the pattern wants a media type and a comma.
 */
const withoutMedia = (_key: string, value: unknown) =>
  typeof value === 'string' && /^data:[\w.+-]+\/[^,]*,/i.test(value) ? '<media omitted>' : value;

export function addItem(
  { db, files }: Store,
  account: number,
  { params = {}, session_id = '', workflow_id = '', ...content }: NewItem,
): number {
  // The JSON text for outputs must come after the spread, or the plain list would replace it. A
  // session without a remembered folder gives null, which is the inbox.
  const row = {
    ...content,
    account,
    session_id,
    workflow_id,
    params: JSON.stringify(params, withoutMedia),
    outputs: JSON.stringify(content.outputs),
    folder_id:
      db.value<number | null>(
        'SELECT folder_id FROM session_folders WHERE account = ? AND session_id = ?',
        account,
        session_id,
      ) ?? null,
    created_at: stamp(),
  };
  return db.transaction(() => {
    const id = db.insert('items', row);
    // Params and prompt are included, so a picture that was only sent along is held as well as the
    // outputs.
    files.hold('items', id, `${row.outputs} ${row.params} ${row.prompt}`);
    return id;
  });
}

/** As stored. */
export const ownItem = ({ db }: Store, account: number, id: number): Generation =>
  parsed(
    db.get<Row>(`SELECT ${COLUMNS} FROM items WHERE id = ? AND account = ?`, id, account) ??
      refuse(404, '그 생성물을 찾을 수 없어요.'),
  );

/** Removes the item, or with an address that one output, and the item with its last. */
export function deleteItem(store: Store, account: number, id: number, output?: string): void {
  const { db, files } = store;
  const item = ownItem(store, account, id);
  // The caller knows addresses while the row has names; both lists share one order, so the index
  // found in one serves for the other. With no output asked for, 0 merely passes the check below.
  const at = output === undefined ? 0 : withAddresses(files, item).outputs.indexOf(output);
  if (at < 0) refuse(404, '그 결과를 찾을 수 없어요.');
  // Removing a from [a, b] leaves [b] and updates the row; removing b after that leaves nothing
  // and deletes it.
  const outputs = output === undefined ? [] : item.outputs.toSpliced(at, 1);
  db.transaction(() => {
    if (outputs.length === 0) return db.run('DELETE FROM items WHERE id = ?', id);
    db.run('UPDATE items SET outputs = ? WHERE id = ?', JSON.stringify(outputs), id);
    return files.holdOnly('items', id, `${JSON.stringify([outputs, item.params])} ${item.prompt}`);
  });
}

/**
 * The condition runs on both tables, so it may name only columns they share, as ofSession and
 * ofRun do with session_id. Dropping the remembered folder sends later items of the session to the
 * inbox.
 */
export function deleteItems({ db }: Store, account: number, [sql, ...values]: Selection): void {
  db.transaction(() => {
    for (const table of ['items', 'session_folders'])
      db.run(`DELETE FROM ${table} WHERE account = ? AND ${sql}`, account, ...values);
  });
}

export const Listing = z.object({
  modality: z.string().optional(),
  q: z.string().optional(),
  session_id: z.string().optional(),
  run: z.string().optional(),
  folder: z.string().optional(),
  limit: z.coerce.number().int().min(0).default(24),
  offset: z.coerce.number().int().min(0).default(0),
});

const CHATS: Selection = ["modality = 'text' AND model_id != ?", NOTE];
/**
 * A Map, so that a modality such as "constructor" finds no inherited property. In GLOB the
 * underscore is literal: 'wr_1_n1' matches the workflow pattern, 'wr_1' does not.
 */
const FILTERS = new Map<string, Selection>([
  ['text', CHATS],
  ['chat', CHATS],
  ['note', ['model_id = ?', NOTE]],
  ['workflow', ["(workflow_id != '' OR session_id GLOB 'wr_?*_?*')"]],
]);

export function listItems(
  { db, files }: Store,
  account: number,
  { modality, q, session_id, run, folder, limit, offset }: z.infer<typeof Listing>,
): Generation[] {
  // The account comes first and unconditionally; filters are joined by AND and can only narrow it.
  // Empty strings count as not given.
  const selections: Selection[] = [['account = ?', account]];
  if (modality) selections.push(FILTERS.get(modality) ?? ['modality = ?', modality]);
  if (q) selections.push(['instr(lower(prompt), lower(?))', q]);
  if (session_id) selections.push(ofSession(session_id));
  if (run) selections.push(ofRun(run));
  if (folder) selections.push(folder === 'inbox' ? ['folder_id IS NULL'] : ['folder_id = ?', folder]);
  // Values are flattened in the order of their conditions, which keeps them matched to the
  // placeholders. A session or run reads oldest first, other lists newest first.
  return db
    .all<Row>(
      `SELECT ${COLUMNS} FROM items WHERE ${selections.map(([sql]) => sql).join(' AND ')}
       ORDER BY id ${session_id || run ? 'ASC' : 'DESC'} LIMIT ? OFFSET ?`,
      ...selections.flatMap(([, ...values]) => values),
      Math.min(limit, 200),
      offset,
    )
    .map((row) => withAddresses(files, parsed(row)));
}
