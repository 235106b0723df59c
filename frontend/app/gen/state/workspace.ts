/** All that one frame knows. A frame generates in one tab for its whole life, so nothing here is kept by tab. */
import { create } from 'zustand';
import type { CreditEstimate, Model, ModelControl } from '../../../lib/api/index.ts';
import { uniqueText } from '../../../lib/base/text.ts';
import type { Chat, ChatMessage } from '../../../lib/chat/transcript.ts';
import type { TextAttachment } from '../rules/attachments.ts';
import { hasNews, offeredParams, type Params, takesPrompt, textList } from '../rules/models.ts';
import type { ResultItem, ResultRecord } from '../rules/results.ts';
import type { Tab } from '../rules/tabs.ts';

export interface Workspace extends Chat {
  tab: Tab;
  /** The catalog has come, and what was to be restored. Before, nothing is shown that a late answer could undo. */
  ready: boolean;
  /** Why the page can't be opened. */
  failure: string;
  controls: ModelControl[];
  models: Model[];
  model: Model | undefined;
  params: Params;
  /** `pending` while these are the figures of earlier settings. */
  estimate: (CreditEstimate & { pending?: boolean }) | undefined;

  prompt: string;
  chatDocument: TextAttachment | undefined;
  chatImages: string[];
  mediaText: TextAttachment | undefined;
  /** The `materialOf` the page as it was opened, or last sent something: what is new was prepared by the user since. */
  untouched: Params;

  /** Empty until it is first needed. */
  session: string;
  /** The chat holds what was said up to these items of the library. */
  stored: number[];
  /** What was taken out of the chat since the newest of them. */
  cleared: ChatMessage[][];
  /** Oldest first. */
  results: ResultRecord[];
  /** What the next prompt continues. */
  lastPrompt: string;

  /** How many calls and readings of PDFs are under way. */
  tasks: number;
  /** When the first of them began, in milliseconds. */
  busySince: number;
  jobState: string;
  /** What the running job was asked for. */
  pending: { caption: string; params: Params } | undefined;
  /** The page's one line for errors and notices. */
  error: string;
  /** The error for which another try is offered. */
  retryable: string;

  optionsOpen: boolean;
  viewed: ResultItem | undefined;
  /** Raised to give the prompt box the focus. */
  focusRequests: number;
}

export const useWorkspace = create<Workspace>(() => ({
  tab: 'text',
  ready: false,
  failure: '',
  controls: [],
  models: [],
  model: undefined,
  params: {},
  estimate: undefined,
  prompt: '',
  chatDocument: undefined,
  chatImages: [],
  mediaText: undefined,
  untouched: {},
  session: '',
  stored: [],
  cleared: [],
  messages: [],
  summary: undefined,
  results: [],
  lastPrompt: '',
  tasks: 0,
  busySince: 0,
  jobState: '',
  pending: undefined,
  error: '',
  retryable: '',
  optionsOpen: true,
  viewed: undefined,
  focusRequests: 0,
}));

export const { getState: workspace, setState: change } = useWorkspace;

export const isBusy = ({ tasks }: Workspace) => tasks > 0;

/** What the next job would be made of. */
const materialOf = ({ prompt, chatDocument, chatImages, mediaText, params }: Workspace): Params => ({
  ...params,
  ...{ prompt: prompt.trim(), chatDocument, chatImages, mediaText },
});

export const settle = () => change((state) => ({ untouched: materialOf(state) }));

/** Whether the user has written, attached or chosen something for a job that was not sent. */
export const hasUnsent = (state: Workspace): boolean =>
  state.ready &&
  hasNews(state.untouched, materialOf(state), [
    '',
    undefined,
    ...state.results.flatMap((made) => made.outputs),
  ]);

export function canSubmit({ model, prompt, mediaText, params }: Workspace): boolean {
  return Boolean(model && (takesPrompt(model) ? prompt.trim() || mediaText : params.init_image));
}

export async function whileBusy<Result>(task: () => Promise<Result>): Promise<Result> {
  change(({ tasks }) => ({ tasks: tasks + 1, ...(tasks === 0 && { busySince: Date.now() }) }));
  try {
    return await task();
  } finally {
    change(({ tasks }) => ({ tasks: tasks - 1 }));
  }
}

export const showError = (error: string) => change({ error });

export const setParams = (values: Params | undefined) =>
  change(({ params }) => ({ params: { ...params, ...values } }));

/** Selects a model, with new values for some options; the choices that it doesn't offer go. */
export function selectModel(model: Model | undefined, values?: Params): void {
  change(({ controls, params }) => ({
    model,
    params: offeredParams({ controls, model, params: { ...params, ...values } }),
  }));
}

export const focusPrompt = () => change(({ focusRequests }) => ({ focusRequests: focusRequests + 1 }));

export function ensureSession(): string {
  if (!workspace().session) change({ session: `s_${uniqueText()}` });
  return workspace().session;
}

/** A picture keeps its tag for the life of the page, so that a mention never comes to mean another. */
const tags = new Map<string, string>();

function tagNameFor(url: string): string {
  const tag = tags.get(url) ?? `이미지${tags.size + 1}`;
  tags.set(url, tag);
  return tag;
}

export const referenceTags = (params: Params): string[] => textList(params.ref_images).map(tagNameFor);
