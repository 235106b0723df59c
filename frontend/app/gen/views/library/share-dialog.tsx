import { useEffect, useState } from 'react';
import { doubtOf, type Room, reasonOf, studioApi } from '../../../../lib/api/index.ts';
import { whileSending } from '../../../../lib/host/sending.ts';
import { sayDialog } from '../../../../lib/ui/dialogs.ts';
import { ErrorLine } from '../../../../lib/ui/error-line.tsx';
import { Modal } from '../../../../lib/ui/modal.tsx';
import { roomName } from '../../rules/tiles.ts';
import { useLibrary } from '../../state/library.ts';

const close = () => useLibrary.setState({ sharing: undefined });

async function share(room: Room, itemId: number): Promise<void> {
  close();
  const outcome = await whileSending(() => studioApi.shareToRoom(room.room_id, itemId)).then(
    () => '공유했어요 — 메시지에서 확인할 수 있어요.',
    (error) => `공유 실패: ${reasonOf(error)}${doubtOf(error)}`,
  );
  await sayDialog(outcome);
}

function Rooms({ itemId }: { itemId: number }) {
  const [loaded, setLoaded] = useState<{ rooms: Room[]; ownId: string }>();
  const [error, setError] = useState('');
  useEffect(() => {
    Promise.all([studioApi.listRooms(), studioApi.me()]).then(
      ([rooms, { user_id }]) => setLoaded({ rooms, ownId: user_id }),
      (failure) => setError(`불러오기 실패: ${reasonOf(failure)}`),
    );
  }, []);

  if (error) return <ErrorLine text={error} />;
  if (!loaded) return <p className="text-soft">방 목록 불러오는 중…</p>;
  if (loaded.rooms.length === 0)
    return <p className="text-soft">대화방이 없어요 — 메시지에서 먼저 대화를 시작해주세요.</p>;
  return (
    <div className="flex min-h-0 flex-col overflow-y-auto">
      {loaded.rooms.map((room) => (
        <button
          key={room.room_id}
          className="btn justify-start py-2 -outline-offset-2"
          type="button"
          onClick={() => void share(room, itemId)}
        >
          {room.kind === 'dm' ? '👤' : '👥'} <span className="truncate">{roomName(room, loaded.ownId)}</span>
        </button>
      ))}
    </div>
  );
}

export function ShareDialog() {
  const tile = useLibrary((state) => state.sharing);
  if (!tile) return null;
  return (
    <Modal label="메시지로 공유" title="📤 메시지로 공유" onClose={close}>
      <Rooms itemId={tile.id} />
    </Modal>
  );
}
