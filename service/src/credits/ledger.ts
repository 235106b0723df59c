import type { Role } from '../base/records.ts';
import { refuse } from '../base/refusal.ts';
import { stamp } from '../base/time.ts';
import type { Database } from '../store/database.ts';

export const isExempt = (role: Role): boolean => role === 'admin' || role === 'teacher';

export const balanceOf = (db: Database, account: number): number =>
  db.value<number>('SELECT credits FROM accounts WHERE id = ?', account) ?? 0;

/** Adds credits, or takes as many as there are. With a modality it is a charge or its refund, else a grant. */
export function book(db: Database, account: number, wanted: number, modality: string | null = null): void {
  const amount = Math.max(wanted, -balanceOf(db, account));
  if (amount === 0) return;
  db.transaction(() => {
    db.run('UPDATE accounts SET credits = credits + ? WHERE id = ?', amount, account);
    db.insert('ledger', { account, amount, modality, created_at: stamp() });
  });
}

export function charge(db: Database, account: number, credits: number, modality: string): void {
  const balance = balanceOf(db, account);
  if (balance < credits) refuse(402, `크레딧이 부족합니다 — 필요 ${credits}, 잔여 ${balance}`);
  book(db, account, -credits, modality);
}
