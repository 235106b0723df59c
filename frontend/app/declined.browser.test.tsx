import type { ComponentType } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { type Answers, serve } from '../testing/service.ts';
import { addQuery, show } from '../testing/view.tsx';
import { libraryItem, openWorkspace } from '../testing/workspace.tsx';
import { AdminConsole } from './admin/admin-console.tsx';
import { Messenger } from './mail/messenger.tsx';

afterEach(() => vi.restoreAllMocks());

const boss = { user_id: 'boss', nickname: '', role: 'admin' };
const kim = { user_id: 'kim', nickname: '', role: 'user' };
const total = {
  calls: 0,
  fails: 0,
  cost_usd: 0,
  rate: 1,
  credits: 0,
  loss_won: 0,
  exempt_won: 0,
  profit_won: 0,
};

function open(Page: ComponentType, answers: Answers) {
  addQuery('embed=1');
  const { asked } = serve({ 'GET /auth/me': () => boss, ...answers });
  show(<Page />);
  return asked;
}

const openChat = () =>
  openWorkspace('embed=text&rsid=s_a', {
    'GET /models': () => ({ models: [{ id: 'm', name: 'm', capabilities: ['prompt'] }] }),
    'GET /generations': ({ path }) =>
      path.includes('offset=0')
        ? [
            libraryItem(1, {
              modality: 'text',
              session_id: 's_a',
              prompt: '사용자: 왜 그래?\n\n어시스턴트:',
              outputs: ['그냥'],
            }),
          ]
        : [],
  }).asked;

test.each([
  {
    what: 'an account',
    begin: () => open(AdminConsole, { 'GET /users': () => [kim] }),
    presses: ['계정 관리', '삭제'],
  },
  {
    what: 'maintenance',
    begin: () =>
      open(AdminConsole, {
        'GET /maintenance/upcoming': () => ({ id: 3, scheduled_at: '', message: '', status: 'scheduled' }),
      }),
    presses: ['🔧 서버 점검', '지금 시작'],
  },
  {
    what: 'all generation',
    begin: () =>
      open(AdminConsole, {
        'GET /credits/cost-report': () => ({ total, models: [] }),
        'GET /credits/cost-guard': () => ({ today_usd: 0, alert_usd: 0, date: '', generation_enabled: true }),
      }),
    presses: ['API 지출·손익', '생성 중단'],
  },
  {
    what: 'a room',
    begin: () =>
      open(Messenger, {
        'GET /messages/rooms': () => [
          { room_id: 1, kind: 'group', name: '우리 반', members: [boss, kim], unread: 0 },
        ],
        'GET /messages/rooms/1/messages': () => [],
      }),
    presses: [/우리 반/, '나가기'],
  },
  { what: 'a question with its answer', begin: openChat, presses: ['✕ 삭제'] },
])('"취소" leaves $what as it is', async ({ begin, presses }) => {
  await page.viewport(1280, 900);
  const asked = begin();
  for (const name of presses) await page.getByRole('button', { name, exact: true }).first().click();
  const last = page.getByRole('button', { name: presses.at(-1), exact: true }).last();
  await page.getByRole('dialog').getByRole('button', { name: '취소' }).click();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  await expect.element(last).toBeVisible();
  expect(asked.filter(([call]) => !call.startsWith('GET') && !call.endsWith('/read'))).toEqual([]);
});
