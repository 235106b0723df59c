/*
 * Tests messaging through the service's HTTP routes: contacts, rooms, unread counts, and sharing
 * and saving of generated pictures. Each test sets up its own school and acts as several visitors,
 * since most rules concern what one person may see or do and another may not. Rooms come first in
 * every such test, as messages, shares and read marks are all addressed by room.
 */
import { expect, test } from 'vitest';
import { school, type Visitor } from '../../testing/service.ts';

const contacts = async (who: Visitor) =>
  (await who.does('GET /messages/contacts')).map(({ user_id }: { user_id: string }) => user_id);

test('people know the operators and whom they have added; an operator knows all', async () => {
  const { kim, boss, enrol } = await school();
  const lee = await enrol('lee');
  expect(await kim.does('POST /messages/contacts', { user_id: 'lee' })).toEqual({
    user_id: 'lee',
    nickname: '',
    role: 'user',
  });
  expect(await kim.status('POST /messages/contacts', { user_id: 'nobody' })).toBe(404);
  // Adding goes one way: kim now has lee, but lee still sees only the operator.
  expect([await contacts(kim), await contacts(lee), await contacts(boss)]).toEqual([
    ['boss', 'lee'],
    ['boss'],
    ['lee', 'kim'],
  ]);
});

test('rooms are for their members, who see what they have not read', async () => {
  const { kim, boss, enrol } = await school();
  const lee = await enrol('lee');
  const { room_id: dm } = await kim.does('POST /messages/rooms', { user_ids: ['lee'] });
  // Asking from the other side, even with oneself in the list, finds the same room for two instead
  // of opening a second.
  expect(await lee.does('POST /messages/rooms', { user_ids: ['kim', 'lee'] })).toEqual({ room_id: dm });
  const { room_id: group } = await kim.does('POST /messages/rooms', {
    user_ids: ['lee', 'boss'],
    name: '1반',
  });
  const messages = `/messages/rooms/${dm}/messages`;
  const first = await kim.does(`POST ${messages}`, { body: '안녕' });
  // A mark far beyond the last message must not swallow later ones: the next message still counts
  // as unread below.
  await lee.does(`POST /messages/rooms/${dm}/read`, { last_id: 9999 });
  await kim.does(`POST ${messages}`, { body: '<b>둘째</b>' });
  expect(await lee.does(`GET ${messages}?after=${first.msg_id}`)).toMatchObject([
    { sender_id: 'kim', sender_nickname: '김', body: '<b>둘째</b>' },
  ]);
  expect(await lee.does('GET /messages/rooms')).toMatchObject([
    { room_id: dm, kind: 'dm', unread: 1, last_body: '<b>둘째</b>' },
    { kind: 'group', name: '1반' },
  ]);
  // One's own messages don't count as unread.
  expect((await kim.does('GET /messages/rooms'))[0].unread).toBe(0);

  for (const body of [' ', 'a'.repeat(4001)])
    expect(await kim.status(`POST ${messages}`, { body })).toBe(400);
  await lee.does(`POST /messages/rooms/${group}/leave`);
  // A room answers 404 to anyone outside it, be it an operator who was never in it or a member who
  // has left.
  expect([
    await boss.status(`GET ${messages}`),
    await boss.status(`POST ${messages}`, { body: 'a' }),
    await lee.status(`GET /messages/rooms/${group}/messages`),
  ]).toEqual([404, 404, 404]);
});

test('a text is not shared: the reader’s page would fetch it as an address', async () => {
  const { kim } = await school();
  await kim.does('POST /generations/note', { text: 'https://example.com/seen.png' });
  const [note] = await kim.items();
  const { room_id } = await kim.does('POST /messages/rooms', { user_ids: ['boss'] });
  expect(await kim.status(`POST /messages/rooms/${room_id}/share`, { generation_id: note?.id })).toBe(400);
});

test('a shared picture outlives its original, and is saved once', async () => {
  const { kim, boss, enrol } = await school();
  const lee = await enrol('lee');
  const { generation_id, outputs } = await kim.generate(
    'sample-image',
    { prompt: '고양이' },
    { session_id: 's_a' },
  );
  const { room_id } = await kim.does('POST /messages/rooms', { user_ids: ['lee'] });
  // Being in the room isn't enough: lee can't share a generation of kim's.
  expect(await lee.status(`POST /messages/rooms/${room_id}/share`, { generation_id })).toBe(404);
  await kim.does(`POST /messages/rooms/${room_id}/share`, { generation_id });
  await kim.does(`DELETE /generations/${generation_id}`);
  const [{ msg_id, attachment }] = await lee.does(`GET /messages/rooms/${room_id}/messages`);
  expect(attachment).toEqual({
    type: 'generation',
    modality: 'image',
    model_id: 'sample-image',
    prompt: '고양이',
    outputs,
  });
  const save = (who: Visitor) => who.status(`POST /messages/${msg_id}/save`);
  // The operator isn't in the room; lee's second save meets the first.
  expect([await save(boss), await save(lee), await save(lee)]).toEqual([404, 200, 409]);
  await boss.does('DELETE /users/kim');
  // The saved copy keeps its files after both the original and its maker's account are deleted.
  expect(await lee.items()).toMatchObject([{ session_id: '', outputs }]);
  await lee.bytes(outputs[0]);
});
