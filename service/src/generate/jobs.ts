/*
 * Runs generation jobs from request to result and keeps credits, job rows and library items in
 * step. `start` charges and inserts the job, then returns its id while `#work` carries on in the
 * background; clients follow it through `read`. The database row is the authority on a job's
 * state, whereas `#working` holds just the means to stop or await work in this process. Both ends,
 * `#work` and `#fail`, look for an unfinished row first, which is what keeps a job from ending
 * twice.
 */
import { randomBytes } from 'node:crypto';
import { z } from 'zod';
import type { Account } from '../accounts/accounts.ts';
import type { GenerationJob, Role } from '../base/records.ts';
import { refusalOf, refuse } from '../base/refusal.ts';
import { stamp } from '../base/time.ts';
import { takingTurns } from '../base/turns.ts';
import { isGenerationEnabled, recordCall } from '../credits/calls.ts';
import { book, charge, isExempt } from '../credits/ledger.ts';
import { addItem, withAddresses } from '../library/items.ts';
import type { Store } from '../store/store.ts';
import { modelNamed, priceOfJob } from './catalog.ts';
import { checkParams, type Params } from './controls.ts';
import type { SampleModel } from './model.ts';
import { carryOut } from './orders.ts';

export const JobRequest = z.object({
  model_id: z.string(),
  params: z.record(z.string(), z.unknown()).default({}),
  session_id: z.string().max(128).default(''),
  workflow_id: z.string().max(64).default(''),
  idempotency_key: z.string().max(128).default(''),
  save: z.boolean().default(true),
});
type JobRequest = z.infer<typeof JobRequest>;

interface Row {
  id: string;
  /** None once the account is deleted. */
  account: number | null;
  /**
   * Name and role are copied into the job, so the call can still be recorded after the account is
   * deleted.
   */
  user_id: string;
  role: Role;
  model_id: string;
  modality: string;
  state: 'queued' | 'running' | 'done' | 'failed';
  /**
   * What the job has cost the account; set to 0 when it fails.
   */
  credits: number;
  cost_usd: number;
  /**
   * A JSON list with file names or, for a text model, the answer itself; null until the job is
   * done.
   */
  outputs: string | null;
  /**
   * Null as well for a finished job that wasn't to be saved.
   */
  item: number | null;
  seconds: number | null;
  error: string | null;
}

const UNFINISHED = "state IN ('queued', 'running')";

/**
 *   charged ─▶ queued ─▶ running ─▶ done     with its item, in one transaction
 *                 └─────────┴─────▶ failed   with its refund, in one transaction
 *
 * Whichever end is written first holds: work that returns to a failed job is thrown away.
 */
export class Jobs {
  readonly #store: Store;
  readonly #inTurn = takingTurns(4);
  /**
   * An entry is there from `start` until the work and its failure handling have settled.
   */
  readonly #working = new Map<string, { readonly stop: AbortController; readonly ended: Promise<void> }>();
  #haltedBecause: string | undefined;

  constructor(store: Store) {
    this.#store = store;
    // Unfinished rows at this point have no work behind them in this object. A second `Jobs` on
    // the same store would therefore fail the jobs of the first.
    this.#failUnfinished('서비스가 다시 시작돼 생성이 중단됐어요.');
  }

  /** Gives the job's id, which for a key that the account has sent before is that of the earlier job. */
  start(me: Account, request: JobRequest): string {
    const { db } = this.#store;
    // An empty key becomes null, and in SQL `key = NULL` matches no row, so requests without a key
    // each get a new job.
    const key = request.idempotency_key || null;
    const known = db.value<string>('SELECT id FROM jobs WHERE account = ? AND key = ?', me.id, key);
    // Comes before the checks, so a repeated request gets its job even if generation has been
    // switched off since. No `await` lies between this lookup and the insert, so two requests
    // can't both miss the key.
    if (known) return known;
    const model = modelNamed(request.model_id);
    const params = checkParams(model, request.params);
    if (!isGenerationEnabled(db)) refuse(503, '관리자가 생성을 잠시 중단했어요.');

    const id = `j_${randomBytes(12).toString('hex')}`;
    const price = priceOfJob(db, model, params);
    const credits = isExempt(me.role) ? 0 : price.credits;
    // Charge and row belong together: a charge without a row could never be refunded, and a
    // refused charge must leave no job.
    db.transaction(() => {
      charge(db, me.id, credits, model.modality);
      db.insert('jobs', {
        id,
        account: me.id,
        key,
        user_id: me.user_id,
        role: me.role,
        model_id: model.id,
        modality: model.modality,
        state: 'queued',
        credits,
        cost_usd: price.usd,
        created_at: stamp(),
      });
    });
    const stop = new AbortController();
    const ended = this.#inTurn(() => this.#work(id, model, params, request, stop.signal))
      .catch((error) => this.#fail(id, refusalOf(error).message))
      // Not even the failure could be written; the next start refunds it.
      .catch(console.error)
      .finally(() => this.#working.delete(id));
    // `finally` runs in a later microtask, so the entry is set before it can be deleted, however
    // fast the work ends.
    this.#working.set(id, { stop, ended });
    return id;
  }

  /**
   * Returns at once for a job that has ended or is unknown, and a failed job doesn't make it
   * throw.
   */
  async ended(id: string): Promise<void> {
    await this.#working.get(id)?.ended;
  }

  read(me: Account, id: string): GenerationJob {
    const { db, files } = this.#store;
    // The account is part of the query, so the job of someone else gives the same 404 as a missing
    // one.
    const job =
      db.get<Row>('SELECT * FROM jobs WHERE id = ? AND account = ?', id, me.id) ??
      refuse(404, '그 작업을 찾을 수 없어요.');
    return {
      job_id: id,
      state: job.state,
      model_id: job.model_id,
      credits: job.credits,
      outputs: withAddresses(files, { modality: job.modality, outputs: JSON.parse(job.outputs ?? '[]') })
        .outputs,
      ...(job.item !== null && { generation_id: job.item }),
      ...(job.seconds !== null && { predict_time: job.seconds }),
      ...(job.error !== null && { error: job.error }),
    };
  }

  /** Every job fails with this sentence, those under way too, until `resume`. */
  halt(because: string): void {
    this.#haltedBecause = because;
    // Fails the rows before aborting: when the aborted work then rejects, `#fail` finds no
    // unfinished row, and `because` stays as the job's error.
    this.#failUnfinished(because);
    for (const { stop } of this.#working.values()) stop.abort();
  }

  /**
   * Lets new work run again; jobs that `halt` has failed stay failed.
   */
  resume(): void {
    this.#haltedBecause = undefined;
  }

  async close(): Promise<void> {
    this.halt('서비스가 종료돼 생성이 중단됐어요.');
    // Waits until the aborted work has settled, so that the caller can close the store afterwards
    // without a job still writing to it.
    await Promise.all([...this.#working.values()].map(({ ended }) => ended));
  }

  async #work(
    id: string,
    model: SampleModel,
    params: Params,
    request: JobRequest,
    signal: AbortSignal,
  ): Promise<void> {
    const { db, files } = this.#store;
    // Reached by a job that gets its turn during a halt; the refusal passes to `#fail`, which
    // refunds it.
    if (this.#haltedBecause) refuse(503, this.#haltedBecause);
    // Changes no row if the job was failed while it waited, and then there is nothing left to do.
    if (!db.run("UPDATE jobs SET state = 'running' WHERE id = ? AND state = 'queued'", id)) return;
    const begin = Date.now();
    const made = await carryOut(files, model, params, signal);
    await files.keep(typeof made === 'string' ? [] : made, (names) => {
      // The row is read again because `carryOut` may take long, and the job may have failed or its
      // account been deleted meanwhile. The refusal keeps the result from being recorded.
      const job = this.#unfinished(id);
      if (!job?.account) refuse(409, '계정이 삭제돼 생성이 중단됐어요.');
      const outputs = typeof made === 'string' ? [made] : names;
      const { session_id, workflow_id, save } = request;
      const content = { modality: model.modality, model_id: model.id, prompt: params.prompt ?? '', outputs };
      const item = save
        ? addItem(this.#store, job.account, { ...content, params, session_id, workflow_id })
        : null;
      if (!save) files.hold('accounts', job.account, names.join());
      // `seconds` counts from the start of the work, not from the request: 2500 ms gives 2.5,
      // without the time in the queue.
      db.run(
        "UPDATE jobs SET state = 'done', outputs = ?, item = ?, seconds = ? WHERE id = ?",
        JSON.stringify(outputs),
        item,
        (Date.now() - begin) / 1000,
        id,
      );
      recordCall(db, { ...callOf(job), credits: job.credits });
    });
  }

  #unfinished(id: string): Row | undefined {
    return this.#store.db.get<Row>(`SELECT * FROM jobs WHERE id = ? AND ${UNFINISHED}`, id);
  }

  /**
   * Does nothing for a job that has already ended, so several callers may report the same failure
   * and the refund is still booked once.
   */
  #fail(id: string, error: string): void {
    const { db } = this.#store;
    const job = this.#unfinished(id);
    if (!job) return;
    db.transaction(() => {
      db.run("UPDATE jobs SET state = 'failed', credits = 0, error = ? WHERE id = ?", error, id);
      // `job` was read before the update, so it still holds the charged amount: a job of 12
      // credits gives 12 back. A deleted account has nobody to refund.
      if (job.account) book(db, job.account, job.credits, job.modality);
      recordCall(db, { ...callOf(job), credits: 0, error });
    });
  }

  /**
   * Each job gets a transaction of its own, so the refunds already made stand if a later one
   * fails.
   */
  #failUnfinished(error: string): void {
    for (const { id } of this.#store.db.all<Row>(`SELECT id FROM jobs WHERE ${UNFINISHED}`))
      this.#fail(id, error);
  }
}

const callOf = ({ user_id, role, model_id, cost_usd }: Row) => ({ user_id, role, model_id, cost_usd });
