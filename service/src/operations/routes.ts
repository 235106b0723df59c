/*
 * Gathers the operating routes: maintenance, notices, support tickets, the installer download and
 * an empty sound search. They work straight on the database, with the wrapper around each handler
 * saying who may call it. A change to a single row relies on the number of rows touched: zero
 * means the id doesn't exist and becomes a 404. Notices are never cleared by a timer; expired ones
 * simply stop matching when the list is read.
 */
import { z } from 'zod';
import { anyone, operator, type Route, signedIn } from '../accounts/access.ts';
import type { Notice, SupportTicket } from '../base/records.ts';
import { refuse } from '../base/refusal.ts';
import type { ServiceSettings } from '../base/settings.ts';
import { HOUR, stamp } from '../base/time.ts';
import type { Jobs } from '../generate/jobs.ts';
import type { Database } from '../store/database.ts';
import { maintenanceRoutes } from './maintenance.ts';

const HOURS = '만료 시간은 0~87,600시간이어야 해요.';
const Text = z.string().trim().min(1, '내용을 적어 주세요.').max(4000, '4,000자까지 쓸 수 있어요.');
/**
 * 0 is allowed and means that the notice doesn't expire; left out, it stands for 24 hours. The
 * upper bound of 87,600 hours is 3,650 days.
 */
const NewNotice = z.object({
  message: Text,
  expires_hours: z.number().min(0, HOURS).max(87_600, HOURS).default(24),
});
const TICKETS = '/chat/support/admin/tickets';

const noSuchTicket = () => refuse(404, '그 문의를 찾을 수 없어요.');

/**
 * Both the signed-in and the operator's list use this, so an operator doesn't see expired notices
 * either. The end is left out of the answer when it is null.
 */
const activeNotices = (db: Database): Notice[] =>
  db
    .all<Notice>(
      'SELECT id AS notice_id, message, created_at, expires_at FROM notices WHERE expires_at IS NULL OR expires_at > ? ORDER BY id DESC',
      stamp(),
    )
    .map(({ expires_at, ...notice }) => ({ ...notice, ...(expires_at && { expires_at }) }));

/**
 * In the ticket list a missing status is bound as null, and coalesce(NULL, status) compares each
 * row with itself, so nothing is filtered out. For the installer, refuse throws while the argument
 * is being worked out, so no redirect is built without an address.
 */
export const operationRoutes = (db: Database, jobs: Jobs, { installerUrl }: ServiceSettings): Route[] => [
  ...maintenanceRoutes(db, jobs),

  signedIn('GET /notices/active', () => activeNotices(db)),
  operator('GET /notices', () => activeNotices(db)),
  operator('POST /notices', ({ body }) => {
    const { message, expires_hours } = body(NewNotice);
    // One stamp is for now and the other is shifted by the hours given: 24 puts the end a day
    // ahead.
    db.insert('notices', {
      message,
      created_at: stamp(),
      expires_at: expires_hours > 0 ? stamp(expires_hours * HOUR) : null,
    });
  }),
  operator('DELETE /notices/:id', ({ id }) => {
    if (!db.run('DELETE FROM notices WHERE id = ?', id)) refuse(404, '그 알림을 찾을 수 없어요.');
  }),

  operator(`GET ${TICKETS}`, ({ query }) =>
    db.all<SupportTicket>(
      `SELECT id AS ticket_id, user_id, subject, message, reply, status, created_at FROM tickets
       WHERE status = coalesce(?, status) ORDER BY id DESC`,
      query(z.object({ status: z.enum(['open', 'answered']).optional() })).status ?? null,
    ),
  ),
  operator(`POST ${TICKETS}/:id/reply`, ({ id, body }) => {
    const { reply } = body(z.object({ reply: Text }));
    // Replying again replaces the earlier reply, and the status stays answered.
    if (!db.run("UPDATE tickets SET reply = ?, status = 'answered' WHERE id = ?", reply, id)) noSuchTicket();
  }),
  operator(`DELETE ${TICKETS}/:id`, ({ id }) => {
    if (!db.run('DELETE FROM tickets WHERE id = ?', id)) noSuchTicket();
  }),

  anyone('GET /download/desktop', ({ http }) =>
    http.redirect(installerUrl || refuse(404, '설치 파일이 아직 없어요.')),
  ),
  anyone('GET /sounds/search', () => ({ results: [], count: 0 })),
];
