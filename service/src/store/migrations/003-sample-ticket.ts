import { stamp } from '../../base/time.ts';
import type { Database } from '../database.ts';

/** No page makes tickets, so the console would have none to show. */
export function addSampleTicket(db: Database): void {
  db.insert('tickets', {
    user_id: 'sample',
    subject: '샘플 · 크레딧은 어떻게 더 받나요?',
    message: '수업에서 쓸 크레딧이 모자라요.\n이 문의는 화면을 보여 드리려고 넣어 둔 샘플이에요.',
    created_at: stamp(),
  });
}
