import { memo } from 'react';
import type { ChatMessage } from '../../../../lib/chat/transcript.ts';
import { openTool } from '../../../../lib/host/messages.ts';
import { quotedPassages } from '../../rules/answer.ts';
import { GEN_TABS } from '../../rules/tabs.ts';
import { deleteMessagePair } from '../../state/chat.ts';
import { isBusy, useWorkspace } from '../../state/workspace.ts';
import { AnswerView } from './answer-view.tsx';
import { CopyButton } from './buttons.tsx';

const TARGETS = [
  ['image', '🖼'],
  ['video', '🎬'],
  ['audio', '🎵'],
] as const;

function sendTo(app: string, { content }: ChatMessage): void {
  const prompt = (quotedPassages(content)[0] ?? content).slice(0, 2000);
  if (prompt.trim()) openTool({ app, prompt });
}

function AnswerTools({ message }: { message: ChatMessage }) {
  return (
    <>
      <CopyButton text={message.content} label="복사" />
      {TARGETS.map(([tab, mark]) => (
        <button
          key={tab}
          className="btn-small"
          type="button"
          title={`이 내용으로 ${GEN_TABS[tab].label} 만들기 창 열기`}
          onClick={() => sendTo(tab, message)}
        >
          {mark} {GEN_TABS[tab].label}로
        </button>
      ))}
    </>
  );
}

function DeleteButton({ index }: { index: number }) {
  return (
    <button
      className="btn-small"
      type="button"
      title="질문·답변 한 쌍을 대화에서 삭제 (다음 답변 맥락에서도 빠짐)"
      disabled={useWorkspace(isBusy)}
      onClick={() => void deleteMessagePair(index)}
    >
      ✕ 삭제
    </button>
  );
}

function Question({ message: { fileName, attach, content } }: { message: ChatMessage }) {
  return (
    <div className="flex max-w-[85%] flex-col gap-2 rounded-xl rounded-br-md bg-brand/12 px-4 py-2.5">
      {fileName && <p className="truncate text-sm text-soft">📄 {fileName}</p>}
      {attach && (
        <div className="flex flex-wrap justify-end gap-1.5">
          {attach.map((url, index) => (
            <img
              // biome-ignore lint/suspicious/noArrayIndexKey: the same picture may be there twice
              key={index}
              className="size-24 rounded-lg object-cover"
              src={url}
              alt="첨부한 이미지"
              loading="lazy"
            />
          ))}
        </div>
      )}
      {content && <p className="leading-relaxed whitespace-pre-wrap wrap-anywhere">{content}</p>}
    </div>
  );
}

export const Message = memo(function Message({ message, index }: { message: ChatMessage; index: number }) {
  const asked = message.role === 'user';
  return (
    <article className={`group flex flex-col gap-1 ${asked ? 'items-end' : 'mb-4 items-start'}`}>
      {asked ? <Question message={message} /> : <AnswerView text={message.content} />}
      <div className={`flex flex-wrap ${asked ? 'on-hover' : '-ml-2'}`}>
        {!asked && <AnswerTools message={message} />}
        <DeleteButton index={index} />
      </div>
    </article>
  );
});
