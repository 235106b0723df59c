import { useCallback, useRef, useState } from 'react';
import { type SupportTicket, studioApi } from '../../../lib/api/index.ts';
import { confirmDialog } from '../../../lib/ui/dialogs.ts';
import { ErrorLine } from '../../../lib/ui/error-line.tsx';
import { type Panel, usePanel } from '../panel.ts';
import { Card, Choices, Form, Loaded, Remark, TextBox } from '../parts.tsx';
import { formatTime } from '../rules.ts';

const FILTERS = [
  ['', '전체'],
  ['open', '대기 중'],
  ['answered', '답변 완료'],
] as const;

function OpenTicket({
  ticket,
  panel,
  onSaved,
}: {
  ticket: SupportTicket;
  panel: Panel<unknown>;
  onSaved: () => void;
}) {
  const [reply, setReply] = useState(ticket.reply ?? '');
  const newest = useRef(reply);
  newest.current = reply;

  async function save() {
    const wasSaved = await panel.change(
      () => studioApi.replyTicket(ticket.ticket_id, reply.trim()),
      '답변 실패',
    );
    if (wasSaved && newest.current === reply) onSaved();
  }

  async function remove() {
    if (await confirmDialog('이 문의를 삭제할까요?', { okLabel: '삭제', danger: true }))
      await panel.change(() => studioApi.deleteTicket(ticket.ticket_id), '삭제 실패');
  }

  return (
    <div className="flex flex-col gap-3 px-3 pb-3">
      <p className="wrap-anywhere whitespace-pre-wrap">{ticket.message}</p>
      <Form onSubmit={save}>
        <TextBox placeholder="답변을 입력하세요" value={reply} onChange={setReply} />
        <button className="btn-main" type="submit" disabled={panel.busy || !reply.trim()}>
          {ticket.reply ? '답변 수정' : '답변 저장'}
        </button>
        <button className="btn-line text-danger" type="button" disabled={panel.busy} onClick={remove}>
          문의 삭제
        </button>
      </Form>
    </div>
  );
}

export function SupportTickets() {
  const [status, setStatus] = useState<string>('');
  const [openId, setOpenId] = useState<number>();
  const panel = usePanel(useCallback(() => studioApi.listTickets(status), [status]));

  function filter(wanted: string) {
    setStatus(wanted);
    setOpenId(undefined);
  }

  return (
    <Card title="📮 문의 관리" tools={<Choices choices={FILTERS} value={status} onChange={filter} />}>
      <ErrorLine text={panel.message} />
      <Loaded panel={panel}>
        {(tickets) => (
          <>
            {tickets.length === 0 && <Remark>문의가 없습니다.</Remark>}
            {tickets.map((ticket) => {
              const isOpen = ticket.ticket_id === openId;
              return (
                <div key={ticket.ticket_id} className="rounded-xl border border-line">
                  <button
                    className="flex w-full items-center gap-3 rounded-xl px-3 py-2 text-left"
                    type="button"
                    aria-expanded={isOpen}
                    onClick={() => setOpenId(isOpen ? undefined : ticket.ticket_id)}
                  >
                    <span className="flex-1 font-medium wrap-anywhere">{`${ticket.status === 'answered' ? '✅' : '🕓'} [${ticket.user_id}] ${ticket.subject}`}</span>
                    <span className="text-sm text-soft tabular-nums">
                      {formatTime(ticket.created_at).slice(5)}
                    </span>
                    <span className="text-xs text-soft">{isOpen ? '▲' : '▼'}</span>
                  </button>
                  {isOpen && (
                    <OpenTicket
                      ticket={ticket}
                      panel={panel}
                      onSaved={() => setOpenId((id) => (id === ticket.ticket_id ? undefined : id))}
                    />
                  )}
                </div>
              );
            })}
          </>
        )}
      </Loaded>
    </Card>
  );
}
