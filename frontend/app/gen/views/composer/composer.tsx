import type { ReactNode } from 'react';
import { formatElapsed } from '../../../../lib/base/times.ts';
import { useElapsed } from '../../../../lib/ui/elapsed.ts';
import { takesPrompt } from '../../rules/models.ts';
import { TYPICAL_WAIT } from '../../rules/tabs.ts';
import { estimateText } from '../../state/estimate.ts';
import { submitGeneration } from '../../state/generate.ts';
import { canSubmit, change, focusPrompt, isBusy, useWorkspace } from '../../state/workspace.ts';
import { ModelMenu } from './model-menu.tsx';
import { PromptBox } from './prompt-box.tsx';

export const ROUND_BUTTON = 'btn size-9 shrink-0 rounded-full border border-line p-0 text-soft';

/** The price of the next call, faded while a newer one is asked for. */
export function Price({ className = '' }: { className?: string }) {
  const text = useWorkspace(estimateText);
  const pending = useWorkspace((state) => state.estimate?.pending);
  if (!text) return null;
  return (
    <span
      className={`whitespace-nowrap tabular-nums transition-opacity ${pending ? 'opacity-50' : ''} ${className}`}
      title={`이 생성에 ${text} 차감됩니다`}
    >
      {text}
    </span>
  );
}

/** What the buttons that start a call show of it. */
export function useCall() {
  const busy = useWorkspace(isBusy);
  return {
    busy,
    possible: useWorkspace(canSubmit) && !busy,
    doing: useWorkspace(({ jobState }) => (jobState === 'queued' ? '대기 중' : '생성 중')),
    elapsed: formatElapsed(
      useElapsed(
        busy,
        useWorkspace((state) => state.busySince),
      ),
    ),
    typicalWait: useWorkspace(({ tab }) => TYPICAL_WAIT[tab] ?? '생성 중'),
    price: useWorkspace(estimateText),
  };
}

function GoButton() {
  const { busy, possible, doing, elapsed, typicalWait, price } = useCall();
  const idleTitle = price ? `생성 — ${price} 차감` : '생성';
  return (
    <button
      className={`btn-main h-9 min-w-9 shrink-0 rounded-full px-2.5 tabular-nums ${busy ? 'opacity-100!' : ''}`}
      type="button"
      title={busy ? `${doing} ${elapsed} 경과 — ${typicalWait}` : idleTitle}
      disabled={!possible}
      onClick={() => void submitGeneration()}
    >
      {busy ? elapsed : '▷'}
    </button>
  );
}

function PictureInstead() {
  const chosen = useWorkspace(({ params }) => Boolean(params.init_image));
  return (
    <button
      className="btn justify-start px-2 text-soft"
      type="button"
      onClick={() => change({ optionsOpen: true })}
    >
      {chosen ? '이미지 선택됨 · ▷ 로 실행' : '＋ 상세 옵션에서 이미지를 선택하세요'}
    </button>
  );
}

/** The bar in which every call is written; `children` is its first button. */
export function Composer({ docked, children }: { docked: boolean; children: ReactNode }) {
  const withPrompt = useWorkspace(({ model }) => takesPrompt(model));
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only widens the prompt box for the pointer
    // biome-ignore lint/a11y/noNoninteractiveElementInteractions: as above
    <div
      className="card relative flex shrink-0 cursor-text flex-col gap-1 rounded-xl p-2.5 shadow-sm transition-colors has-[textarea:focus]:border-brand/60"
      onMouseDown={(event) => {
        const target = event.target as Element;
        // Presses in the menu and the picker arrive here too, though those lie elsewhere in the page.
        if (!event.currentTarget.contains(target) || target.closest('button, textarea')) return;
        event.preventDefault();
        focusPrompt();
      }}
    >
      {withPrompt ? <PromptBox /> : <PictureInstead />}
      <div className="flex items-center gap-2">
        {children}
        <span className="flex-1" />
        <Price className="text-sm text-soft" />
        <ModelMenu docked={docked} />
        <GoButton />
      </div>
    </div>
  );
}
