import { create } from 'zustand';
import {
  type Contact,
  doubtOf,
  isUnanswered,
  type Notice,
  type Room,
  type RoomMessage,
  reasonOf,
  studioApi,
  type User,
} from '../../lib/api/index.ts';
import { isPutAway, whileSending } from '../../lib/host/sending.ts';
import { askDialog, confirmDialog, sayDialog } from '../../lib/ui/dialogs.ts';
import { nameOf } from './rules.ts';

export interface MailState {
  /** Absent until they are loaded, like the contacts and the open room's messages. */
  readonly rooms?: readonly Room[];
  readonly contacts?: readonly Contact[];
  readonly messages?: readonly RoomMessage[];
  readonly notices: readonly Notice[];
  readonly roomId?: number;
  /** What is being written, by the room that it is for. */
  readonly drafts: Readonly<Record<number, string>>;
  /** Above 0 while the pane of a new chat is open, and higher when it is opened anew. The room stays open behind it. */
  readonly starting: number;
  /** Adding a contact, making a room and sending never overlap. */
  readonly busy: boolean;
}

export const useMail = create<MailState>(() => ({ notices: [], drafts: {}, starting: 0, busy: false }));
const { getState: state, setState: change } = useMail;

/** Runs now and again and again, while somebody sees it; gives what stops it. Failures wait for the next time. */
function every(milliseconds: number, load: () => Promise<unknown>): () => void {
  const tick = () => isPutAway() || void load().catch(() => {});
  const timer = setInterval(tick, milliseconds);
  tick();
  return () => clearInterval(timer);
}

/** Loads a list. An answer changes nothing when a later one is in already, or when it says what is known. */
function loader<Key extends 'rooms' | 'notices'>(key: Key, load: () => Promise<MailState[Key]>) {
  let asked = 0;
  let answered = 0;
  return async () => {
    const mine = ++asked;
    const list = await load().catch(() => undefined);
    if (!list || mine < answered) return;
    answered = mine;
    if (JSON.stringify(list) !== JSON.stringify(state()[key])) change({ [key]: list });
  };
}

const loadRooms = loader('rooms', () => studioApi.listRooms());
const loadNotices = loader('notices', () => studioApi.getActiveNotices());

export function followLists(): () => void {
  const [stopRooms, stopNotices] = [every(8000, loadRooms), every(60_000, loadNotices)];
  return () => {
    stopRooms();
    stopNotices();
  };
}

function changeRoom(roomId: number, changes: Partial<Room>): void {
  change({ rooms: state().rooms?.map((room) => (room.room_id === roomId ? { ...room, ...changes } : room)) });
}

/** Both a send and a poll may bring a message; it is shown once. */
function joined(first: readonly RoomMessage[], then: readonly RoomMessage[]): RoomMessage[] {
  const known = new Set(first.map(({ msg_id }) => msg_id));
  return [...first, ...then.filter(({ msg_id }) => !known.has(msg_id))];
}

/** Brings what is new in the open room. */
let pollRoom = async () => {};

/** Polls the room until what it gives is called; answers that come after that are dropped. */
export function followRoom(roomId: number): () => void {
  let cursor = 0;
  let left = false;
  pollRoom = async () => {
    const fetched = await studioApi.listRoomMessages(roomId, cursor);
    if (left || state().roomId !== roomId) return;
    const { messages } = state();
    const last = fetched.at(-1)?.msg_id ?? 0;
    if (last <= cursor) return messages ? undefined : change({ messages: [] });
    // What was sent before the room's past had arrived belongs after it.
    change({ messages: cursor === 0 ? joined(fetched, messages ?? []) : joined(messages ?? [], fetched) });
    cursor = last;
    changeRoom(roomId, { unread: 0 });
    await studioApi.markRoomRead(roomId, cursor);
  };
  const stop = every(3000, pollRoom);
  return () => {
    left = true;
    stop();
  };
}

export function openRoom(roomId: number | undefined): void {
  change(roomId === state().roomId ? { starting: 0 } : { starting: 0, roomId, messages: undefined });
}

export const draftIn = ({ drafts, roomId = 0 }: MailState): string => drafts[roomId] ?? '';

export const setDraft = (roomId: number, text: string) =>
  change({ drafts: { ...state().drafts, [roomId]: text } });

async function attempt(failure: string, work: () => Promise<unknown>): Promise<void> {
  await whileSending(work).catch(async (error) => {
    // It may have been done: whoever tries again should see what is there.
    const refreshed = isUnanswered(error) && Promise.allSettled([loadRooms(), loadNotices(), pollRoom()]);
    await sayDialog(`${failure}: ${reasonOf(error)}${doubtOf(error)}`);
    await refreshed;
  });
}

async function whileBusy(failure: string, work: () => Promise<unknown>): Promise<void> {
  if (state().busy) return;
  change({ busy: true });
  await attempt(failure, work);
  change({ busy: false });
}

export async function send(me: User): Promise<void> {
  const { roomId } = state();
  const typed = draftIn(state());
  const body = typed.trim();
  if (!body || roomId === undefined) return;
  await whileBusy('전송 실패', async () => {
    const sent = { ...(await studioApi.sendRoomMessage(roomId, body)), sender_nickname: nameOf(me) };
    const { drafts, roomId: open, messages = [] } = state();
    const draft = drafts[roomId] ?? '';
    if (draft.startsWith(typed)) setDraft(roomId, draft.slice(typed.length));
    if (open === roomId) change({ messages: joined(messages, [sent]) });
    changeRoom(roomId, { last_body: body, last_at: sent.created_at });
  });
}

export async function startNewChat(): Promise<void> {
  change({ starting: state().starting + 1 });
  if (!state().contacts)
    await attempt('상대 목록을 못 읽었어요', async () =>
      change({ contacts: await studioApi.listContacts() }),
    );
}

export const cancelNewChat = () => change({ starting: 0 });

export const addContact = (userId: string, onAdded: (contact: Contact) => void) =>
  whileBusy('추가 실패', async () => {
    const contact = await studioApi.addContact(userId);
    const { contacts = [] } = state();
    if (!contacts.some(({ user_id }) => user_id === contact.user_id))
      change({ contacts: [...contacts, contact] });
    onAdded(contact);
  });

export async function createRoom(userIds: string[]): Promise<void> {
  const name = userIds.length > 1 ? await askDialog('단톡방 이름 (비우면 멤버 이름으로 표시)') : '';
  await whileBusy('방을 못 만들었어요', async () => {
    const { room_id } = await studioApi.createRoom(userIds, name?.trim() ?? '');
    await loadRooms();
    openRoom(room_id);
  });
}

export async function leaveRoom(roomId: number): Promise<void> {
  if (!(await confirmDialog('이 방에서 나갈까요? 대화 내용은 다시 볼 수 없어요.'))) return;
  await attempt('나가지 못했어요', async () => {
    await studioApi.leaveRoom(roomId);
    setDraft(roomId, '');
    if (state().roomId === roomId) openRoom(undefined);
    await loadRooms();
  });
}

export async function postNotice(): Promise<void> {
  const text = (await askDialog('공지 내용 (24시간 노출)'))?.trim();
  if (text) await attempt('공지 등록 실패', () => studioApi.postNotice(text).then(loadNotices));
}
