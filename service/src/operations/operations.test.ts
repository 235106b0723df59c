/*
 * Exercises notices, maintenance, support tickets and the installer address through whole services
 * spoken to over HTTP. Clients come from the shared test helpers: boss acts as operator and kim as
 * an ordinary user. Steps within a test build on each other, since ids such as 1 refer to the
 * first record made in a fresh store. Two tests reach past one plain service: one moves the clock,
 * another starts a second service on the first one's data folder.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { emptyService, PASSWORD, school } from '../../testing/service.ts';

// Runs after a failed test too, so a moved clock can't leak into the next one.
afterEach(() => vi.useRealTimers());

test('a notice stands until its time, or until it is taken down', async () => {
  const { boss, kim } = await school();
  // Zero hours means no end. The one-hour notice is written second and therefore listed first.
  await boss.does('POST /notices', { message: '계속', expires_hours: 0 });
  await boss.does('POST /notices', { message: '잠깐', expires_hours: 1 });
  expect(await kim.does('GET /notices/active')).toMatchObject([{ message: '잠깐' }, { message: '계속' }]);
  // 3,700,000 ms is one hour and 100 seconds, just past the second notice's end. Only Date is
  // replaced: real timers must go on, or the requests could hang.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_700_000 });
  // toEqual also shows that a notice without an end carries no expires_at value.
  expect(await boss.does('GET /notices?active_only=true')).toEqual([
    { notice_id: 1, message: '계속', created_at: expect.any(String) },
  ]);
  await boss.does('DELETE /notices/1');
  expect(await kim.does('GET /notices/active')).toEqual([]);
});

test('maintenance shuts out all but operators, also after a restart', async () => {
  const { boss, kim, close, dataFolder } = await school();
  const { job_id } = await kim.generate('sample-chat', { prompt: '전' });
  // 14:00 at +09:00 must come back as 05:00 UTC. The null message checks that leaving out the text
  // is allowed.
  await boss.does('POST /maintenance', { scheduled_at: '2027-03-07T14:00:00+09:00', message: null });
  expect(await boss.does('GET /maintenance/upcoming')).toMatchObject([
    { id: 1, scheduled_at: '2027-03-07T05:00:00.000Z', status: 'scheduled' },
  ]);
  await boss.does('PUT /maintenance/1/status?status=active');
  await close();
  // The clients keep their cookies and are merely pointed at the new origin, so the active window
  // and the sessions must both have come from the data folder.
  kim.origin = boss.origin = (await emptyService({ dataFolder })).origin;

  // Signing in and asking after an old job are the two things the gate leaves open to kim.
  await kim.does('POST /auth/login', { user_id: 'kim', password: PASSWORD });
  await kim.does(`GET /generate/jobs/${job_id}`);
  expect([
    await kim.status('GET /generations'),
    await kim.status('POST /generate/jobs'),
    await boss.status('GET /generations'),
  ]).toEqual([503, 503, 200]);
  // An operator passes the gate, but the jobs are halted, so even this generation ends as failed.
  expect((await boss.generate('sample-chat', { prompt: '중' })).state).toBe('failed');
  await boss.does('PUT /maintenance/1/status?status=completed');
  expect([
    (await kim.generate('sample-chat', { prompt: '후' })).state,
    await boss.does('GET /maintenance/upcoming'),
  ]).toEqual(['done', []]);
});

test('the sample ticket is answered and deleted', async () => {
  const { boss } = await school();
  const tickets = '/chat/support/admin/tickets';
  await boss.does(`POST ${tickets}/1/reply`, { reply: '드렸어요' });
  // Replying moves the ticket from open to answered, so the open list is empty. An empty status
  // sets no filter and still finds it.
  expect(await boss.does(`GET ${tickets}?status=open`)).toEqual([]);
  expect(await boss.does(`GET ${tickets}?status=`)).toMatchObject([
    { status: 'answered', reply: '드렸어요' },
  ]);
  // The array's entries are awaited in order: the first deletion succeeds and the second finds
  // nothing left.
  expect([await boss.status(`DELETE ${tickets}/1`), await boss.status(`DELETE ${tickets}/1`)]).toEqual([
    200, 404,
  ]);
});

test('the installer is where the setting says', async () => {
  const download = async (installerUrl?: string) =>
    (await emptyService({ installerUrl })).stranger().ask('GET /download/desktop');
  expect((await download()).status).toBe(404);
  expect((await download('https://files.test/setup.exe')).headers.get('location')).toBe(
    'https://files.test/setup.exe',
  );
});
