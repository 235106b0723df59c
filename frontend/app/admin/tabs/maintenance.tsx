/*
 * Schedules maintenance windows and moves them along: a window that is not active can be started,
 * an active one can be ended, and either can be cancelled. All changes go through the one panel,
 * whose message appears under the scheduling form even when a button in the list caused it. Steps
 * on an existing window ask first; scheduling does not.
 */
import { useState } from 'react';
import { studioApi } from '../../../lib/api/index.ts';
import { confirmDialog } from '../../../lib/ui/dialogs.ts';
import { ErrorLine } from '../../../lib/ui/error-line.tsx';
import { cleared, usePanel } from '../panel.ts';
import { Card, Entry, Form, Input, Loaded, Remark, RowButton } from '../parts.tsx';
import { formatTime } from '../rules.ts';

/**
 * Brings the answer into one shape: null becomes an empty list, a single window a list of one, and
 * a list stays as it is because flat removes the added level.
 */
const loadWindows = async () => [(await studioApi.getUpcomingMaintenance()) ?? []].flat();

/**
 * The keys are also the statuses that setStatus accepts, so a new status cannot be used without a
 * question for it.
 */
const QUESTIONS = {
  active: '점검을 시작하면 비-admin 사용자가 전부 차단되고 진행 중인 생성이 중단됩니다. 시작할까요?',
  completed: '점검을 종료하고 사용자 접근을 복구할까요?',
};

export function MaintenancePanel() {
  const panel = usePanel(loadWindows);
  const [time, setTime] = useState('');
  const [text, setText] = useState('');

  async function schedule() {
    // Must come before the conversion below: toISOString throws a RangeError on the invalid date
    // that empty text gives. The picker's value names no zone and is read as local time, so 14:05
    // at UTC+9 is sent as 05:05Z.
    if (!time) return panel.say('점검 시각을 선택하세요.');
    if (
      !(await panel.change(
        () => studioApi.scheduleMaintenance(new Date(time).toISOString(), text.trim()),
        '예약 실패',
      ))
    )
      return;
    // Reached only after success; a refused booking keeps its time and text for another try.
    setTime(cleared(time, ''));
    setText(cleared(text, ''));
  }

  async function setStatus(id: number, status: keyof typeof QUESTIONS) {
    // The question is looked up by the target status, so starting warns of the lockout and ending
    // asks about restoring access.
    if (await confirmDialog(QUESTIONS[status]))
      await panel.change(() => studioApi.setMaintenanceStatus(id, status), '상태 변경 실패');
  }

  async function cancel(id: number) {
    if (await confirmDialog('점검 예약을 취소할까요?'))
      await panel.change(() => studioApi.cancelMaintenance(id), '취소 실패');
  }

  return (
    <>
      <Card title="점검 예약">
        <Form onSubmit={schedule}>
          <Input
            className="w-60"
            label="점검 시각"
            type="datetime-local"
            max="9999-12-31T23:59"
            value={time}
            onChange={setTime}
          />
          <Input
            label="안내 메시지 (선택)"
            placeholder="서버 점검이 예정되어 있습니다."
            value={text}
            onChange={setText}
          />
          <button className="btn-main" type="submit" disabled={panel.busy}>
            예약
          </button>
        </Form>
        <ErrorLine text={panel.message} />
      </Card>
      <Card title="예정/진행 중 점검">
        <Loaded panel={panel}>
          {(windows) => (
            <>
              {windows.length === 0 && <Remark>예정된 점검이 없습니다.</Remark>}
              {windows.map(({ id, message, scheduled_at, status }) => (
                <Entry key={id} text={message} line={`${formatTime(scheduled_at)} · 상태: ${status}`}>
                  {status === 'active' ? (
                    <RowButton disabled={panel.busy} onClick={() => setStatus(id, 'completed')}>
                      점검 종료
                    </RowButton>
                  ) : (
                    <RowButton danger disabled={panel.busy} onClick={() => setStatus(id, 'active')}>
                      지금 시작
                    </RowButton>
                  )}
                  <RowButton disabled={panel.busy} onClick={() => cancel(id)}>
                    취소
                  </RowButton>
                </Entry>
              ))}
            </>
          )}
        </Loaded>
      </Card>
    </>
  );
}
