/*
 * Shows the day's spending against an alert line and lets an operator move that line or switch
 * generation off and on. Both controls send a partial change through put to the address the state
 * was loaded from, and the answer is typed as the whole state again. Line and switch are
 * independent: saving one sends nothing about the other. While a request runs, the fieldset
 * disables the controls inside it together.
 */
import { useState } from 'react';
import { adminFetch, type CostGuardState } from '../../../lib/api/index.ts';
import { confirmDialog } from '../../../lib/ui/dialogs.ts';
import { ErrorLine } from '../../../lib/ui/error-line.tsx';
import { usePanel } from '../panel.ts';
import { Card, Form, Input, Loaded, Remark } from '../parts.tsx';

const GUARD = '/api/credits/cost-guard';
const STOP_QUESTION =
  '지금부터 모든 사용자의 생성이 막힙니다.\n이미 만들어지고 있는 것은 끝까지 갑니다.\n\n중단할까요?';

const loadGuard = () => adminFetch<CostGuardState>(GUARD);

/**
 * A share of 85 gets the warning mark, 100 or more the alarm, anything below 80 neither. A missing
 * percent counts as 0 for choosing the tone but is not printed.
 */
function Spending({ guard: { today_usd, alert_usd, percent, date } }: { guard: CostGuardState }) {
  const share = percent ?? 0;
  const [mark, tone] = share >= 100 ? ['🚨 ', 'text-danger'] : share >= 80 ? ['⚠️ ', 'text-warn'] : ['', ''];
  return (
    <p className="flex flex-wrap items-baseline gap-2 tabular-nums">
      <b className="text-3xl">${(today_usd ?? 0).toFixed(2)}</b>
      <span className="text-soft">
        {alert_usd > 0 ? `/ 경보선 $${alert_usd.toFixed(2)}` : '· 경보선 없음(감시 꺼짐)'}
      </span>
      {typeof percent === 'number' && <b className={tone}>{`${mark}${percent}%`}</b>}
      <span className="ml-auto text-sm text-soft">{date} (UTC 기준)</span>
    </p>
  );
}

export function CostGuard() {
  const panel = usePanel(loadGuard);
  const [typed, setTyped] = useState<string>();
  // Typed text wins over the loaded line even when it is empty, because ?? passes over only null
  // and undefined. A loaded line of 0 becomes empty text, so the placeholder for "off" shows.
  const line = typed ?? String(panel.data?.alert_usd || '');
  const put = (change: Partial<CostGuardState>) =>
    panel.replace(() => adminFetch<CostGuardState>(GUARD, change, 'PUT'), '저장 실패');

  async function saveLine() {
    // An emptied field is sent as 0, since Number('') is 0. After success the typed text is
    // dropped and the field follows the panel's data again; after a failure it stays for another
    // try.
    if (await put({ alert_usd: Number(line) })) setTyped(undefined);
  }

  async function stop() {
    // Stopping hits all users at once, so it asks first; the resume button calls put without a
    // question.
    if (await confirmDialog(STOP_QUESTION, { okLabel: '생성 중단', danger: true }))
      await put({ generation_enabled: false });
  }

  // Before the first result there is no card at all. A failed load does draw it, which leaves the
  // failure to Loaded.
  if (!panel.data && !panel.failure) return null;
  return (
    <Card title="🛡️ 오늘 지출 · 생성 스위치">
      <Loaded panel={panel}>
        {(guard) => (
          <fieldset className="flex flex-col gap-3" disabled={panel.busy}>
            <Remark>
              경보선을 넘어도 <b>자동으로 멈추지 않습니다</b> — 강의 도중에 끊기는 편이 더 나쁠 수 있어 판단은
              사람이 합니다. 넘으면 기록과 로그에 남고, 멈추는 것은 아래 스위치뿐입니다.
            </Remark>
            <Spending guard={guard} />
            <Form onSubmit={saveLine}>
              <Input
                className="w-36"
                label="경보선 (USD/일)"
                type="number"
                min={0}
                step={1}
                placeholder="0 = 끄기"
                value={line}
                onChange={setTyped}
              />
              <button className="btn-line" type="submit">
                저장
              </button>
            </Form>
            <Remark>
              감이 없으면 넉넉히 걸고 실사용을 보며 조이세요 — 낮게 잡아 정상 사용이 막히는 편이 더 나쁩니다.
              admin·teacher 의 사용분도 이 합계에 들어갑니다.
            </Remark>
            <div className="flex items-center justify-between border-t border-line pt-3">
              <p>생성 {guard.generation_enabled ? <b>켜짐</b> : <b className="text-danger">중단됨</b>}</p>
              {guard.generation_enabled ? (
                <button className="btn-line text-danger" type="button" onClick={stop}>
                  생성 중단
                </button>
              ) : (
                <button className="btn-main" type="button" onClick={() => put({ generation_enabled: true })}>
                  생성 재개
                </button>
              )}
            </div>
          </fieldset>
        )}
      </Loaded>
      <ErrorLine text={panel.message} />
    </Card>
  );
}
