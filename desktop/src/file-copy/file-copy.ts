import { randomBytes } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { addAbortSignal, type Readable } from 'node:stream';
import type { DesktopRuntime } from '../runtime/types.ts';
import { json, Refusal, replyFailure } from '../server/reply.ts';
import { LOCAL_ORIGIN } from '../settings.ts';
import { FORBIDDEN_IN_NAMES, LONGEST_NAME, sweepOld, writeWhole } from '../system/files.ts';
import type { Run } from '../system/programs.ts';
import { copyDeniedByDns, copyDeniedReason } from './addresses.ts';
import { PUT_FILE } from './clipboard-formats.ts';

/** The clipboard holds only the path, so a copied file stays here until a later copy sweeps it away. */
const COPY_DIR = join(tmpdir(), 'tavo-labs-copy');
const COPY_MAX = 512 * 1024 ** 2;
const MOST_REQUESTS = 5;
const WIN_RESERVED = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\.|$)/i;

interface FileCopyParts extends Pick<DesktopRuntime, 'fetch' | 'clipboard'> {
  platform: NodeJS.Platform;
  run: Run;
}

export function safeFileName(name: string, fallback: string): string {
  // Blanks go before dots: the other way round, " .." would come back as the parent folder.
  const safe = name.replace(FORBIDDEN_IN_NAMES, '').trim().replace(/^\.+/, '').slice(0, LONGEST_NAME);
  return WIN_RESERVED.test(safe) ? `_${safe}` : safe || fallback;
}

/** Downloads the file that the request names and puts it on the system's clipboard as a file. */
export async function copyFileToClipboard(
  parts: FileCopyParts,
  url: URL,
  res: ServerResponse,
): Promise<void> {
  const pageLeft = new AbortController();
  res.on('close', () => pageLeft.abort());
  try {
    json(res, 200, { ok: true, name: await copy(parts, url.searchParams, pageLeft.signal) });
  } catch (error) {
    replyFailure(res, error);
  }
}

async function copy(parts: FileCopyParts, query: URLSearchParams, signal: AbortSignal): Promise<string> {
  const given = query.get('url') ?? '';
  if (!URL.canParse(given, LOCAL_ORIGIN)) throw new Refusal(400, '주소가 올바르지 않습니다.');
  const address = new URL(given, LOCAL_ORIGIN);
  refuseIf(copyDeniedReason(address));
  const putFile = PUT_FILE[parts.platform];
  if (!putFile) throw new Refusal(501, '이 운영체제에서는 파일로 복사할 수 없습니다.');

  const name = safeFileName(query.get('name') || (address.pathname.split('/').at(-1) ?? ''), 'tavo-file');
  const folder = join(COPY_DIR, randomBytes(4).toString('hex'));
  const body = await open(parts.fetch, address);
  try {
    // Heard again by whoever reads the body; until then it must not end the process.
    addAbortSignal(signal, body).on('error', () => {});
    sweepOld(COPY_DIR);
    await mkdir(folder, { recursive: true });
    await writeWhole(body, join(folder, name), demandSmall);
  } finally {
    body.destroy();
  }
  await putFile(join(folder, name), parts.clipboard, parts.run);
  return name;
}

/** The body at the end of an address's redirects, each of which must be allowed before it is asked. */
async function open(fetch: DesktopRuntime['fetch'], address: URL, requests = 0): Promise<Readable> {
  if (requests === MOST_REQUESTS) throw new Refusal(502, '주소가 너무 여러 번 돌아갑니다.');
  refuseIf(copyDeniedReason(address) || (await copyDeniedByDns(address)));
  const { status, headers, body } = await fetch(address.href);
  const isFile = status >= 200 && status < 300;
  const size = Number(headers['content-length']) || 0;
  if (isFile && size <= COPY_MAX) return body;

  body.destroy();
  if (isFile) demandSmall(size);
  const location = status >= 300 && status < 400 && headers.location;
  if (!location) throw new Refusal(502, `파일을 받지 못했습니다 (${status})`);
  if (!URL.canParse(location, address)) throw new Refusal(502, '파일을 받지 못했습니다.');
  return open(fetch, new URL(location, address), requests + 1);
}

function refuseIf(reason: string): void {
  if (reason) throw new Refusal(400, reason);
}

function demandSmall(bytes: number): void {
  if (bytes > COPY_MAX) throw new Refusal(413, '파일이 너무 큽니다.');
}
