/** The columns of the cost report's four tables. */
import type { ReactNode } from 'react';
import type { ApiCallRecord, CostTotals, ModelCost } from '../../../lib/api/index.ts';
import type { Column } from '../parts.tsx';
import { formatTime, formatWon, grouped, WON_PER_CREDIT } from '../rules.ts';

/**
 * A missing cost reads $0.0000. Four decimals keep cheap calls visible: 0.0042 would be $0.00 with
 * two.
 */
const dollars = (usd: number) => `$${(usd ?? 0).toFixed(4)}`;
/**
 * Zero counts as good; the danger tone starts below it.
 */
const profit = (won: number) => <b className={won < 0 ? 'text-danger' : 'text-good'}>{formatWon(won)}</b>;
/**
 * The raw number decides, and the text to show is passed separately, because a formatted "0원" is
 * not empty and could not be tested for zero.
 */
const unlessZero = (value: number, tone: string, shown: ReactNode) =>
  value ? <span className={tone}>{shown}</span> : '—';

type SummaryRow = readonly [item: ReactNode, value: ReactNode];

/**
 * Cells pick the label and the value out of a row by position, so the order within SummaryRow
 * matters.
 */
export const SUMMARY_COLUMNS: Column<SummaryRow>[] = [
  { head: '항목', cell: ([item]) => item },
  { head: '값', right: true, cell: ([, value]) => value },
];

/**
 * Turns the totals into rows in the order they are shown. Won amounts come from two sides: credits
 * at the fixed WON_PER_CREDIT, API cost at the rate delivered with the totals. Losses and profit
 * are shown as delivered and not worked out again here.
 */
export function summaryOf({
  calls,
  fails,
  cost_usd,
  rate,
  credits,
  loss_won,
  exempt_won,
  profit_won,
}: CostTotals): SummaryRow[] {
  const bold = (text: string) => <b>{text}</b>;
  // 1 failure in 8 calls is 12.5, shown as 13%. With no calls the share would be 0 / 0, hence NaN,
  // so the bracket is left out.
  const loss = (
    <>
      <b className={loss_won > 0 ? 'text-danger' : ''}>{formatWon(loss_won)}</b>
      {calls > 0 && ` (실패율 ${Math.round((fails / calls) * 100)}%)`}
    </>
  );
  const exempt = (
    <span className={exempt_won > 0 ? 'text-warn' : ''}>
      {formatWon(exempt_won)} — 크레딧 면제라 전액 우리 부담(테스트 비용)
    </span>
  );
  // A cost of 1.5 at a rate of 1400 reads 2,100원, and 100 credits read 1,400원.
  return [
    ['총 호출', `${calls}건 (실패 ${fails}건)`],
    ['API 원가', `$${cost_usd} · ${formatWon(Math.round(cost_usd * rate))}`],
    ['청구 크레딧', `${grouped(credits)} · ${formatWon(WON_PER_CREDIT * credits)}`],
    [bold('실패로 인한 순손실'), loss],
    ['내부 사용 (admin·teacher, 청구 0)', exempt],
    [bold('손익 합계'), profit(profit_won)],
  ];
}

export const MODEL_COLUMNS: Column<ModelCost>[] = [
  {
    head: '모델',
    cell: ({ model_id, exact }) => (
      <>
        {model_id}
        {!exact && <span title="단가가 추정치"> ~</span>}
      </>
    ),
  },
  { head: '호출', right: true, cell: ({ calls }) => calls },
  { head: '실패', right: true, cell: ({ fails }) => unlessZero(fails, 'text-danger', fails) },
  { head: '원가($)', right: true, cell: ({ cost_usd }) => dollars(cost_usd) },
  { head: '청구', right: true, cell: ({ credits }) => credits },
  {
    head: '손실',
    right: true,
    cell: ({ loss_won }) => unlessZero(loss_won, 'text-danger', formatWon(loss_won)),
  },
  {
    head: '내부',
    right: true,
    cell: ({ exempt_won }) => unlessZero(exempt_won, 'text-warn', formatWon(exempt_won)),
  },
  { head: '손익', right: true, cell: ({ profit_won }) => profit(profit_won) },
];

/**
 * TIME, MODEL and COST serve both call tables, so a change to one of them shows in each.
 */
const TIME: Column<ApiCallRecord> = { head: '시각', cell: ({ created_at }) => formatTime(created_at) };
const MODEL: Column<ApiCallRecord> = { head: '모델', cell: ({ model_id }) => model_id };
const COST: Column<ApiCallRecord> = {
  head: '원가($)',
  right: true,
  cell: ({ cost_usd }) => dollars(cost_usd),
};

export const CALL_COLUMNS: Column<ApiCallRecord>[] = [
  TIME,
  {
    head: '계정',
    // The mark follows the role stored with the call, not the credits, so a refunded call of an
    // ordinary user is not taken for an exempt one.
    cell: ({ user_id, role }) => (
      <>
        {user_id}
        {(role === 'admin' || role === 'teacher') && <span className="text-warn"> (면제)</span>}
      </>
    ),
  },
  MODEL,
  { head: '크레딧', right: true, cell: ({ credits }) => credits ?? 0 },
  COST,
  {
    head: '상태',
    right: true,
    cell: ({ ok }) => <span className={ok ? 'text-good' : 'text-danger'}>{ok ? '성공' : '실패(환불)'}</span>,
  },
];

/**
 * Credits and status are left out and the error takes their place; an empty error text shows the
 * dash as well as a missing one.
 */
export const FAILURE_COLUMNS: Column<ApiCallRecord>[] = [
  TIME,
  { head: '계정', cell: ({ user_id }) => user_id },
  MODEL,
  COST,
  { head: '오류', cell: ({ error }) => <p className="max-w-[320px] wrap-anywhere">{error || '—'}</p> },
];
