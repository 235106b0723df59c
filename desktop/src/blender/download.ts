import { createHash } from 'node:crypto';
import { rm } from 'node:fs/promises';
import http, { type IncomingMessage } from 'node:http';
import https from 'node:https';
import { writeWhole } from '../system/files.ts';

const REDIRECTS = [301, 302, 303, 307, 308];
const MOST_REDIRECTS = 5;
const IDLE_LIMIT_MS = 60_000;

/** Downloads a file and checks its SHA-256 in the same pass. Only a whole and right one stays. */
export async function downloadVerify(
  url: string,
  file: string,
  sha256: string,
  onProgress: (received: number) => void,
  idleLimitMs = IDLE_LIMIT_MS,
): Promise<void> {
  const hash = createHash('sha256');
  await writeWhole(await follow(url, idleLimitMs), file, (received, chunk) => {
    hash.update(chunk);
    onProgress(received);
  });
  const digest = hash.digest('hex');
  if (digest === sha256) return;
  await rm(file, { force: true });
  throw new Error(`받은 파일의 체크섬이 다릅니다 — 다운로드가 손상됐어요 (${digest.slice(0, 12)}…)`);
}

async function follow(url: string, idleLimitMs: number, redirects = 0): Promise<IncomingMessage> {
  if (redirects > MOST_REDIRECTS) throw new Error('리다이렉트가 너무 많습니다');
  const answer = await get(url, idleLimitMs);
  const { statusCode = 0, headers } = answer;
  if (statusCode === 200) return answer;
  answer.destroy();
  if (!REDIRECTS.includes(statusCode) || !headers.location)
    throw new Error(`Blender 를 받지 못했습니다 (HTTP ${statusCode})`);
  return follow(new URL(headers.location, url).href, idleLimitMs, redirects + 1);
}

function get(url: string, idleLimitMs: number): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    let answer: IncomingMessage | undefined;
    const request = (url.startsWith('https:') ? https : http).get(url, { timeout: idleLimitMs }, (head) => {
      answer = head;
      resolve(head);
    });
    request.on('error', reject);
    request.on('timeout', () =>
      (answer ?? request).destroy(new Error('다운로드가 60초 동안 멈췄습니다 — 네트워크를 확인해 주세요')),
    );
  });
}
