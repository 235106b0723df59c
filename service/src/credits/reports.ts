/*
 * Builds the operators' reports from two tables: the ledger tells what accounts used, the calls
 * what generation cost and brought in. Each report looks back so many times 24 hours from now, not
 * to the start of a day. Sums are taken in SQL or over its rows, and won are worked out from
 * dollars last.
 */
import type { ApiCallRecord, CostFigures, CostReportData, CreditReportRow, Role } from '../base/records.ts';
import { DAY, stamp } from '../base/time.ts';
import type { Database } from '../store/database.ts';
import { EXCHANGE_RATE, tidy, WON_PER_CREDIT } from './prices.ts';

export function creditReport(db: Database, days: number): CreditReportRow[] {
  return db
    .all<{ id: number; user_id: string; role: Role; remaining: number }>(
      'SELECT id, user_id, role, credits AS remaining FROM accounts ORDER BY id',
    )
    .map(({ id, ...row }) => {
      // Charges are negative and refunds positive, so the negated sum is the net use. Grants have
      // no modality and stay out, and a tab whose refunds cover its charges is dropped.
      const uses = db.all<{ modality: string; used: number }>(
        `SELECT modality, -sum(amount) AS used FROM ledger
         WHERE account = ? AND created_at >= ? AND modality IS NOT NULL GROUP BY modality HAVING used > 0`,
        id,
        stamp(-days * DAY),
      );
      return { ...row, used_by_tab: Object.fromEntries(uses.map(({ modality, used }) => [modality, used])) };
    });
}

type Sums = Record<'calls' | 'fails' | 'credits' | 'usd' | 'failed_usd' | 'exempt_usd', number>;

/**
 * Serves one model as well as the total. Won are rounded after adding up, so the total may differ
 * slightly from the sum of the models' figures.
 */
function figuresOf(rows: readonly Sums[]): CostFigures {
  const sum = (key: keyof Sums) => rows.reduce((total, row) => total + row[key], 0);
  const won = (key: keyof Sums) => Math.round(tidy(sum(key) * EXCHANGE_RATE));
  // With 6 credits and 0.1 dollars the profit is 14 × 6 - 140 = -56 won.
  return {
    calls: sum('calls'),
    fails: sum('fails'),
    cost_usd: Number(sum('usd').toFixed(6)),
    credits: sum('credits'),
    loss_won: won('failed_usd'),
    exempt_won: won('exempt_usd'),
    profit_won: WON_PER_CREDIT * sum('credits') - won('usd'),
  };
}

export function costReport(db: Database, days: number): CostReportData {
  // count(error) skips nulls and so counts failures. total gives 0 where sum would give null, as
  // for a model without failures.
  const rows = db.all<Sums & { model_id: string }>(
    `SELECT model_id, count(*) AS calls, count(error) AS fails, sum(credits) AS credits, total(cost_usd) AS usd,
       total(cost_usd) FILTER (WHERE error IS NOT NULL) AS failed_usd,
       total(cost_usd) FILTER (WHERE role IN ('admin', 'teacher')) AS exempt_usd
     FROM calls WHERE created_at >= ? GROUP BY model_id ORDER BY usd DESC`,
    stamp(-days * DAY),
  );
  return {
    total: { ...figuresOf(rows), rate: EXCHANGE_RATE },
    models: rows.map((row) => ({ model_id: row.model_id, exact: true, ...figuresOf([row]) })),
  };
}

/**
 * With failedOnly off, NOT ? is true and lets every row in the period through; with it on, a row
 * needs an error. The id settles the order of calls with the same stamp.
 */
export const recentCalls = (
  db: Database,
  { days, limit }: { days: number; limit: number },
  { failedOnly = false } = {},
): ApiCallRecord[] =>
  db
    .all<Omit<ApiCallRecord, 'ok' | 'error'> & { error: string | null }>(
      `SELECT created_at, user_id, role, model_id, credits, cost_usd, error FROM calls
       WHERE created_at >= ? AND (error IS NOT NULL OR NOT ?) ORDER BY created_at DESC, id DESC LIMIT ?`,
      stamp(-days * DAY),
      failedOnly,
      limit,
    )
    .map(({ error, ...call }) => (error === null ? { ...call, ok: true } : { ...call, ok: false, error }));
