import { type ComponentType, useState } from 'react';
import { signOut } from '../../lib/account/sign-out.ts';
import { SignedIn } from '../../lib/account/signed-in.tsx';
import type { User } from '../../lib/api/index.ts';
import { AccountsPanel } from './tabs/accounts.tsx';
import { CostReport } from './tabs/cost-report.tsx';
import { CreditsPanel } from './tabs/credits.tsx';
import { NoticeTab } from './tabs/notices.tsx';
import { PricingPanel } from './tabs/pricing.tsx';
import { SupportTickets } from './tabs/support.tsx';

const ADMIN_MENU: readonly {
  label: string;
  tabs: readonly { id: string; label: string; Panel: ComponentType }[];
}[] = [
  {
    label: '운영',
    tabs: [
      { id: 'notice', label: '알림/점검', Panel: NoticeTab },
      { id: 'support', label: '문의 관리', Panel: SupportTickets },
    ],
  },
  {
    label: '관리',
    tabs: [
      { id: 'credits', label: '크레딧 관리', Panel: CreditsPanel },
      { id: 'cost', label: 'API 지출·손익', Panel: CostReport },
      { id: 'pricing', label: '크레딧 단가', Panel: PricingPanel },
      { id: 'users', label: '계정 관리', Panel: AccountsPanel },
    ],
  },
];

const isOperator = ({ role }: User) => role === 'admin';

function Console({ me }: { me: User }) {
  const [shown, show] = useState('notice');
  const name = me.nickname || me.user_id;
  const Panel = ADMIN_MENU.flatMap(({ tabs }) => tabs).find(({ id }) => id === shown)?.Panel;
  return (
    <div className="flex h-full text-[0.9rem]">
      <aside className="flex w-48 shrink-0 flex-col gap-4 overflow-y-auto border-r border-line bg-panel p-3">
        <div className="flex items-center gap-2.5 p-1">
          <span
            className="flex size-9 shrink-0 items-center justify-center rounded-full bg-brand font-bold text-on-brand"
            aria-hidden="true"
          >
            {[...name][0]}
          </span>
          <div className="min-w-0 leading-tight">
            <p className="truncate font-semibold">{name}</p>
            <p className="text-xs text-soft">{me.role}</p>
          </div>
        </div>
        {ADMIN_MENU.map((group) => (
          <nav key={group.label} className="flex flex-col gap-0.5" aria-label={group.label}>
            <p className="px-3 pb-1 text-xs font-semibold text-soft">{group.label}</p>
            {group.tabs.map(({ id, label }) => (
              <button
                key={id}
                className="btn justify-start aria-[current=true]:chosen"
                type="button"
                aria-current={id === shown}
                onClick={() => show(id)}
              >
                {label}
              </button>
            ))}
          </nav>
        ))}
        <div className="mt-auto flex flex-col gap-0.5">
          <a className="btn justify-start" href="/studio">
            ← Studio
          </a>
          <button
            className="btn justify-start"
            type="button"
            onClick={() => signOut(() => location.replace('/'))}
          >
            Log Out
          </button>
        </div>
      </aside>
      <main key={shown} className="min-w-0 flex-1 overflow-y-auto p-5 [scrollbar-gutter:stable]">
        <div className="mx-auto flex max-w-5xl flex-col gap-4">{Panel && <Panel />}</div>
      </main>
    </div>
  );
}

export const AdminConsole = () => <SignedIn admits={isOperator}>{(me) => <Console me={me} />}</SignedIn>;
