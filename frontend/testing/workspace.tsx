import { onTestFinished, vi } from 'vitest';
import { GenerationWorkspace } from '../app/gen/gen-page.tsx';
import { useBinding } from '../app/gen/state/binding.ts';
import { useWorkspace } from '../app/gen/state/workspace.ts';
import type { Generation, GenerationJob } from '../lib/api/index.ts';
import { type Answers, serve } from './service.ts';
import { show } from './view.tsx';

interface StartedJob {
  model_id: string;
  session_id: string;
  params: Record<string, unknown>;
  save?: boolean;
}

/** Opens the generation page anew, for a signed-in user, as the host would with that query. */
export function openWorkspace(query: string, answers: Answers) {
  const address = location.href;
  history.replaceState(null, '', `?${query}`);
  useWorkspace.setState(useWorkspace.getInitialState(), true);
  useBinding.setState({ ...useBinding.getInitialState(), seenChats: {} }, true);
  const { asked } = serve({
    'GET /auth/me': () => ({ user_id: 'me', nickname: '', role: 'user' }),
    ...answers,
  });
  const told = vi.spyOn(window.parent, 'postMessage').mockImplementation(() => {});
  const close = show(
    <div style={{ height: innerHeight }}>
      <GenerationWorkspace />
    </div>,
  );
  history.replaceState(null, '', address);
  onTestFinished(() => void vi.restoreAllMocks());
  return {
    asked,
    close,
    jobs: () =>
      asked.filter(([name]) => name === 'POST /generate/jobs').map(([, body]) => body as StartedJob),
    told: () => told.mock.calls.map(([message]) => message),
  };
}

/** Drops files on the page, beside all that would take them. */
export function dropOnPage(...files: File[]): void {
  const dataTransfer = new DataTransfer();
  for (const file of files) dataTransfer.items.add(file);
  document.body.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
}

export const doneJob = (...outputs: string[]): GenerationJob => ({
  job_id: 'j',
  state: 'done',
  outputs,
  generation_id: 1,
});

/** A job that a page which has gone had asked for. */
export function leaveJob(session_id: string, prompt: string, at = Date.now(), job_id = 'left'): void {
  const order = { session_id, params: { prompt }, job_id, owner: 'me', at };
  const key = `qd_order_${job_id}`;
  localStorage.setItem(key, JSON.stringify({ ...order, idempotency_key: job_id }));
  onTestFinished(() => localStorage.removeItem(key));
}

export const libraryItem = (id: number, more?: Partial<Generation>): Generation => ({
  id,
  modality: 'image',
  model_id: 'paint',
  prompt: `그림 ${id}`,
  params: {},
  outputs: [`${location.origin}/tavo-logo.png?${id}`],
  session_id: `s_${id}`,
  folder_id: null,
  workflow_id: '',
  created_at: '',
  ...more,
});

export const queryOf = (path: string) => Object.fromEntries(new URL(path, location.origin).searchParams);

/** The page of a list that a call asks for. */
export function pageOf<Item>(items: readonly Item[], path: string): Item[] {
  const { offset, limit } = queryOf(path);
  return items.slice(Number(offset), Number(offset) + Number(limit));
}
