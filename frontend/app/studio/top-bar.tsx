import { useState } from 'react';
import { Link, useLocation } from 'wouter';
import { signOut } from '../../lib/account/sign-out.ts';
import type { User } from '../../lib/api/index.ts';
import { STUDIO_TOOLS } from '../../lib/host/tools.ts';
import { useCredits } from './credits.ts';
import { maySignOut } from './may-sign-out.ts';
import { ProfilePanel } from './profile-panel.tsx';

export function TopBar({ user, setUser }: { user: User; setUser: (user: User | undefined) => void }) {
  const [path] = useLocation();
  const [profileOpen, setProfileOpen] = useState(false);
  const credits = useCredits(user);
  const here = path.replace(/\/+$/, '');
  return (
    <header className="flex shrink-0 items-center gap-2 border-b border-line bg-panel px-3 py-1.5 whitespace-nowrap">
      <Link className="btn shrink-0 px-1 font-bold" href="/studio" aria-label="Studio 홈">
        <img className="size-7" src="/tavo-logo.png" alt="" />
        <span>
          TAVO<span className="font-normal text-soft"> LABS</span>
        </span>
      </Link>
      <nav className="@container flex min-w-0 flex-1 items-center overflow-x-auto p-0.5" aria-label="도구">
        {STUDIO_TOOLS.map((group, index) => (
          <fieldset
            key={group.label}
            className={`flex ${index > 0 ? 'ml-1 border-l border-line pl-1' : ''}`}
            aria-label={group.label}
          >
            {group.items.map(({ id, label, emoji }) => {
              const current = here === `/studio/${id}`;
              return (
                <Link
                  key={id}
                  className="btn gap-1 px-2 text-soft @max-[40rem]:px-1 aria-[current]:chosen"
                  href={`/studio/${id}`}
                  aria-current={current ? 'page' : undefined}
                >
                  <span className="@max-[54.75rem]:hidden" aria-hidden="true">
                    {emoji}
                  </span>{' '}
                  {label}
                </Link>
              );
            })}
          </fieldset>
        ))}
      </nav>
      <div className="relative" data-user-area>
        <button
          className="btn flex-col items-end gap-0 px-2 py-0.5 leading-tight"
          type="button"
          title="프로필 설정"
          aria-expanded={profileOpen}
          onClick={() => setProfileOpen(!profileOpen)}
        >
          <span className="max-w-40 truncate">{user.nickname || user.user_id}</span>
          <span className="text-xs text-soft">{credits.text}</span>
        </button>
        {profileOpen && (
          <ProfilePanel
            user={user}
            credits={credits}
            onChange={setUser}
            onClose={() => setProfileOpen(false)}
          />
        )}
      </div>
      <div className="flex">
        <a className="btn px-2" href="/">
          홈
        </a>
        {user.role === 'admin' && (
          <a className="btn px-2" href="/admin">
            관리자
          </a>
        )}
        <button
          className="btn px-2"
          type="button"
          onClick={async () => (await maySignOut()) && signOut(() => setUser(undefined))}
        >
          로그아웃
        </button>
      </div>
    </header>
  );
}
