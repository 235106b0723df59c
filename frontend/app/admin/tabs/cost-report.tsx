/*
 * Builds the cost tab from three requests over one chosen period: the report with totals and
 * models, the failed calls and the latest calls. Another period changes the path of all three,
 * while asking for more rows changes only that of the latest calls. The report carries the page,
 * and nothing else is drawn without it; the two call lists are each left to their own Loaded
 * section.
 */
import { useCallback, useState } from 'react';
import { type ApiCallRecord, adminFetch, type CostReportData } from '../../../lib/api/index.ts';
import { ErrorLine } from '../../../lib/ui/error-line.tsx';
import { Spinner } from '../../../lib/ui/spinner.tsx';
import { usePanel } from '../panel.ts';
import { Card, Loaded, PeriodChoice, Remark, Table } from '../parts.tsx';
import { WON_PER_CREDIT } from '../rules.ts';
import { CostGuard } from './cost-guard.tsx';
import { CALL_COLUMNS, FAILURE_COLUMNS, MODEL_COLUMNS, SUMMARY_COLUMNS, summaryOf } from './cost-tables.tsx';

/**
 * Last of the steps 100, 250 and 500. The button for more appears only while the limit is below
 * this and the rows fill the limit: 180 rows at a limit of 250 mean there are no further ones to
 * fetch, so it goes away.
 */
const MOST_CALLS = 500;

/**
 * useCallback keeps the same loader until the path changes. Written inline it would be a new
 * function on each render, and a changed path could not be told from a mere redraw.
 */
const useReport = <Data,>(path: string) =>
  usePanel(useCallback(() => adminFetch<Data>(`/api/credits/${path}`), [path]));

/**
 * Accepts one string only, so a heading with a number in it must be passed as a template string;
 * JSX text mixed with values would arrive as several children.
 */
const Heading = ({ children }: { children: string }) => <h3 className="mt-3 font-bold">{children}</h3>;

export function CostReport() {
  const [days, setDays] = useState(30);
  const [limit, setLimit] = useState(100);
  const report = useReport<CostReportData>(`cost-report?days=${days}`);
  const failures = useReport<ApiCallRecord[]>(`cost-failures?days=${days}&limit=50`);
  const calls = useReport<ApiCallRecord[]>(`api-calls?days=${days}&limit=${limit}`);
  // Both early returns have to stay below the hooks, as React needs the same hooks in the same
  // order on each render. They also hold back CostGuard, which mounts only once the report is
  // there.
  if (report.failure) return <ErrorLine text={report.failure} onReload={report.reload} />;
  if (!report.data) return <Spinner />;
  const { total, models } = report.data;
  // Strictly below zero: a model that breaks even is not named in the warning.
  const losing = models.filter(({ profit_won }) => profit_won < 0).map(({ model_id }) => model_id);

  return (
    <>
      <CostGuard />
      <Card
        title="📉 생성 API 원가 대비 청구액"
        tools={
          <>
            <span className="text-sm text-soft">기간</span>
            <PeriodChoice days={days} onChange={setDays} />
          </>
        }
      >
        <Remark>
          손익 = 청구 크레딧 × {WON_PER_CREDIT}원 − API 원가(USD) × 환율 {total.rate}. 실패한 호출은 크레딧을
          돌려주지만 provider 는 이미 과금하므로 <b>전액 순손실</b>입니다.
          <br />
          <b>전체 손익이 아닙니다</b> — ① 결제가 없어 크레딧은 무상 지급이므로 "청구액"은 받았어야 할 돈이지
          받은 돈이 아니고, ② 호스팅·DB·스토리지 등 인프라 비용은 포함되지 않으며, ③ 생성(
          <code>/api/generate</code>)을 거친 호출만 집계됩니다.
        </Remark>
        <Table columns={SUMMARY_COLUMNS} rows={summaryOf(total)} />
        {losing.length > 0 && (
          <p className="rounded-lg bg-warn/10 px-3 py-2 text-sm text-warn">
            ⚠️ 손익이 음수인 모델 {losing.length}개: {losing.join(', ')} — 단가가 실제 원가보다 낮거나,
            실패율이 높거나, 내부 테스트 사용이 많습니다. 모델별 표의 '손실'·'내부' 열로 원인을 구분하세요.
          </p>
        )}

        <Heading>모델별</Heading>
        <Table
          columns={MODEL_COLUMNS}
          rows={models}
          empty="기록이 없습니다. 생성이 일어나면 여기에 쌓입니다."
        />

        <Heading>{`최근 API 콜 (최근 ${limit}건)`}</Heading>
        <Remark>
          크레딧 열이 실제 청구분입니다 — 면제 계정(admin·teacher)과 실패(환불) 건은 0. 견적에 뜬 값과 이 열이
          같으면 표시=차감이 지켜진 것입니다.
        </Remark>
        <Loaded panel={calls}>
          {(rows) => (
            <>
              <div className="flex max-h-[340px] flex-col">
                <Table columns={CALL_COLUMNS} rows={rows} empty="호출 기록이 없습니다." />
              </div>
              {limit < MOST_CALLS && rows.length >= limit && (
                <button
                  className="btn-line self-center"
                  type="button"
                  onClick={() => setLimit(limit < 250 ? 250 : MOST_CALLS)}
                >
                  더 보기 (최대 {MOST_CALLS}건)
                </button>
              )}
            </>
          )}
        </Loaded>

        <Heading>손실을 만든 실패 호출</Heading>
        <Loaded panel={failures}>
          {(rows) => <Table columns={FAILURE_COLUMNS} rows={rows} empty="실패한 호출이 없습니다." />}
        </Loaded>
      </Card>
    </>
  );
}
