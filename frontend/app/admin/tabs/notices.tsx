import { useState } from 'react';
import { studioApi } from '../../../lib/api/index.ts';
import { ErrorLine } from '../../../lib/ui/error-line.tsx';
import { cleared, usePanel } from '../panel.ts';
import { Card, Choices, Entry, Form, Input, Loaded, Remark, RowButton, TextBox } from '../parts.tsx';
import { formatTime } from '../rules.ts';
import { MaintenancePanel } from './maintenance.tsx';

function NoticesPanel() {
  const panel = usePanel(studioApi.listNotices);
  const [text, setText] = useState('');
  const [hours, setHours] = useState('0');

  async function post() {
    if (await panel.change(() => studioApi.postNotice(text.trim(), Number(hours)), '전송 실패'))
      setText(cleared(text, ''));
  }

  return (
    <>
      <Card title="새 알림 보내기">
        <Form onSubmit={post}>
          <TextBox placeholder="사용자에게 보여줄 메시지를 입력하세요" value={text} onChange={setText} />
          <Input
            className="w-44"
            label="자동 만료 (시간, 0=수동)"
            type="number"
            min={0}
            value={hours}
            onChange={setHours}
          />
          <button className="btn-main" type="submit" disabled={panel.busy || !text.trim()}>
            알림 보내기
          </button>
        </Form>
        <ErrorLine text={panel.message} />
      </Card>
      <Card title="현재 알림">
        <Loaded panel={panel}>
          {(notices) => (
            <>
              {notices.length === 0 && <Remark>현재 활성 알림이 없습니다.</Remark>}
              {notices.map(({ notice_id, message, created_at, expires_at }) => (
                <Entry
                  key={notice_id}
                  text={message}
                  line={`${formatTime(created_at)} · ${expires_at ? `만료 ${formatTime(expires_at)}` : '수동 만료'}`}
                >
                  <RowButton
                    disabled={panel.busy}
                    onClick={() => panel.change(() => studioApi.deleteNotice(notice_id), '삭제 실패')}
                  >
                    내리기
                  </RowButton>
                </Entry>
              ))}
            </>
          )}
        </Loaded>
      </Card>
    </>
  );
}

const SUB_TABS = [
  ['notices', '📣 알림 관리'],
  ['maintenance', '🔧 서버 점검'],
] as const;

export function NoticeTab() {
  const [shown, show] = useState<(typeof SUB_TABS)[number][0]>('notices');
  return (
    <>
      <Choices choices={SUB_TABS} value={shown} onChange={show} />
      {shown === 'notices' ? <NoticesPanel /> : <MaintenancePanel />}
    </>
  );
}
