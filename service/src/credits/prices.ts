import type { Database } from '../store/database.ts';

export const WON_PER_CREDIT = 14;
/** Won for a dollar. It stays: this service has no source of rates. */
export const EXCHANGE_RATE = 1400;

/** Something that is paid for by the unit. */
export interface Feature {
  readonly id: string;
  readonly name: string;
  readonly unit: string;
  /** The cost of a unit, until an operator sets another. */
  readonly usd: number;
}

export interface Price {
  readonly credits: number;
  readonly usd: number;
}

export const MARGIN_KEY = 'credit_margin';
export const costKey = ({ id }: Feature): string => `api_unit_cost.${id}`;

export const setting = (db: Database, key: string) =>
  db.value<number>('SELECT value FROM settings WHERE key = ?', key);

export function putSetting(db: Database, key: string, value: number | boolean): void {
  db.run('INSERT OR REPLACE INTO settings VALUES (?, ?)', key, value);
}

export const marginOf = (db: Database): number => setting(db, MARGIN_KEY) ?? 1.5;
export const unitCostOf = (db: Database, feature: Feature): number =>
  setting(db, costKey(feature)) ?? feature.usd;

/** Without the dust of binary fractions, by which 37.5 may be a little less. */
export const tidy = (value: number): number => Number(value.toPrecision(12));

/** The estimate and the charge. */
export function priceOf(db: Database, feature: Feature, units: number): Price {
  const usd = tidy(units * unitCostOf(db, feature));
  const credits = Math.round(tidy((usd * EXCHANGE_RATE * marginOf(db)) / WON_PER_CREDIT));
  return { usd, credits: usd > 0 ? Math.max(1, credits) : 0 };
}
