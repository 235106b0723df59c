import { Link } from 'wouter';
import { studioApi } from '../../lib/api/index.ts';
import { Rail, type RailProps, useRows } from './rail.tsx';

const loadOwn = async () => (await studioApi.listWorkflows()).filter((workflow) => !workflow.builtin);

export function WorkflowRail({ active, onOpen }: { active: string | null } & Pick<RailProps, 'onOpen'>) {
  const state = useRows(loadOwn);
  return (
    <Rail
      tool="canvas"
      label="저장한 워크플로우"
      onOpen={onOpen}
      state={state}
      empty="저장한 워크플로우가 없어요"
    >
      {state.rows?.map(({ id, emoji, name }) => (
        <li key={id}>
          <Link
            className="btn w-full justify-start px-2 aria-[current]:chosen"
            href={`/studio/canvas?wf=${encodeURIComponent(id)}`}
            aria-current={id === active ? 'true' : undefined}
          >
            <span className="truncate">
              {emoji && `${emoji} `}
              {name || '(이름 없음)'}
            </span>
          </Link>
        </li>
      ))}
    </Rail>
  );
}
