/*
 * Builds the HTTP routes for credits: a signed-in account reads its own balance, while operators
 * book credits, set prices, steer the cost guard and read reports. Handlers that take input parse
 * it with the schemas here before they call the ledger, price or report functions. Nothing is
 * remembered between requests; all state is read from and written to `db`.
 */
import { z } from 'zod';
import { operator, type Route, signedIn } from '../accounts/access.ts';
import { type Account, accountNamed } from '../accounts/accounts.ts';
import type { CreditPricing } from '../base/records.ts';
import { refuse } from '../base/refusal.ts';
import type { Database } from '../store/database.ts';
import { costGuard } from './calls.ts';
import { balanceOf, book, isExempt } from './ledger.ts';
import {
  costKey,
  EXCHANGE_RATE,
  type Feature,
  MARGIN_KEY,
  marginOf,
  putSetting,
  unitCostOf,
  WON_PER_CREDIT,
} from './prices.ts';
import { costReport, creditReport, recentCalls } from './reports.ts';

const AMOUNT = '수량은 10억 이하의 정수여야 해요.';
/**
 * Negative amounts pass too, so the same schema serves for giving credits and for taking them
 * away.
 */
const Amount = z.object({ amount: z.int(AMOUNT).min(-1e9, AMOUNT).max(1e9, AMOUNT) });
/**
 * Query values arrive as text, hence the coercion: `days=7` becomes 7 and a missing `limit`
 * becomes 100.
 */
const Period = z.object({
  days: z.coerce.number().int().min(1).max(3650).default(30),
  limit: z.coerce.number().int().min(1).max(500).default(100),
});
const Guard = z.object({
  alert_usd: z.number().min(0, '경보선은 0 이상이어야 해요.').optional(),
  generation_enabled: z.boolean().optional(),
});
/**
 * The text ' 1.5 ' becomes 1.5, while 'abc' becomes NaN and is left for the range check in `PUT
 * /settings` to refuse.
 */
const Setting = z.object({
  key: z.string(),
  value: z.union([z.number(), z.string().trim().min(1).transform(Number)]),
});
const HIGHEST_SETTING = 10_000;

export const creditRoutes = (db: Database, features: readonly Feature[]): Route[] => [
  signedIn('GET /credits/balance', ({ me }) => ({ balance: balanceOf(db, me.id) })),

  operator('POST /credits/adjust', ({ body }) => {
    const { user_id, amount } = body(Amount.extend({ user_id: z.string() }));
    book(db, accountNamed(db, user_id).id, amount);
  }),

  operator('POST /credits/bulk-adjust', ({ body }) => {
    const { amount } = body(Amount);
    // One transaction, so that a booking that fails halfway doesn't leave some accounts adjusted
    // and others not.
    db.transaction(() => {
      for (const { id, role } of db.all<Account>('SELECT * FROM accounts'))
        if (!isExempt(role)) book(db, id, amount);
    });
  }),

  operator(
    'GET /credits/pricing',
    (): CreditPricing => ({
      margin: marginOf(db),
      exchange_rate: EXCHANGE_RATE,
      won_per_credit: WON_PER_CREDIT,
      exchange_updated: null,
      features: Object.fromEntries(
        features.map((one) => [one.id, { label: one.name, unit: one.unit, api_usd: unitCostOf(db, one) }]),
      ),
    }),
  ),

  operator('PUT /settings', ({ body }) => {
    const { key, value } = body(Setting);
    if (key !== MARGIN_KEY && !features.map(costKey).includes(key)) refuse(400, '그런 설정은 없어요.');
    const [name, lowest] = key === MARGIN_KEY ? ['마진 배율은', 1] : ['API 원가는', 0];
    // NaN fails both comparisons, so the negated form refuses it; `value < lowest || value >
    // HIGHEST_SETTING` would let it through. A value of 0.5 is too low for the margin but fine for
    // an API cost.
    if (!(value >= lowest && value <= HIGHEST_SETTING))
      refuse(400, `${name} ${lowest} 이상 ${HIGHEST_SETTING} 이하의 숫자여야 해요.`);
    putSetting(db, key, value);
  }),

  operator('POST /credits/exchange-refresh', () => refuse(503, '이 서비스에는 환율을 받아 올 곳이 없어요.')),

  operator('GET /credits/cost-guard', () => costGuard(db)),
  operator('PUT /credits/cost-guard', ({ body }) =>
    db.transaction(() => {
      // The schema drops unknown keys and leaves out fields that weren't sent, so a partial body
      // changes just the settings it names.
      for (const [key, value] of Object.entries(body(Guard))) putSetting(db, key, value);
      return costGuard(db);
    }),
  ),

  operator('GET /credits/report/raw', ({ query }) => creditReport(db, query(Period).days)),
  operator('GET /credits/cost-report', ({ query }) => costReport(db, query(Period).days)),
  operator('GET /credits/cost-failures', ({ query }) => recentCalls(db, query(Period), { failedOnly: true })),
  operator('GET /credits/api-calls', ({ query }) => recentCalls(db, query(Period))),
];
