import { useEffect, useRef } from 'react';
import type { WorkflowNode } from '../../../../lib/api/index.ts';
import { chatOf } from '../../rules/results.ts';
import { runNode } from '../../state/running.ts';
import { get, jobKey, set, useCanvas } from '../../state/store.ts';
import { ModelField, WindowButton } from './generating-fields.tsx';
import { Heading, Hint } from './parts.tsx';

const BUBBLE = 'max-w-[90%] rounded-xl px-3 py-1.5 whitespace-pre-wrap wrap-anywhere';

export function NodeChatPanel({ node, busy }: { node: WorkflowNode; busy: boolean }) {
  const outputs = useCanvas((state) => state.outputs);
  const chats = useCanvas((state) => state.chats);
  const isAnswering = useCanvas((state) => busy || jobKey(node) in state.jobStates);
  const question = useCanvas((state) => state.questions[node.id]) ?? '';
  const setQuestion = (text: string) =>
    set(({ questions }) => ({ questions: { ...questions, [node.id]: text } }));
  const thread = useRef<HTMLDivElement>(null);
  const messages = chatOf(node, { outputs, chats });
  const bubbles = messages.length + Number(isAnswering);
  useEffect(() => {
    if (bubbles > 0) thread.current?.scrollTo(0, thread.current.scrollHeight);
  }, [bubbles]);

  async function send() {
    if (!question.trim() || !(await runNode(node.id, question.trim()))) return;
    // What was typed while waiting is the next question.
    if (get().questions[node.id] === question) setQuestion('');
  }

  return (
    <section className="flex flex-col gap-2" aria-label="대화">
      <Heading>대화</Heading>
      <fieldset className="flex min-w-0 items-end gap-1.5" disabled={busy}>
        <ModelField node={node} />
        <WindowButton node={node} title="이 대화를 창으로 크게 엽니다 (노드를 더블클릭해도 같습니다)" />
      </fieldset>
      <div ref={thread} className="flex max-h-72 flex-col gap-1.5 overflow-y-auto">
        {messages.map(({ role, content }, index) => (
          <p
            // biome-ignore lint/suspicious/noArrayIndexKey: a message is known by its place in the chat.
            key={index}
            className={`${BUBBLE} ${role === 'user' ? 'self-end bg-brand/15' : 'self-start bg-raised'}`}
          >
            {content}
          </p>
        ))}
        {isAnswering && (
          <output className={`${BUBBLE} animate-pulse self-start bg-raised`} aria-label="답변을 쓰는 중">
            •••
          </output>
        )}
      </div>
      <div className="flex gap-1.5">
        <textarea
          className="field resize-none"
          rows={2}
          placeholder="이어서 물어보기 (Enter 전송 · Shift+Enter 줄바꿈)"
          aria-label="이어서 물어보기"
          value={question}
          onChange={(event) => setQuestion(event.target.value)}
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
            event.preventDefault();
            send();
          }}
        />
        <button
          className="btn-main w-16 shrink-0 px-0"
          type="button"
          disabled={isAnswering || !question.trim()}
          onClick={send}
        >
          {isAnswering ? '…' : '보내기'}
        </button>
      </div>
      <Hint>이어서 보낼 때마다 크레딧이 차감됩니다. 노드에 남는 결과는 마지막 답변입니다.</Hint>
    </section>
  );
}
