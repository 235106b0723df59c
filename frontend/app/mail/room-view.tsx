import { type KeyboardEvent, useLayoutEffect, useRef } from 'react';
import type { User } from '../../lib/api/index.ts';
import { Message } from './message.tsx';
import { roomTitle } from './rules.ts';
import { draftIn, leaveRoom, send, setDraft, useMail } from './state.ts';

const focus = (field: HTMLElement | null) => field?.focus();

function Heading({ roomId, myId }: { roomId: number; myId: string }) {
  const room = useMail((state) => state.rooms?.find(({ room_id }) => room_id === roomId));
  return (
    <header className="flex h-14 shrink-0 items-center gap-2 border-b border-line bg-panel px-4">
      {room && <h2 className="truncate text-lg font-bold">{roomTitle(room, myId)}</h2>}
      {room?.kind === 'group' && (
        <>
          <span className="flex-1 whitespace-nowrap text-soft">{room.members.length}명</span>
          <button className="btn-small shrink-0" type="button" onClick={() => leaveRoom(roomId)}>
            나가기
          </button>
        </>
      )}
    </header>
  );
}

function Messages({ myId }: { myId: string }) {
  const messages = useMail((state) => state.messages);
  const list = useRef<HTMLDivElement>(null);
  // A reversed column counts from its end, and stays there while pictures arrive.
  useLayoutEffect(() => {
    if (messages) list.current?.scrollTo({ top: 0 });
  }, [messages]);
  return (
    <div
      ref={list}
      className="flex flex-1 flex-col-reverse overflow-y-auto px-4 pb-3 contain-strict"
      role="log"
    >
      {messages?.length === 0 && <p className="m-auto text-soft">첫 메시지를 보내보세요 👋</p>}
      <ol className="mb-auto empty:hidden">
        {messages?.map((message, index) => (
          <Message
            key={message.msg_id}
            message={message}
            own={message.sender_id === myId}
            first={message.sender_id !== messages[index - 1]?.sender_id}
          />
        ))}
      </ol>
    </div>
  );
}

function Composer({ roomId, me }: { roomId: number; me: User }) {
  const input = useMail(draftIn);
  const busy = useMail((state) => state.busy);
  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    void send(me);
  }
  return (
    <footer className="flex items-end gap-2 border-t border-line bg-panel p-3">
      <textarea
        ref={focus}
        className="field field-sizing-content max-h-32 resize-none"
        rows={1}
        placeholder="메시지 입력"
        aria-label="메시지 입력"
        value={input}
        onChange={(event) => setDraft(roomId, event.target.value)}
        onKeyDown={onKeyDown}
      />
      <button
        className="btn-main shrink-0 px-4 py-2"
        type="button"
        disabled={busy || !input.trim()}
        onClick={() => send(me)}
      >
        전송
      </button>
    </footer>
  );
}

export const RoomView = ({ roomId, me }: { roomId: number; me: User }) => (
  <>
    <Heading roomId={roomId} myId={me.user_id} />
    <Messages myId={me.user_id} />
    <Composer roomId={roomId} me={me} />
  </>
);
