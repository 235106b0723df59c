import { type Generation, type GenerationResult, type Model, studioApi } from '../../../lib/api/index.ts';
import { readStoredRecord, writeStored } from '../../../lib/base/storage.ts';
import { inTurn } from '../../../lib/base/turns.ts';
import {
  type Chat,
  type ChatMessage,
  type ChatSummary,
  splitTurns,
  transcriptPrompt,
} from '../../../lib/chat/transcript.ts';
import { isMadeFor } from '../../../lib/runs/marks.ts';
import { confirmDialog } from '../../../lib/ui/dialogs.ts';
import { MOST_CHAT_IMAGES } from '../rules/attachments.ts';
import {
  chatAfter,
  cheapestModel,
  foldPrompt,
  questionOf,
  turnsToFold,
  withoutCleared,
  withoutItems,
  withoutPair,
} from '../rules/chat.ts';
import { accepts } from '../rules/models.ts';
import { returned } from '../rules/prompt.ts';
import { boundNode } from './binding.ts';
import { confirmPrice } from './estimate.ts';
import { duringCall, failureText, otherJobs, runJob } from './job.ts';
import { change, isBusy, showError, workspace } from './workspace.ts';

/** Has the turns that no longer fit summarised. When that fails, the chat goes on without them. */
async function foldOldTurns(
  messages: ChatMessage[],
  question: ChatMessage,
): Promise<ChatSummary | undefined> {
  const { summary, models } = workspace();
  const folded = turnsToFold({ messages, summary }, question);
  const model = cheapestModel(models);
  if (folded.length === 0 || !model) return summary;
  const reply = await studioApi
    .runGeneration(model.id, { prompt: foldPrompt(folded, summary) }, '', '', { save: false })
    .catch(() => undefined);
  const text = reply?.outputs.join('').trim().slice(0, 1200);
  if (text) change({ summary: { text, upto: (summary?.upto ?? 0) + folded.length } });
  return workspace().summary;
}

/** With addresses, a transcript can bring its pictures back; one that cannot be uploaded is only counted. */
const uploaded = (sources: readonly string[]) =>
  Promise.all(
    sources.map((source) =>
      source.startsWith('data:') ? studioApi.uploadDataUrl(source).catch(() => source) : source,
    ),
  );

/** The chat with the turns that other windows have added to its session. What was taken out here stays out. */
async function caughtUp(messages: ChatMessage[]): Promise<ChatMessage[]> {
  const { session, stored, cleared, summary } = workspace();
  await otherJobs(session);
  const node = boundNode()?.made;
  const of = { modality: 'text', session_id: session, offset: stored.length, limit: 200 };
  const added = (await studioApi.listGenerations(of)).filter(
    (item) => !stored.includes(item.id) && (!node || isMadeFor(node, item)),
  );
  if (added.length === 0) return messages;
  const chat = added.reduce(chatAfter, { messages, summary });
  change({ summary: chat.summary, stored: [...stored, ...added.map(({ id }) => id)] });
  const upto = chat.summary?.upto ?? 0;
  return [...chat.messages.slice(0, upto), ...withoutCleared(chat.messages.slice(upto), cleared)];
}

/** The items whose turns the user has taken out of a chat. The library keeps them: this browser alone knows. */
const CLEARED_KEY = 'chat_cleared';

/** A whole chat, from all that the library keeps of it. */
export function chatFrom(items: readonly Generation[]): Chat {
  const cleared = readStoredRecord(CLEARED_KEY);
  return withoutItems(
    items.reduce(chatAfter, { messages: [], summary: undefined }),
    (item) => item in cleared,
  );
}

async function ask(model: Model, earlier: ChatMessage[], question: ChatMessage): Promise<void> {
  const images = question.attach;
  const asked = images ? { ...question, attach: await uploaded(images) } : question;
  change({ messages: [...earlier, asked] });
  const { messages } = workspace(); // without what was deleted while this waited
  // By the question as it was when its price was shown: the addresses of its pictures would lengthen it.
  const prompt = transcriptPrompt(messages, await foldOldTurns(messages.slice(0, -1), question));
  const { outputs, generation_id: id } = await runJob(
    model.id,
    { prompt, ...(images && { images }) },
    messages,
  );
  const content = outputs.join('\n').trim();
  if (!content) throw new Error('응답이 비었습니다.');
  change(({ stored }) => ({
    messages: [...earlier, { ...asked, item: id }, { role: 'assistant', content, item: id }],
    stored: id === undefined ? stored : [...stored, id],
    cleared: [],
  }));
}

/** Sends what is typed and attached as the next turn. */
export async function sendChat(): Promise<void> {
  const state = workspace();
  const { model, prompt, chatDocument, chatImages } = state;
  let { messages } = state;
  const content = prompt.trim();
  const withImages = chatImages.length > 0;
  if (!model || isBusy(state) || !(content || chatDocument || withImages)) return;
  if (withImages && !accepts(model, 'images'))
    return showError(
      `첨부한 이미지를 ${model.name} 모델이 받지 못해요 — 이미지를 지우거나 모델을 바꿔주세요.`,
    );

  const question = questionOf(state);
  change({
    prompt: '',
    error: '',
    messages: [...messages, question],
    chatDocument: undefined,
    chatImages: [],
  });
  const call = async () => {
    try {
      if (state.session) messages = await caughtUp(messages);
      change({ messages: [...messages, question] });
      await confirmPrice(state, { messages, summary: workspace().summary });
      await ask(model, messages, question);
    } catch (error) {
      change((meanwhile) => ({
        error: failureText('응답 실패', error),
        messages,
        prompt: returned(content, meanwhile.prompt),
        chatDocument: meanwhile.chatDocument ?? chatDocument,
        chatImages: [...chatImages, ...meanwhile.chatImages].slice(0, MOST_CHAT_IMAGES),
      }));
    }
  };
  // Of two windows, the second asks when the first has its answer.
  await duringCall(() => (state.session ? inTurn(`chat_${state.session}`, call) : call()), {
    model_id: model.id,
    params: { prompt: content },
  });
}

/** Shows the question of a page that has gone, then its answer. */
export async function resumeChat(prompt: string, job: Promise<GenerationResult>): Promise<void> {
  const { messages } = workspace();
  const question = splitTurns(prompt).at(-1);
  if (question && !messages.some(({ content }) => content === question.content))
    change({ messages: [...messages, question] });
  try {
    await job;
  } catch (error) {
    change((now) => ({ messages, prompt: returned(question?.content ?? '', now.prompt) }));
    throw error;
  }
  change({ messages: await caughtUp(messages) });
}

/** Not during a call, which goes on from the messages that it began with. */
export async function deleteMessagePair(index: number): Promise<void> {
  if (isBusy(workspace())) return;
  if (!(await confirmDialog('이 메시지를 삭제할까요? 질문과 답변이 한 쌍으로 함께 삭제됩니다.'))) return;
  const chat = workspace();
  const left = withoutPair(chat, index);
  const removed = chat.messages.filter((message) => !left.messages.includes(message));
  change({ ...left, cleared: [...chat.cleared, removed] });
  const items = removed.flatMap(({ item }) => (item === undefined ? [] : [[item, true]]));
  writeStored(
    CLEARED_KEY,
    JSON.stringify({ ...readStoredRecord(CLEARED_KEY), ...Object.fromEntries(items) }),
  );
}
