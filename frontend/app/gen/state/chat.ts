import { type Model, studioApi } from '../../../lib/api/index.ts';
import {
  type ChatMessage,
  type ChatSummary,
  foldEnd,
  transcriptPrompt,
} from '../../../lib/chat/transcript.ts';
import { confirmDialog } from '../../../lib/ui/dialogs.ts';
import { MOST_CHAT_IMAGES } from '../rules/attachments.ts';
import { cheapestModel, foldPrompt, withoutPair } from '../rules/chat.ts';
import { accepts } from '../rules/models.ts';
import { returned } from '../rules/prompt.ts';
import { fileUnderRun } from './binding.ts';
import { confirmPrice } from './estimate.ts';
import { duringCall, failureText, runJob } from './job.ts';
import { change, isBusy, showError, workspace } from './workspace.ts';

/** Has the turns that no longer fit summarised. When that fails, the chat goes on without them. */
async function foldOldTurns(messages: readonly ChatMessage[]): Promise<ChatSummary | undefined> {
  const { summary, models } = workspace();
  const upto = foldEnd(messages, summary);
  const folded = messages.slice(summary?.upto, upto);
  const model = cheapestModel(models);
  if (folded.length === 0 || !model) return summary;
  const reply = await studioApi
    .runGeneration(model.id, { prompt: foldPrompt(folded, summary) }, '', '', { save: false })
    .catch(() => undefined);
  const text = reply?.outputs.join('').trim().slice(0, 1200);
  if (text) change({ summary: { text, upto } });
  return workspace().summary;
}

/** With addresses, a transcript can bring its pictures back; one that cannot be uploaded is only counted. */
const uploaded = (sources: readonly string[]) =>
  Promise.all(
    sources.map((source) =>
      source.startsWith('data:') ? studioApi.uploadDataUrl(source).catch(() => source) : source,
    ),
  );

async function ask(model: Model, earlier: readonly ChatMessage[], question: ChatMessage): Promise<void> {
  const images = question.attach;
  const messages = [...earlier, images ? { ...question, attach: await uploaded(images) } : question];
  change({ messages });
  const prompt = transcriptPrompt(messages, await foldOldTurns(messages));
  const { outputs } = await runJob(model.id, { prompt, ...(images && { images }) });
  const content = outputs.join('\n').trim();
  if (!content) throw new Error('응답이 비었습니다.');
  change({ messages: [...messages, { role: 'assistant', content }] });
  await fileUnderRun();
}

/** Sends what is typed and attached as the next turn. */
export async function sendChat(): Promise<void> {
  const state = workspace();
  const { model, messages, prompt, chatDocument, chatImages } = state;
  const content = prompt.trim();
  const withImages = chatImages.length > 0;
  if (!model || isBusy(state) || !(content || chatDocument || withImages)) return;
  if (withImages && !accepts(model, 'images'))
    return showError(
      `첨부한 이미지를 ${model.name} 모델이 받지 못해요 — 이미지를 지우거나 모델을 바꿔주세요.`,
    );

  const question: ChatMessage = {
    role: 'user',
    content,
    ...(chatDocument && { fileName: chatDocument.name, fileText: chatDocument.text }),
    ...(withImages && { attach: chatImages }),
  };
  change({
    prompt: '',
    error: '',
    messages: [...messages, question],
    chatDocument: undefined,
    chatImages: [],
  });
  await duringCall(async () => {
    try {
      await confirmPrice(state);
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
  });
}

/** Not during a call, which goes on from the messages that it began with. */
export async function deleteMessagePair(index: number): Promise<void> {
  if (isBusy(workspace())) return;
  if (await confirmDialog('이 메시지를 삭제할까요? 질문과 답변이 한 쌍으로 함께 삭제됩니다.'))
    change((chat) => withoutPair(chat, index));
}
