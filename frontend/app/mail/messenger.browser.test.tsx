import { Profiler } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { type Answers, later, serve } from '../../testing/service.ts';
import { addQuery, show } from '../../testing/view.tsx';
import { Messenger } from './messenger.tsx';
import { useMail } from './state.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const person = (user_id: string) => ({ user_id, nickname: '', role: 'user' });
const room = (room_id: number, other: string, unread = 0) => ({
  room_id,
  kind: 'dm',
  members: [person('kim'), person(other)],
  last_body: '',
  last_at: '',
  unread,
});
const message = (msg_id: number, sender_id: string, body: string) => ({
  msg_id,
  sender_id,
  body,
  created_at: '',
});

/** The messenger with lee's room open. Its timers wait for `poll`. */
async function open(answers: Answers) {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  useMail.setState(useMail.getInitialState(), true);
  await page.viewport(1000, 700);
  addQuery('embed=1');
  const { asked } = serve({
    'GET /auth/me': () => person('kim'),
    'GET /messages/rooms': () => [room(1, 'lee'), room(2, 'park', 100)],
    'GET /messages/rooms/1/messages': () => [],
    'GET /messages/rooms/2/messages': () => [],
    ...answers,
  });
  const drawn = vi.fn();
  show(
    <Profiler id="mail" onRender={drawn}>
      <div style={{ height: 700 }}>
        <Messenger />
      </div>
    </Profiler>,
  );
  await button('lee').click();
  return { asked, drawn };
}

const button = (name: string) => page.getByRole('button', { name });
const field = page.getByRole('textbox', { name: '메시지 입력' });
const log = page.getByRole('log');
const poll = (times = 1) => vi.advanceTimersByTimeAsync(3000 * times);

test('a message that both the send and a poll bring is shown once, and an empty poll draws nothing', async () => {
  const stored = [message(1, 'lee', '하나')];
  const reply = later();
  const { asked, drawn } = await open({
    'GET /messages/rooms/1/messages': ({ path }) => stored.slice(Number(path.split('=')[1])),
    'POST /messages/rooms/1/messages': () => reply.promise,
  });
  await expect.element(button('park')).toHaveTextContent('99+');
  await userEvent.type(field, ' 셋{Enter}{Enter}');
  stored.push(message(2, 'lee', '둘'), message(3, 'kim', '셋'));
  await poll();
  await expect.element(log).toHaveTextContent(/lee하나둘셋$/);
  reply.resolve(stored[2]);
  await expect.element(field).toHaveValue('');
  expect(log.getByRole('listitem').elements()).toHaveLength(3);
  expect(asked).toContainEqual(['POST /messages/rooms/1/read', { last_id: 3 }]);
  expect(asked.filter(([call]) => call === 'POST /messages/rooms/1/messages')).toHaveLength(1);

  // The first load of the rooms takes back what the send had noted there.
  await poll(3);
  await expect.element(button('lee')).toHaveTextContent('대화를 시작해보세요');
  drawn.mockClear();
  await poll(6);
  await field.click();
  expect(drawn).not.toHaveBeenCalled();
});

test('what ends after another room was opened stays with its own, and so does what was typed', async () => {
  const [past, reply] = [later(), later()];
  await open({
    'GET /messages/rooms/1/messages': () => past.promise,
    'POST /messages/rooms/1/messages': () => reply.promise,
  });
  await userEvent.type(field, '안녕{Enter}');
  await field.fill('안녕 그리고');
  await button('park').click();
  await expect.element(field).toHaveValue('');
  await field.fill('다른 말');
  past.resolve([message(1, 'lee', '옛날')]);
  reply.resolve(message(2, 'kim', '안녕'));
  await expect.element(button('lee')).toHaveTextContent('안녕');
  await expect.element(log).toHaveTextContent(/^첫 메시지를 보내보세요 👋$/);
  await expect.element(field).toHaveValue('다른 말');
  await button('lee').click();
  await expect.element(field).toHaveValue(' 그리고');
});

test('after a send that nobody confirmed, the message is there before it can be sent again', async () => {
  const stored: object[] = [];
  await open({
    'GET /messages/rooms/1/messages': ({ path }) => stored.slice(Number(path.split('=')[1])),
    'POST /messages/rooms/1/messages': () => {
      stored.push(message(1, 'kim', '안녕'));
      return 502;
    },
  });
  await userEvent.type(field, '안녕{Enter}');
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('이미 처리됐을 수 있으니');
  await expect.element(log).toHaveTextContent('안녕');
  await button('확인').click();
  await expect.element(field).toHaveValue('안녕');
});

test('Enter within a syllable sends nothing, and a failed send keeps its text', async () => {
  const { asked } = await open({ 'POST /messages/rooms/1/messages': () => 503 });
  await field.fill('안녕');
  field
    .element()
    .dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true }));
  expect(asked.filter(([call]) => call.startsWith('POST'))).toEqual([]);
  await button('전송').click();
  await expect.element(page.getByRole('alertdialog')).toHaveTextContent('전송 실패: Status 503');
  await button('확인').click();
  await expect.element(field).toHaveValue('안녕');
});

test('saving an attachment can be tried again until it has worked', async () => {
  const attachment = { type: 'generation', modality: 'audio', outputs: [], prompt: '노래', model_id: 'm' };
  await open({
    'GET /messages/rooms/1/messages': () => [
      { ...message(1, 'lee', ''), attachment },
      { ...message(2, 'kim', ''), attachment },
    ],
    'POST /messages/1/save': vi.fn().mockReturnValueOnce(500).mockReturnValue({}),
  });
  await button('보관함에 저장').click();
  await button('Status 500').click();
  await expect.element(button('저장됨 ✓')).toBeDisabled();
});

test('a group is made in the order chosen, also when its name is cancelled', async () => {
  const { asked } = await open({
    'GET /messages/contacts': () => [person('boss')],
    'POST /messages/contacts': () => person('choi'),
    'POST /messages/rooms': () => ({ room_id: 2 }),
  });
  await button('새 채팅').click();
  await userEvent.type(page.getByLabelText('상대 아이디 입력'), 'choi{Enter}');
  await expect.element(page.getByRole('checkbox', { name: 'choi' })).toBeChecked();
  await page.getByRole('checkbox', { name: 'boss' }).click();
  await button('단톡방 만들기 (2명)').click();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('heading', { name: 'park' })).toBeVisible();
  expect(asked).toContainEqual(['POST /messages/rooms', { user_ids: ['choi', 'boss'], name: '' }]);
});

test('what was half-written in a group is not asked about once the group was left', async () => {
  await open({
    'GET /messages/rooms': () => [room(1, 'lee'), { ...room(2, 'park'), kind: 'group' }],
    'POST /messages/rooms/2/leave': () => ({}),
  });
  await button('park').click();
  await field.fill('반쯤');
  const mayClose = () => dispatchEvent(new Event('beforeunload', { cancelable: true }));
  expect(mayClose()).toBe(false);
  await button('나가기').click();
  await button('확인').click();
  await expect.poll(mayClose).toBe(true);
});
