import { useEffect } from 'react';
import { isEmbedded } from '../../lib/account/admission.ts';
import { SignedIn } from '../../lib/account/signed-in.tsx';
import type { User } from '../../lib/api/index.ts';
import { useEmbedBridge } from '../../lib/host/embed-bridge.ts';
import { tellHost } from '../../lib/host/messages.ts';
import { NewChat } from './new-chat.tsx';
import { RoomList } from './room-list.tsx';
import { RoomView } from './room-view.tsx';
import { followLists, followRoom, type MailState, useMail } from './state.ts';

function reportUnsentText(): () => void {
  const report = (drafts: MailState['drafts']) =>
    tellHost({ type: 'qd:dirty', dirty: Object.values(drafts).some((text) => text.trim() !== '') });
  report(useMail.getState().drafts);
  return useMail.subscribe(({ drafts }, before) => drafts !== before.drafts && report(drafts));
}

function MainArea({ me }: { me: User }) {
  const starting = useMail((state) => state.starting);
  const roomId = useMail((state) => state.roomId);
  useEffect(() => (roomId === undefined ? undefined : followRoom(roomId)), [roomId]);
  if (starting) return <NewChat key={starting} me={me} />;
  if (roomId !== undefined) return <RoomView key={roomId} roomId={roomId} me={me} />;
  return (
    <div className="m-auto flex flex-col items-center gap-3 p-6 text-center text-soft">
      <span className="text-5xl" aria-hidden="true">
        💬
      </span>
      대화를 고르거나 ✏️ 로 새 채팅을 시작하세요
    </div>
  );
}

function Chats({ me }: { me: User }) {
  useEffect(reportUnsentText, []);
  useEffect(followLists, []);
  return (
    <div className="flex h-full">
      <RoomList me={me} />
      <main className="flex min-w-0 flex-1 flex-col">
        <MainArea me={me} />
      </main>
    </div>
  );
}

export function Messenger() {
  useEmbedBridge();
  return <SignedIn admits={isEmbedded}>{(me) => <Chats me={me} />}</SignedIn>;
}
