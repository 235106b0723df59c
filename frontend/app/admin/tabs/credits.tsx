/*
 * Shows what each user has left and has used over a period, and grants or deducts credits for one
 * user or for all active ones. Both ways read the amount with readAmount, refuse 0 and then send
 * the signed number through panel.change, so a minus deducts. The usage columns are not fixed but
 * come from the loaded rows.
 */
import { useCallback, useState } from 'react';
import { type CreditReportRow, studioApi } from '../../../lib/api/index.ts';
import { askDialog, confirmDialog } from '../../../lib/ui/dialogs.ts';
import { ErrorLine } from '../../../lib/ui/error-line.tsx';
import { usePanel } from '../panel.ts';
import { Card, type Column, Input, Loaded, PeriodChoice, RowButton, Table } from '../parts.tsx';
import { readAmount } from '../rules.ts';

const NO_AMOUNT = '0이 아닌 정수를 입력하세요.';

/**
 * A row may lack its usage; the empty object lets the column names and the sum below work without
 * a check of their own.
 */
const usesOf = (row: CreditReportRow) => row.used_by_tab ?? {};

export function CreditsPanel() {
  const [days, setDays] = useState(30);
  const [forAll, setForAll] = useState('100');
  // The loader changes only with the period, not with each key typed into the amount field.
  const panel = usePanel(useCallback(() => studioApi.getCreditReport(days), [days]));

  async function adjust(userId: string) {
    const answer = await askDialog(`'${userId}' 크레딧 지급(+)/차감(-) 수량 입력`, '100');
    if (answer === null) return;
    const amount = readAmount(answer);
    // readAmount gives 0 for "0" as well as for "12abc", so one test catches both.
    if (!amount) return panel.say(NO_AMOUNT);
    await panel.change(() => studioApi.adjustCredits(userId, amount), '조정 실패');
  }

  async function adjustAll() {
    const amount = readAmount(forAll);
    if (!amount) return panel.say(NO_AMOUNT);
    // Only a positive amount needs its sign added; a negative one brings its own minus.
    if (await confirmDialog(`활성 사용자 전원에게 ${amount > 0 ? '+' : ''}${amount} 크레딧을 적용할까요?`))
      await panel.change(() => studioApi.bulkAdjustCredits(amount), '일괄 조정 실패');
  }

  // Gathers the tab names of all rows once and sorts them for a steady column order: {b: 3} and
  // {a: 1, b: 2} give a, b. Before the data is there, the Set of undefined is simply empty.
  const tabs = [...new Set(panel.data?.flatMap((row) => Object.keys(usesOf(row))))].sort();
  const columns: Column<CreditReportRow>[] = [
    { head: '사용자', cell: (row) => row.user_id },
    { head: '역할', cell: (row) => row.role },
    { head: '잔여', right: true, cell: (row) => <b>{row.remaining}</b> },
    {
      head: '',
      cell: (row) => (
        <RowButton disabled={panel.busy} onClick={() => adjust(row.user_id)}>
          지급/차감
        </RowButton>
      ),
    },
    ...tabs.map((tab) => ({ head: tab, right: true, cell: (row: CreditReportRow) => usesOf(row)[tab] ?? 0 })),
    {
      head: '합계 사용',
      right: true,
      // Starting from 0 gives a row without usage a total of 0, where reduce on an empty array
      // would throw.
      cell: (row) => <b>{Object.values(usesOf(row)).reduce((sum, used) => sum + used, 0)}</b>,
    },
  ];

  return (
    <Card
      title="💳 크레딧 관리"
      tools={
        <>
          <Input
            className="w-24"
            title="전체 지급/차감 수량"
            type="number"
            value={forAll}
            onChange={setForAll}
          />
          <button className="btn-line" type="button" disabled={panel.busy} onClick={adjustAll}>
            전체 지급/차감
          </button>
          <PeriodChoice days={days} onChange={setDays} />
        </>
      }
    >
      <ErrorLine text={panel.message} />
      <Loaded panel={panel}>
        {(rows) => <Table columns={columns} rows={rows} empty="데이터가 없습니다." />}
      </Loaded>
    </Card>
  );
}
