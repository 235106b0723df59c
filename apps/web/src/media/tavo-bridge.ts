/** The editor's door to the Studio: the window that may frame it, and the user's library. */
import { readDataUrl } from '../lib/data-url.ts';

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

/** Stores a finished file in the user's library. Fails with a text for the user. */
export async function saveToTavoLibrary(input: {
  buffer: ArrayBuffer;
  mimeType: string;
  name: string;
  thumbnailDataUrl?: string;
}): Promise<unknown> {
  const { buffer, mimeType, name, thumbnailDataUrl } = input;
  const rest = JSON.stringify({ name, thumbnail_data_url: thumbnailDataUrl });
  const data = await encodeBase64(new Blob([buffer]));
  const response = await fetch('/api/uploads/editor', {
    method: 'POST',
    credentials: 'include',
    headers: { 'Content-Type': 'application/json' },
    body: new Blob([`{"data_url":"data:${mimeType};base64,`, ...data, '",', rest.slice(1)]),
  });
  const answer: unknown = await response.json().catch(() => null);
  if (response.ok) return answer;
  const detail = typeof answer === 'object' && answer && 'detail' in answer ? answer.detail : null;
  throw new Error(typeof detail === 'string' && detail ? detail : `HTTP ${response.status}`);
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
