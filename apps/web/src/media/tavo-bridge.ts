/** The editor's door to the Studio: the window that may frame it, and the user's library. */
import { readDataUrl } from '../lib/data-url.ts';
import { SIGNED_OUT } from '../lib/host-contract.ts';
import { preferencesStorage } from '../lib/preferences-storage.ts';

/** Both are served from the same local origin; no other window is trusted, wherever the page was opened from. */
export function tavoParentOrigin(): string {
  return window.location.origin;
}

const getHost = (): Window | null => (window.parent === window ? null : window.parent);

export const isFramed = (): boolean => getHost() !== null;

type HostMessage = Readonly<Record<string, unknown>> & { readonly type: unknown };

/** Hears the host's messages until the returned function is called; those of other windows are ignored. */
export function listenToHost(onMessage: (message: HostMessage) => void): () => void {
  const host = getHost();
  if (!host) return () => {};
  const receive = ({ source, origin, data }: MessageEvent<unknown>) => {
    if (source !== host || origin !== tavoParentOrigin()) return;
    if (typeof data === 'object' && data !== null && 'type' in data) onMessage(data as HostMessage);
  };
  window.addEventListener('message', receive);
  return () => window.removeEventListener('message', receive);
}

export function postToHost(message: { type: 'tavo:pick' | 'tavo:result' } & Record<string, unknown>): void {
  getHost()?.postMessage(message, tavoParentOrigin());
}

/** Lets the user choose something of the Studio's library, which then arrives as "tavo:import". */
export const pickFromLibrary = (): void => postToHost({ type: 'tavo:pick' });

/** Whom the Studio has put down as signed in, for all windows of this browser. */
const getUser = () => preferencesStorage.getItem('qd_run_owner');
const openedFor = getUser();

/** In bytes. The service takes 100 MB at once; as text a file grows by a third, and its thumbnail comes on top. */
export const LARGEST_LIBRARY_FILE = 73 * 2 ** 20;

/** The newest item of each file's name before the file was first sent; undefined where the service didn't say. */
const newestBefore = new WeakMap<Blob, number | undefined>();
/** Items that this page has stored: another film may have the same name. */
const ownItems = new Set<number | undefined>();

/**
 * Stores a finished file in the user's library. Fails with a text for the user; the same file may then be sent again,
 * and is not stored twice when only the answer was lost.
 */
export async function saveToTavoLibrary(input: {
  file: Blob;
  name: string;
  thumbnailDataUrl?: string;
}): Promise<void> {
  const { file, name, thumbnailDataUrl } = input;
  if (file.size > LARGEST_LIBRARY_FILE) throw new Error('파일이 너무 커서 라이브러리에 저장할 수 없어요.');
  const newest = await findNewest(name);
  const before = newestBefore.get(file);
  if (before === undefined) newestBefore.set(file, newest);
  else if (newest && newest > before && !ownItems.has(newest)) return;
  const rest = JSON.stringify({ name, thumbnail_data_url: thumbnailDataUrl });
  const data = await encodeBase64(file);
  if (openedFor && getUser() !== openedFor)
    throw new Error('로그인한 계정이 바뀌었어요 — 이 창을 새로 불러와 주세요.');
  const response = await fetch('/api/uploads/editor', {
    method: 'POST',
    credentials: 'include',
    headers: { 'Content-Type': 'application/json' },
    body: new Blob([`{"data_url":"data:${file.type};base64,`, ...data, '",', rest.slice(1)]),
  }).catch((cause: unknown) => {
    throw new Error('서버에 연결하지 못했어요.', { cause });
  });
  if (response.ok) {
    ownItems.add(await findNewest(name));
    return;
  }
  if (response.status === 401) window.top?.postMessage({ type: SIGNED_OUT }, tavoParentOrigin());
  const answer: unknown = await response.json().catch(() => null);
  const detail = typeof answer === 'object' && answer && 'detail' in answer ? answer.detail : null;
  throw new Error(typeof detail === 'string' && detail ? detail : `HTTP ${response.status}`);
}

/** The id of the newest item with this name; 0 when there is none, undefined when that can't be learned. */
async function findNewest(name: string): Promise<number | undefined> {
  const items: unknown = await fetch(`/api/generations?${new URLSearchParams({ q: name })}`)
    .then((response) => response.json())
    .catch(() => null);
  if (!Array.isArray(items)) return undefined;
  return items.find(({ prompt }) => prompt === name)?.id ?? 0;
}

/** Whole groups of three bytes, so that the texts of the slices join into one. */
const SLICE_BYTES = 3 * 2 ** 22;

/** In slices: a long film as one text would end the page. */
async function encodeBase64(blob: Blob): Promise<Blob[]> {
  const slices: Blob[] = [];
  for (let start = 0; start < blob.size; start += SLICE_BYTES) {
    const url = await readDataUrl({ blob: blob.slice(start, start + SLICE_BYTES) });
    slices.push(new Blob([url.slice(url.indexOf(',') + 1)]));
  }
  return slices;
}
