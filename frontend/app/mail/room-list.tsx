import type { Room, User } from '../../lib/api/index.ts';
import { Avatar } from './avatar.tsx';
import { avatarKeyOf, formatMessageTime, roomTitle } from './rules.ts';
import { openRoom, postNotice, startNewChat, useMail } from './state.ts';

function RoomRow({ room, myId }: { room: Room; myId: string }) {
  const isOpen = useMail((state) => state.roomId === room.room_id);
  const group = room.kind === 'group';
  return (
    <button
      className="flex w-full items-center gap-2.5 rounded-md p-2 text-left -outline-offset-2 hover:bg-raised aria-[current=true]:bg-brand/10"
      type="button"
      aria-current={isOpen}
      onClick={() => openRoom(room.room_id)}
    >
      <Avatar of={avatarKeyOf(room, myId)} group={group} />
      <span className="min-w-0 flex-1">
        <span className="flex items-baseline gap-1.5">
          <span className="truncate font-semibold">{roomTitle(room, myId)}</span>
          {group && <span className="text-xs text-soft">{room.members.length}</span>}
          <span className="ml-auto text-xs text-soft">{formatMessageTime(room.last_at)}</span>
        </span>
        <span className="flex items-center justify-between gap-1.5">
          <span className="truncate text-sm text-soft">{room.last_body || '대화를 시작해보세요'}</span>
          {room.unread > 0 && (
            <span className="rounded-full bg-brand px-1.5 text-xs font-semibold text-on-brand">
              {room.unread > 99 ? '99+' : room.unread}
            </span>
          )}
        </span>
      </span>
    </button>
  );
}

export function RoomList({ me }: { me: User }) {
  const rooms = useMail((state) => state.rooms);
  const notice = useMail((state) => state.notices[0]?.message);
  return (
    <aside className="flex w-76 max-w-2/5 shrink-0 flex-col border-r border-line bg-panel">
      <header className="flex h-14 shrink-0 items-center pr-2 pl-4">
        <h1 className="flex-1 text-lg font-bold">메시지</h1>
        {me.role === 'admin' && (
          <button
            className="btn px-2"
            type="button"
            title="공지 보내기"
            aria-label="공지 보내기"
            onClick={postNotice}
          >
            📢
          </button>
        )}
        <button
          className="btn px-2"
          type="button"
          title="새 채팅"
          aria-label="새 채팅"
          onClick={startNewChat}
        >
          ✏️
        </button>
      </header>
      {notice && (
        <div className="mx-2 mb-2 rounded-xl bg-warn/10 px-3 py-2 text-sm" title={notice}>
          <p className="font-semibold text-warn">📢 관리자 공지</p>
          <p className="line-clamp-2 wrap-anywhere">{notice}</p>
        </div>
      )}
      <nav className="overflow-y-auto px-2 pb-2" aria-label="대화방">
        {rooms?.map((room) => (
          <RoomRow key={room.room_id} room={room} myId={me.user_id} />
        ))}
        {!rooms?.length && (
          <p className="p-4 text-center text-sm text-soft">
            {rooms ? '대화가 없어요. ✏️ 로 시작해보세요.' : '불러오는 중…'}
          </p>
        )}
      </nav>
    </aside>
  );
}
