/*
 * Records what each finished job cost and compares the day's spending with the alert line. The
 * figures are read afresh from the database, so recordCall must insert before it asks costGuard.
 */
import type { ApiCallRecord, CostGuardState } from '../base/records.ts';
import { stamp } from '../base/time.ts';
import type { Database } from '../store/database.ts';
import { setting, tidy } from './prices.ts';

/**
 * A setting that was never stored counts as on.
 */
export const isGenerationEnabled = (db: Database): boolean => setting(db, 'generation_enabled') !== 0;

export function costGuard(db: Database): CostGuardState {
  // The UTC date sorts before every stamp of its day, so comparing texts finds the calls since
  // midnight UTC.
  const date = stamp().slice(0, 10);
  const today_usd = tidy(
    db.value<number>('SELECT total(cost_usd) FROM calls WHERE created_at >= ?', date) ?? 0,
  );
  const alert_usd = setting(db, 'alert_usd') ?? 0;
  return {
    today_usd,
    alert_usd,
    ...(alert_usd > 0 && { percent: Math.floor(tidy((today_usd / alert_usd) * 100)) }),
    date,
    generation_enabled: isGenerationEnabled(db),
  };
}

/** Notes what a finished job has cost and brought in. Passing the alert line stops nothing. */
export function recordCall(db: Database, { error, ...call }: Omit<ApiCallRecord, 'created_at' | 'ok'>): void {
  db.insert('calls', { ...call, error: error ?? null, created_at: stamp() });
  if (!setting(db, 'alert_usd')) return;
  const { today_usd, alert_usd } = costGuard(db);
  // Warns just for the call that crosses: with a line of 1, going from 0.98 to 1.02 warns, and
  // from 1.02 to 1.06 does not.
  if (today_usd >= alert_usd && tidy(today_usd - call.cost_usd) < alert_usd)
    console.warn(`Generation has cost $${today_usd} today; the alert line is $${alert_usd}.`);
}
