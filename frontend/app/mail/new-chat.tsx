import { type FormEvent, useState } from 'react';
import type { Role, User } from '../../lib/api/index.ts';
import { Avatar } from './avatar.tsx';
import { nameOf, searchContacts } from './rules.ts';
import { addContact, cancelNewChat, createRoom, useMail } from './state.ts';

const ROLE_TAGS: Partial<Record<Role, string>> = { admin: '관리자', teacher: '강사' };

export function NewChat({ me }: { me: User }) {
  const contacts = useMail((state) => state.contacts);
  const busy = useMail((state) => state.busy);
  const [selected, setSelected] = useState<string[]>([]);
  const [search, setSearch] = useState('');
  const [wanted, setWanted] = useState('');
  const listed = searchContacts(contacts ?? [], search);

  const select = (userId: string, on: boolean) =>
    setSelected((before) => [...before.filter((one) => one !== userId), ...(on ? [userId] : [])]);

  function add(event: FormEvent) {
    event.preventDefault();
    void addContact(wanted.trim(), ({ user_id }) => {
      select(user_id, true);
      setWanted('');
    });
  }

  return (
    <section className="mx-auto flex h-full w-full max-w-xl flex-col gap-3 p-5">
      <header>
        <h2 className="text-lg font-bold">새 채팅</h2>
        <p className="text-sm text-soft">1명 = 개인 채팅 · 여러 명 = 단톡방</p>
      </header>
      {me.role !== 'admin' && (
        <form className="flex gap-2" onSubmit={add}>
          <input
            className="field"
            placeholder="상대 아이디 입력"
            aria-label="상대 아이디 입력"
            value={wanted}
            onChange={(event) => setWanted(event.target.value)}
          />
          <button className="btn-line shrink-0" type="submit" disabled={busy || !wanted.trim()}>
            ＋ 추가
          </button>
        </form>
      )}
      <input
        className="field"
        type="search"
        placeholder="이름 검색"
        aria-label="이름 검색"
        value={search}
        onChange={(event) => setSearch(event.target.value)}
      />
      <div className="card min-h-0 flex-1 overflow-y-auto p-1.5">
        {listed.map((contact) => (
          <label
            key={contact.user_id}
            className="flex cursor-pointer items-center gap-3 rounded-xl px-3 py-1.5 hover:bg-raised"
          >
            <input
              className="size-4"
              type="checkbox"
              checked={selected.includes(contact.user_id)}
              onChange={(event) => select(contact.user_id, event.target.checked)}
            />
            <Avatar of={contact.user_id} />
            <span className="truncate font-medium">{nameOf(contact)}</span>
            {ROLE_TAGS[contact.role] && (
              <span className="rounded-md bg-brand/10 px-1.5 py-0.5 text-xs text-brand">
                {ROLE_TAGS[contact.role]}
              </span>
            )}
          </label>
        ))}
        {listed.length === 0 && (
          <p className="p-6 text-center text-soft">
            {!contacts
              ? '불러오는 중…'
              : search
                ? '검색 결과가 없어요'
                : '위에 상대 아이디를 입력해 추가해보세요'}
          </p>
        )}
      </div>
      <footer className="flex justify-end gap-2">
        <button className="btn-line" type="button" onClick={cancelNewChat}>
          취소
        </button>
        <button
          className="btn-main"
          type="button"
          disabled={busy || selected.length === 0}
          onClick={() => createRoom(selected)}
        >
          {selected.length > 1 ? `단톡방 만들기 (${selected.length}명)` : '대화 시작'}
        </button>
      </footer>
    </section>
  );
}
