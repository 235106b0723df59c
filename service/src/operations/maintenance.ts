/*
 * Plans maintenance windows and enforces them in two places: a middleware that turns requests
 * away, and the job runner, which is halted or resumed. The window rows in the database are the
 * single source for both. The gate reads them afresh on each request that it may have to refuse,
 * while the jobs must be told, so a change of status or a deletion is followed by
 * applyMaintenance. The same call at start-up restores a halt after a restart.
 */
import type { MiddlewareHandler } from 'hono';
import { z } from 'zod';
import { isWrite, operator, type Route } from '../accounts/access.ts';
import { callerOf } from '../accounts/sessions.ts';
import type { MaintenanceWindow } from '../base/records.ts';
import { refuse } from '../base/refusal.ts';
import type { Jobs } from '../generate/jobs.ts';
import type { Database } from '../store/database.ts';

/**
 * Accepts a time with an offset or without one. One without is read in the server's own time zone
 * when it is converted below.
 */
const NewWindow = z.object({
  scheduled_at: z.iso.datetime({ offset: true, local: true, error: '점검 시각을 읽을 수 없어요.' }),
  message: z.string().trim().max(500, '안내 메시지는 500자까지 쓸 수 있어요.').nullish(),
});
const Status = z.object({ status: z.enum(['scheduled', 'active', 'completed']) });

/**
 * Status alone decides; scheduled_at isn't consulted. One active window is enough, however many
 * others are planned.
 */
const isActive = (db: Database) => Boolean(db.get("SELECT 1 FROM maintenance WHERE status = 'active'"));
const noSuchWindow = () => refuse(404, '그 점검을 찾을 수 없어요.');

/** During maintenance only operators pass. Signing in stays possible, and so does learning what became of a job. */
export const maintenanceGate =
  (db: Database): MiddlewareHandler =>
  (http, next) => {
    const { path } = http.req;
    // A job's state can still be read, but a write under the same path is held back like other
    // requests.
    const staysOpen =
      path.startsWith('/api/auth/') || (path.startsWith('/api/generate/jobs/') && !isWrite(http));
    // The cheap path test comes first, and the caller is looked up only while a window is active.
    // Someone not signed in has no role and is refused too.
    if (!staysOpen && isActive(db) && callerOf(db, http)?.role !== 'admin')
      refuse(503, '서버 점검 중이에요 — 잠시 뒤에 다시 이용해 주세요.');
    return next();
  };

/** Halts or resumes the jobs, as the windows now say. */
export const applyMaintenance = (db: Database, jobs: Jobs): void =>
  isActive(db) ? jobs.halt('서버 점검으로 생성이 중단됐어요.') : jobs.resume();

export const maintenanceRoutes = (db: Database, jobs: Jobs): Route[] => [
  operator('GET /maintenance/upcoming', () =>
    db.all<MaintenanceWindow>(
      "SELECT * FROM maintenance WHERE status != 'completed' ORDER BY scheduled_at, id",
    ),
  ),

  operator('POST /maintenance', ({ body }) => {
    const { scheduled_at, message } = body(NewWindow);
    // Stored in UTC in one fixed format, so that sorting the text sorts by time: 14:00+09:00
    // becomes 05:00Z. An empty message falls back to the standard one, just as a missing one does.
    db.insert('maintenance', {
      scheduled_at: new Date(scheduled_at).toISOString(),
      message: message || '서버 점검이 예정되어 있습니다.',
      status: 'scheduled',
    });
  }),

  operator('PUT /maintenance/:id/status', ({ id, query }) => {
    if (!db.run('UPDATE maintenance SET status = ? WHERE id = ?', query(Status).status, id)) noSuchWindow();
    // Worked out from all windows, not from this one: completing one of two active windows leaves
    // the jobs halted.
    applyMaintenance(db, jobs);
  }),

  operator('DELETE /maintenance/:id', ({ id }) => {
    if (!db.run('DELETE FROM maintenance WHERE id = ?', id)) noSuchWindow();
    // Deleting an active window can end the maintenance, so the jobs are told here as well.
    applyMaintenance(db, jobs);
  }),
];
