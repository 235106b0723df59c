import { type ReactNode, useCallback, useEffect, useState } from 'react';
import { reasonOf } from '../../lib/api/index.ts';
import { useCreditEvent } from './credits.ts';

/** Loads a rail's rows, and again whenever results may have changed. `load` must stay the same function. */
export function useRows<Row>(load: () => Promise<Row[]>): { rows?: Row[]; error: string } {
  const [state, setState] = useState<{ rows?: Row[]; error: string }>({ error: '' });
  const [count, setCount] = useState(0);
  useCreditEvent(useCallback(() => setCount((before) => before + 1), []));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the count asks for another load
  useEffect(() => {
    let gone = false;
    load().then(
      (rows) => !gone && setState({ rows, error: '' }),
      (error) => !gone && setState({ error: reasonOf(error) }),
    );
    return () => {
      gone = true;
    };
  }, [load, count]);
  return state;
}

interface RailProps {
  label: string;
  onNew: () => void;
  state: { rows?: unknown[]; error: string };
  empty: string;
  children: ReactNode;
}

export function Rail({ label, onNew, state, empty, children }: RailProps) {
  return (
    <aside
      className="flex w-56 shrink-0 flex-col gap-2 border-r border-line bg-panel p-2 max-sm:hidden"
      aria-label={label}
    >
      <button className="btn border border-line" type="button" onClick={onNew}>
        ＋ 새로 만들기
      </button>
      {state.error ? (
        <p className="p-2 text-soft" role="alert">
          불러오지 못했어요 — {state.error}
        </p>
      ) : !state.rows ? (
        <p className="p-2 text-soft">불러오는 중…</p>
      ) : state.rows.length === 0 ? (
        <p className="p-2 text-soft">{empty}</p>
      ) : (
        <ul className="min-h-0 flex-1 overflow-y-auto **:-outline-offset-2">{children}</ul>
      )}
    </aside>
  );
}
