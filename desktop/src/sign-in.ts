import { createHash, randomBytes } from 'node:crypto';
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import http, { type ServerResponse } from 'node:http';
import https from 'node:https';
import { join } from 'node:path';
import { AUTH_FINISH, openExternalSafe } from './links.ts';
import type { DesktopRuntime } from './runtime/types.ts';
import { json } from './server/reply.ts';
import { SERVER_ORIGIN } from './settings.ts';

/** The pending sign-in: the proof key of RFC 7636 and when it ends, in milliseconds since the epoch. */
export interface AuthFlow {
  verifier: string;
  exp: number;
}

const AUTH_TTL_MS = 600_000;
const EXCHANGE_IDLE_MS = 20_000;

const isLive = (flow: AuthFlow | null): flow is AuthFlow =>
  flow !== null && Boolean(flow.verifier) && flow.exp > Date.now();

/**
 * Sign-in through the default browser. The proof key stays in this process and, protected, in a file,
 * so that a sign-in still under way in the browser survives a restart of the application.
 */
export function createSignIn({
  userDataPath,
  protection,
  shell,
}: Pick<DesktopRuntime, 'userDataPath' | 'protection' | 'shell'>) {
  const authFlowFile = join(userDataPath, 'auth-flow.json');
  let lastTurn: Promise<unknown> = Promise.resolve();
  const waiting = new Set<ServerResponse>();
  /** The path whose code is being exchanged, or soon will be by a page that it was handed to. */
  let underWay = '';

  /** Whoever reads or writes the record waits for the one before: two quick starts must share one proof key. */
  function inTurn<Result>(use: () => Promise<Result>): Promise<Result> {
    const result = lastTurn.then(use);
    lastTurn = result;
    return result;
  }

  async function readAuthFlow(): Promise<AuthFlow | null> {
    try {
      return JSON.parse(await protection.decrypt(readFileSync(authFlowFile)));
    } catch {
      return null;
    }
  }

  async function writeAuthFlow(flow: AuthFlow | null): Promise<void> {
    try {
      if (flow) writeFileSync(authFlowFile, await protection.encrypt(JSON.stringify(flow)), { mode: 0o600 });
      else rmSync(authFlowFile, { force: true });
    } catch {
      // The sign-in then ends with the notice that it has expired.
    }
  }

  async function renewVerifier(): Promise<string> {
    const pending = await readAuthFlow();
    // Kept while it lives: the user may finish in the tab that an earlier press has opened.
    const verifier = isLive(pending) ? pending.verifier : randomBytes(32).toString('base64url');
    await writeAuthFlow({ verifier, exp: Date.now() + AUTH_TTL_MS });
    return verifier;
  }

  async function authStart(mode: string | null): Promise<void> {
    const verifier = await inTurn(renewVerifier);
    const challenge = createHash('sha256').update(verifier).digest('base64url');
    const query = new URLSearchParams({ challenge, ...(mode === 'signup' && { mode }) });
    openExternalSafe(shell, `${SERVER_ORIGIN}/app-login?${query}`);
  }

  async function authFinish(url: URL, res: ServerResponse): Promise<void> {
    const code = url.searchParams.get('code') ?? '';
    const flow = await inTurn(readAuthFlow);
    if (!flow) {
      // This link has already signed the user in: no notice may cover that.
      res.writeHead(302, { Location: '/studio/' }).end();
      return;
    }
    if (!code || !isLive(flow)) {
      replyNotice(res, '로그인 요청이 만료됐어요 — 앱에서 [브라우저에서 로그인]을 다시 눌러 주세요.');
      return;
    }
    underWay = url.pathname + url.search;
    try {
      const { status, cookies, text } = await exchange(code, flow.verifier);
      if (status === 200 && cookies.length > 0) {
        await inTurn(() => writeAuthFlow(null));
        res.writeHead(302, { Location: '/studio/', 'Set-Cookie': cookies }).end();
      } else {
        // The record stays: a forged link with a wrong code must not end a sign-in under way.
        replyNotice(res, `로그인하지 못했어요 — ${detailOf(text) || `서버 응답 ${status}`}`);
      }
    } catch (error) {
      const { code: reason, message } = error as NodeJS.ErrnoException;
      replyNotice(res, `서버에 연결하지 못했어요 — 네트워크를 확인해 주세요. (${reason ?? message})`);
    } finally {
      underWay = '';
    }
  }

  /** Answers once the browser has come back: the page then goes to the finish address by itself, and stays open. */
  function authReturn(res: ServerResponse): void {
    waiting.add(res);
    res.on('close', () => waiting.delete(res));
  }

  /**
   * Hands the path by which the browser comes back to the pages that wait for it. True when an open window need not load
   * it, and lose its work: also where that link has signed the user in before, or is doing so.
   */
  function takeReturn(path: string): boolean {
    if (!path.startsWith(AUTH_FINISH)) return false;
    if (waiting.size > 0) underWay = path;
    for (const res of waiting) json(res, 200, { path });
    return path === underWay || !existsSync(authFlowFile);
  }

  return { readAuthFlow, authStart, authFinish, authReturn, takeReturn };
}

function exchange(code: string, verifier: string) {
  const body = JSON.stringify({ code, verifier });
  return new Promise<{ status?: number; cookies: string[]; text: string }>((resolve, reject) => {
    const client = SERVER_ORIGIN.startsWith('https:') ? https : http;
    const request = client.request(`${SERVER_ORIGIN}/api/auth/app-exchange`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', 'Content-Length': Buffer.byteLength(body) },
      timeout: EXCHANGE_IDLE_MS,
    });
    request.on('timeout', () => request.destroy(Object.assign(new Error('timeout'), { code: 'ETIMEDOUT' })));
    request.on('error', reject);
    request.on('response', (answer) => {
      const { statusCode: status, headers } = answer;
      answer.toArray().then((chunks) => {
        resolve({ status, cookies: headers['set-cookie'] ?? [], text: Buffer.concat(chunks).toString() });
      }, reject);
    });
    request.end(body);
  });
}

function detailOf(text: string): string {
  try {
    const { detail } = JSON.parse(text);
    return typeof detail === 'string' ? detail : '';
  } catch {
    return '';
  }
}

function replyNotice(res: ServerResponse, message: string): void {
  res.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' });
  res.end(`<!doctype html>
<html lang="ko">
<meta charset="utf-8">
<title>TAVO LABS</title>
<style>
:root { color-scheme: light dark; }
body { min-height: 100vh; margin: 0; padding: 24px; box-sizing: border-box; display: grid; place-content: center; gap: 8px; text-align: center;
  font: 16px/1.6 Pretendard, 'Apple SD Gothic Neo', 'Malgun Gothic', 'Noto Sans KR', NanumGothic, sans-serif; word-break: keep-all; }
p { margin: 0; }
a { color: #6a5cff; font-weight: 700; }
</style>
<p>${message.replace(/[<>&"]/g, '')}</p>
<p><a href="/studio/">앱으로 돌아가기</a></p>
</html>
`);
}
