/*
 * Issues, lists, copies and revokes invite codes. Two lists live side by side: the panel holds all
 * invites as loaded, while issued holds only the codes of the latest batch, shown as buttons to
 * copy. Issuing and revoking run through panel.change and then bring issued in line. Failures pass
 * through failing, which puts the name of the failed step in front of the reason.
 */
import { useState } from 'react';
import { adminFetch, type InviteCode, reasonOf } from '../../../lib/api/index.ts';
import { confirmDialog } from '../../../lib/ui/dialogs.ts';
import { cleared, usePanel } from '../panel.ts';
import { Card, type Column, Form, Input, Loaded, Remark, RowButton, Table } from '../parts.tsx';
import { formatTime } from '../rules.ts';

const INVITES = '/api/auth/invites';

/** The error stays what it is: one without an answer means something else than a refusal. */
const failing = (prefix: string) => (error: Error) => {
  // Rewrites the message on the same object and throws it again, so its class and other fields
  // survive for whoever catches it. The reason has to be read before the message is overwritten,
  // which this one expression does.
  error.message = `${prefix}: ${reasonOf(error)}`;
  throw error;
};

/**
 * An answer without a list counts as no invites. As the second argument of then, the handler sees
 * only a failed request.
 */
const loadInvites = () =>
  adminFetch<{ invites?: InviteCode[] }>(INVITES).then(({ invites }) => invites ?? [], failing('목록 실패'));

export function InviteCodes() {
  const panel = usePanel(loadInvites);
  const [count, setCount] = useState('1');
  const [note, setNote] = useState('');
  const [issued, setIssued] = useState<string[]>([]);

  async function issue() {
    // The codes are stored inside the request function, because the answer of panel.change is used
    // below only to tell whether it worked. An empty, zero or unreadable count becomes 1.
    const send = async () => {
      const { codes } = await adminFetch<{ codes: string[] }>(INVITES, {
        count: Number(count) || 1,
        note: note.trim(),
      }).catch(failing('발급 실패'));
      // Replaces the batch before it, so codes issued earlier leave the buttons.
      setIssued(codes);
      setNote(cleared(note, ''));
    };
    // The notice comes after the change has finished and only on success, so a failure message is
    // not covered by it.
    if (await panel.change(send, '발급 실패'))
      panel.say('발급했습니다 — 아래 코드는 지금만 보여요. 초대할 사람에게 하나씩 전달하세요.');
  }

  async function revoke(code: string) {
    if (
      !(await confirmDialog(`'${code}' 코드를 회수할까요? 이 코드로는 더 가입할 수 없게 됩니다.`, {
        okLabel: '회수',
        danger: true,
      }))
    )
      return;
    const send = () =>
      adminFetch(`${INVITES}/${encodeURIComponent(code)}`, undefined, 'DELETE').catch(failing('회수 실패'));
    // A revoked code must also leave the buttons, or it could still be copied and handed out.
    if (await panel.change(send, '회수 실패')) setIssued((codes) => codes.filter((one) => one !== code));
  }

  async function copy(code: string) {
    try {
      // The browser may refuse the write, and outside a secure context navigator.clipboard is
      // undefined. Both end in the catch, which asks for copying by hand.
      await navigator.clipboard.writeText(code);
      panel.say(`${code} 코드를 복사했어요.`);
    } catch {
      panel.say('복사하지 못했어요 — 코드를 직접 선택해 복사해 주세요.');
    }
  }

  const columns: Column<InviteCode>[] = [
    { head: '코드', cell: ({ code }) => <code className="select-all">{code}</code> },
    { head: '메모', cell: (invite) => invite.note || '—' },
    {
      head: '상태',
      // The first ten characters of the formatted time are the date, as in "2026-03-07".
      cell: ({ used_by, used_at }) =>
        used_by ? `${used_by} 가입 (${formatTime(used_at).slice(0, 10)})` : '미사용',
    },
    {
      head: '',
      right: true,
      // A used code gets no button: the expression is false then, and React draws nothing for it.
      cell: ({ code, used_by }) =>
        !used_by && (
          <RowButton danger disabled={panel.busy} onClick={() => revoke(code)}>
            회수
          </RowButton>
        ),
    },
  ];
  // Stays undefined until the list is there, which is kept apart from 0: only a real 0 may say
  // that sign-up is closed.
  const unused = panel.data?.filter(({ used_by }) => !used_by).length;

  return (
    <Card title="🎟️ 초대 코드 (1회용)">
      <Remark>
        코드 하나로 계정 하나만 만들 수 있습니다. 안 쓴 코드가 하나도 없으면 가입 화면이 아예 뜨지 않습니다.
        새 계정의 시작 크레딧은 아래 크레딧 관리의 기본값을 따릅니다.
      </Remark>
      <Form onSubmit={issue}>
        <Input
          className="w-20"
          title="발급 개수"
          type="number"
          min={1}
          max={50}
          value={count}
          onChange={setCount}
        />
        <Input placeholder="메모 (누구에게 줄 코드인지)" value={note} onChange={setNote} />
        <button className="btn-main min-w-16" type="submit" disabled={panel.busy}>
          {panel.busy ? '…' : '발급'}
        </button>
      </Form>
      <output className="text-sm empty:hidden">
        {unused !== undefined && (
          <>
            안 쓴 코드 <b>{unused}</b>개 · 가입 화면 <b>{unused > 0 ? '열림' : '닫힘'}</b>
            {panel.message && ' · '}
          </>
        )}
        {panel.message}
      </output>
      <div className="flex flex-wrap gap-1.5 empty:hidden">
        {issued.map((code) => (
          <button
            key={code}
            className="chip font-mono"
            type="button"
            title="클릭하면 복사"
            onClick={() => copy(code)}
          >
            {code}
          </button>
        ))}
      </div>
      <Loaded panel={panel} waiting={<Remark>초대 목록 불러오는 중…</Remark>}>
        {(invites) =>
          invites.length > 0 && (
            <div className="flex max-h-72 flex-col">
              <Table columns={columns} rows={invites} />
            </div>
          )
        }
      </Loaded>
    </Card>
  );
}
