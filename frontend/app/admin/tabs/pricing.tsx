import { useState } from 'react';
import { type CreditPricing, studioApi } from '../../../lib/api/index.ts';
import { ErrorLine } from '../../../lib/ui/error-line.tsx';
import { cleared, type Panel, usePanel } from '../panel.ts';
import { Card, type Column, Input, Loaded, Remark, Table } from '../parts.tsx';
import { creditPrice, marginOfPercent, marginPercent, WON_PER_CREDIT } from '../rules.ts';

const MARGIN = 'credit_margin';

/** Shows what is typed while it has the focus: read back from the margin, "3" would turn into 2.9 before "30" is complete. */
function PercentField({ margin, onMargin }: { margin: number; onMargin: (margin: number) => void }) {
  const [typed, setTyped] = useState<string>();
  function type(text: string) {
    setTyped(text);
    const wanted = marginOfPercent(Number.parseFloat(text));
    if (wanted) onMargin(wanted);
  }
  return (
    <Input
      className="w-32"
      label="마진 (%)"
      type="number"
      min={0}
      max={99}
      step={1}
      value={typed ?? marginPercent(margin)}
      onChange={type}
      onBlur={() => setTyped(undefined)}
    />
  );
}

function Prices({ pricing, panel }: { pricing: CreditPricing; panel: Panel<unknown> }) {
  /** The fields that were typed into, by the key of their setting. */
  const [edits, setEdits] = useState<Record<string, string>>({});
  const field = (key: string, stored: number) => {
    const text = edits[key] ?? String(stored);
    return {
      key,
      stored,
      text,
      value: Number.parseFloat(text),
      set: (typed: string) => setEdits({ ...edits, [key]: typed }),
    };
  };
  const margin = field(MARGIN, pricing.margin);
  const features = Object.entries(pricing.features).map(([key, feature]) => ({
    ...feature,
    cost: field(`api_unit_cost.${key}`, feature.api_usd),
  }));
  const wonPerCredit = pricing.won_per_credit || WON_PER_CREDIT;
  const updated = pricing.exchange_updated
    ? new Date(pricing.exchange_updated).toLocaleString('ko-KR')
    : '기록 없음';

  async function change(work: () => Promise<unknown>, otherwise: string) {
    if (await panel.change(work, otherwise)) setEdits(cleared(edits, {}));
  }

  function save() {
    if (!(margin.value >= 1)) return panel.say('마진 배율은 1 이상이어야 합니다.');
    const changed = [margin, ...features.map(({ cost }) => cost)].filter(
      ({ value, stored }) => value >= 0 && value !== stored,
    );
    void change(
      () => Promise.all(changed.map(({ key, value }) => studioApi.putSetting(key, value))),
      '저장 실패',
    );
  }

  const columns: Column<(typeof features)[number]>[] = [
    { head: '기능', cell: ({ label }) => label },
    { head: '단위', cell: ({ unit }) => `/${unit}` },
    {
      head: 'API 원가 ($)',
      right: true,
      cell: ({ label, cost }) => (
        <Input
          className="ml-auto w-32"
          title={`${label} 원가`}
          type="number"
          min={0}
          step="any"
          value={cost.text}
          onChange={cost.set}
        />
      ),
    },
    {
      head: '크레딧 단가',
      right: true,
      cell: ({ cost }) => (
        <b>{creditPrice(cost.value, pricing.exchange_rate, margin.value, wonPerCredit) || '무료'}</b>
      ),
    },
  ];

  return (
    <>
      <Remark>
        크레딧 단가 = API 원가(USD) × 환율 × 마진 ÷ {wonPerCredit}. API 원가와 마진을 조정할 수 있고, 크레딧
        단가는 자동 계산(표시 전용)됩니다. 환율은 주 1회 자동 갱신됩니다.
      </Remark>
      <div className="flex flex-wrap items-end gap-2">
        <Input
          className="w-36"
          label="마진 배율 (원가 × N)"
          type="number"
          min={1}
          step={0.1}
          value={margin.text}
          onChange={margin.set}
        />
        <PercentField margin={margin.value} onMargin={(wanted) => margin.set(String(wanted))} />
        <Input
          className="w-52"
          label="환율 (USD→KRW · 주간 자동)"
          type="number"
          readOnly
          value={pricing.exchange_rate}
        />
        <button
          className="btn-line"
          type="button"
          disabled={panel.busy}
          onClick={() => change(studioApi.refreshExchangeRate, '환율 갱신 실패')}
        >
          새로고침
        </button>
      </div>
      <Remark>
        배율 {Number.isNaN(margin.value) ? '?' : margin.value} = 마진 {marginPercent(margin.value)}%.
        배율·퍼센트 중 하나만 바꾸면 다른 쪽도 자동 반영됩니다. · 환율 갱신: {updated}
        <br />
        원가·크레딧은 <b>단위 하나</b> 기준입니다(초·장·1000자). 실제 청구는 단위 수를 곱한 총액을 한 번만
        반올림하며, 최소 1크레딧입니다.
      </Remark>
      <ErrorLine text={panel.message} />
      <Table columns={columns} rows={features} />
      <button className="btn-main min-w-56 self-end" type="button" disabled={panel.busy} onClick={save}>
        {panel.busy ? '…' : '원가·마진 저장 (단가 재계산)'}
      </button>
    </>
  );
}

export function PricingPanel() {
  const panel = usePanel(studioApi.getCreditPricing);
  return (
    <Card title="💰 크레딧 단가 (자동 계산)">
      <Loaded panel={panel}>{(pricing) => <Prices pricing={pricing} panel={panel} />}</Loaded>
    </Card>
  );
}
