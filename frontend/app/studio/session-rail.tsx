import { useCallback, useState } from 'react';
import { Link } from 'wouter';
import { renameSession, sessionTitle } from '../../lib/library/titles.ts';
import { askDialog } from '../../lib/ui/dialogs.ts';
import { Rail, type RailProps, useRows } from './rail.tsx';
import { loadSessions, type SessionRow } from './sessions.ts';

interface SessionRailProps extends Pick<RailProps, 'tool' | 'onOpen'> {
  session: string | null;
  reuse: string | null;
}

export function SessionRail({ tool, session, reuse, onOpen }: SessionRailProps) {
  const state = useRows(useCallback(() => loadSessions(tool), [tool]));
  const [, redraw] = useState(0);

  const rename = async (row: SessionRow) => {
    const title = await askDialog('세션 이름을 입력하세요', sessionTitle(row), { okLabel: '저장' });
    if (title === null) return;
    renameSession(row.session_id, title);
    redraw((count) => count + 1);
  };

  return (
    <Rail
      tool={tool}
      label="이전 작업"
      onOpen={onOpen}
      state={state}
      listed={state.rows?.map(({ session_id }) => session_id)}
      empty="이전 작업이 없어요"
    >
      {state.rows?.map((row) => {
        const active = row.session_id ? row.session_id === session : String(row.id) === reuse;
        const query = row.session_id
          ? `rsid=${encodeURIComponent(row.session_id)}`
          : `reuse=${encodeURIComponent(row.id)}`;
        return (
          <li key={row.key} className="group relative flex items-center">
            <Link
              className="btn min-w-0 flex-1 justify-start px-2 aria-[current]:chosen"
              href={`/studio/${tool}?${query}`}
              aria-current={active ? 'true' : undefined}
            >
              {tool === 'image' && row.outputs?.[0] && (
                <img
                  className="size-8 rounded object-cover"
                  src={row.outputs[0]}
                  alt=""
                  loading="lazy"
                  draggable={false}
                />
              )}
              <span className="truncate" title={sessionTitle(row)}>
                {sessionTitle(row)}
              </span>
            </Link>
            {row.session_id && (
              <button
                className="btn on-hover absolute right-0.5 bg-panel px-1.5 py-1"
                type="button"
                title="이름 변경"
                aria-label="세션 이름 변경"
                onClick={() => void rename(row)}
              >
                ✏️
              </button>
            )}
          </li>
        );
      })}
    </Rail>
  );
}
