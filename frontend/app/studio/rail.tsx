import { type ReactNode, useCallback, useEffect, useState } from 'react';
import { reasonOf } from '../../lib/api/index.ts';
import { useCreditEvent } from './credits.ts';
import { type OpenPage, unfinishedIn } from './frames.ts';

interface Rows<Row = unknown> {
  /** Those that came last: they outlive a later failure. */
  rows?: Row[];
  error: string;
  reload: () => void;
}

/** Loads a rail's rows, and again whenever results may have changed. `load` must stay the same function. */
export function useRows<Row>(load: () => Promise<Row[]>): Rows<Row> {
  const [state, setState] = useState<Omit<Rows<Row>, 'reload'>>({ error: '' });
  const [count, setCount] = useState(0);
  const reload = useCallback(() => setCount((before) => before + 1), []);
  useCreditEvent(reload);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the count asks for another load
  useEffect(() => {
    let gone = false;
    load().then(
      (rows) => !gone && setState({ rows, error: '' }),
      (error) => !gone && setState((before) => ({ ...before, error: reasonOf(error) })),
    );
    return () => {
      gone = true;
    };
  }, [load, count]);
  return { ...state, reload };
}

export interface RailProps {
  tool: string;
  label: string;
  /** Without a page, a new one. */
  onOpen: (page?: Pick<OpenPage, 'id' | 'place'>) => void;
  state: Rows;
  /** The sessions in the list. */
  listed?: readonly string[] | undefined;
  empty: string;
  children: ReactNode;
}

export const UnfinishedPages = ({ tool, listed, onOpen }: Pick<RailProps, 'tool' | 'listed' | 'onOpen'>) => (
  <div className="flex max-h-1/2 shrink-0 flex-col overflow-y-auto empty:hidden">
    {unfinishedIn(tool, listed).map((page) => (
      <button
        key={page.id}
        className="btn shrink-0 justify-start px-2"
        type="button"
        title="끝내지 않은 작업"
        onClick={() => onOpen(page)}
      >
        <span className="truncate">
          {page.isDirty ? '✏️' : '⏳'} {page.words || '끝내지 않은 작업'}
        </span>
      </button>
    ))}
  </div>
);

export function Rail({ tool, label, onOpen, state, listed, empty, children }: RailProps) {
  const { rows, error, reload } = state;
  return (
    <aside
      className="flex w-56 shrink-0 flex-col gap-2 border-r border-line bg-panel p-2 max-sm:hidden"
      aria-label={label}
    >
      <button className="btn border border-line" type="button" onClick={() => onOpen()}>
        ＋ 새로 만들기
      </button>
      <UnfinishedPages tool={tool} listed={listed} onOpen={onOpen} />
      {error && (
        <div className="flex flex-col items-start gap-1 p-2">
          <p className="text-soft" role="alert">
            불러오지 못했어요 — {error}
          </p>
          <button className="btn-line" type="button" onClick={reload}>
            다시 시도
          </button>
        </div>
      )}
      {!rows && !error && <p className="p-2 text-soft">불러오는 중…</p>}
      {rows?.length === 0 && <p className="p-2 text-soft">{empty}</p>}
      {rows && rows.length > 0 && (
        <ul className="min-h-0 flex-1 overflow-y-auto **:-outline-offset-2">{children}</ul>
      )}
    </aside>
  );
}
