/*
 * Lets an operator list, create, edit and delete accounts, and step into the view of a user. One
 * panel object carries the loaded list, the busy flag and the message, and AccountsPanel hands
 * that same object to the creation form, so both report in one place. Changes to accounts go
 * through panel.change with a request and a text for failure. Stepping into a view goes round it,
 * because success leaves the page.
 */
import { useState } from 'react';
import { adminFetch, messageOf, type Role, studioApi, type User } from '../../../lib/api/index.ts';
import { askDialog, confirmDialog } from '../../../lib/ui/dialogs.ts';
import { ErrorLine } from '../../../lib/ui/error-line.tsx';
import { cleared, type Panel, usePanel } from '../panel.ts';
import { Card, type Column, Form, Input, Loaded, RowButton, Table } from '../parts.tsx';
import { InviteCodes } from './invites.tsx';

/**
 * The cast keeps role typed as Role; without it the field would be inferred as any string and the
 * form would no longer fit that type.
 */
const BLANK = { user_id: '', password: '', nickname: '', email: '', role: 'user' as Role };

function NewAccount({ panel }: { panel: Panel<unknown> }) {
  const [form, setForm] = useState(BLANK);
  // Ties one form field to a control by its key. The pair is spread into Input, while the role
  // select calls onChange by hand with the event's value.
  const bound = (key: keyof typeof BLANK) => ({
    value: form[key],
    // Copies the form of the current render, so two fields set within one event would keep only
    // the second.
    onChange: (text: string) => setForm({ ...form, [key]: text }),
  });

  async function create() {
    // An empty id or password ends here, without a request or a message.
    if (!form.user_id || !form.password) return;
    // Id and email lose their outer spaces; the password goes out exactly as typed, since a space
    // may belong to it.
    const account = { ...form, user_id: form.user_id.trim(), email: form.email.trim(), school_id: 'default' };
    // The fields are cleared only after success, so a refused account can be corrected without
    // typing it again.
    if (await panel.change(() => studioApi.createUser(account), '생성 실패')) setForm(cleared(form, BLANK));
  }

  return (
    <Form onSubmit={create}>
      <Input placeholder="아이디" autoComplete="off" {...bound('user_id')} />
      <Input placeholder="비밀번호" type="password" autoComplete="new-password" {...bound('password')} />
      <Input placeholder="닉네임(선택)" {...bound('nickname')} />
      <Input placeholder="이메일(선택)" type="email" {...bound('email')} />
      <select
        className="field w-auto py-1.5"
        aria-label="역할"
        value={form.role}
        onChange={(event) => bound('role').onChange(event.target.value)}
      >
        <option>user</option>
        <option>admin</option>
      </select>
      <button className="btn-main min-w-16" type="submit" disabled={panel.busy}>
        {panel.busy ? '…' : '생성'}
      </button>
    </Form>
  );
}

export function AccountsPanel() {
  const panel = usePanel(studioApi.listUsers, '목록 로드 실패');

  // The id is encoded because it becomes a path segment: a slash in it would otherwise change the
  // address.
  async function editEmail({ user_id, email }: User) {
    const answer = await askDialog('이메일 (비우면 해제)', email, { okLabel: '저장' });
    // Null means the dialog was left, and nothing is sent. An empty answer is sent on, as the
    // dialog offers it for removing the address, so a plain truth test would be wrong here.
    if (answer !== null)
      await panel.change(
        () => adminFetch(`/api/users/${encodeURIComponent(user_id)}`, { email: answer.trim() }, 'PUT'),
        '이메일 수정 실패',
      );
  }

  async function viewAs({ user_id }: User) {
    const question = `'${user_id}' 화면을 그대로 봅니다.\n\n· 30분 뒤 자동 종료\n· 보기 전용 — 생성·삭제·수정 불가\n· 이 기록은 감사 로그에 남습니다`;
    if (!(await confirmDialog(question, { okLabel: '보기 시작' }))) return;
    // No reload after it: the session is no longer an operator's.
    await adminFetch('/api/auth/impersonate', { user_id }).then(
      () => location.assign('/studio'),
      (error) => panel.say(messageOf(error, '대신 보기 실패')),
    );
  }

  async function remove({ user_id }: User) {
    if (await confirmDialog(`'${user_id}' 계정을 삭제할까요?`, { okLabel: '삭제', danger: true }))
      await panel.change(() => studioApi.deleteUser(user_id), '삭제 실패');
  }

  const columns: Column<User>[] = [
    { head: '아이디', cell: ({ user_id }) => <b>{user_id}</b> },
    { head: '닉네임', cell: ({ nickname }) => nickname },
    {
      head: '이메일',
      cell: (user) => (
        <RowButton
          disabled={panel.busy}
          title="이메일 등록/수정 — Google 로그인과 비밀번호 재설정에 사용"
          onClick={() => editEmail(user)}
        >
          {user.email || '＋이메일'}
        </RowButton>
      ),
    },
    {
      head: '역할',
      cell: ({ role }) => (
        <span className={role === 'admin' ? 'font-semibold text-brand' : 'text-soft'}>{role}</span>
      ),
    },
    {
      head: '',
      right: true,
      // The view button is withheld from three named roles, so a newly added role would get it
      // unless it is listed too.
      cell: (user) => (
        <span className="inline-flex gap-1.5">
          {!['admin', 'teacher', 'viewer'].includes(user.role) && (
            <RowButton
              title="이 사용자 화면을 그대로 봅니다 (30분 · 보기 전용 · 생성 불가)"
              onClick={() => viewAs(user)}
            >
              이 사용자로 보기
            </RowButton>
          )}
          <RowButton danger disabled={panel.busy} onClick={() => remove(user)}>
            삭제
          </RowButton>
        </span>
      ),
    },
  ];

  return (
    <>
      <InviteCodes />
      <Card title="👥 계정 관리">
        <NewAccount panel={panel} />
        <ErrorLine text={panel.message} />
        <Loaded panel={panel}>
          {(users) => <Table columns={columns} rows={users} empty="계정이 없습니다." />}
        </Loaded>
      </Card>
    </>
  );
}
