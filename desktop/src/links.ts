/** Links: the application's own, as they arrive on a command line or from the system, and those that lead out of it. */
import type { SystemShell } from './runtime/types.ts';

export const PROTO = 'tavolabs';

/** The code that ends a sign-in in the browser, of the first `tavolabs://auth?code=…` in the list; else "". */
export function authCode(argv: readonly string[]): string {
  const link = argv.find((text) => text.startsWith(`${PROTO}://auth`)) ?? '';
  return URL.canParse(link) ? (new URL(link).searchParams.get('code') ?? '') : '';
}

export const AUTH_FINISH = '/desktop/auth/finish';
export const authFinishPath = (code: string) => `${AUTH_FINISH}?code=${encodeURIComponent(code)}`;

/** The Studio screen that the first link in the list names; "" when it names none. No link opens any other address. */
export function deepPath(argv: readonly string[]): string {
  const start = `${PROTO}://`;
  const link = argv.find((text) => text.startsWith(start)) ?? '';
  const path = `/${link
    .slice(start.length)
    .replace(/[?#].*$/s, '')
    .replace(/\/+$/, '')}`;
  return /^\/studio(\/[a-z0-9-]{1,32})?$/.test(path) ? `${path}/` : '';
}

/** Where the links in the list lead; a sign-in goes before a screen. */
export function linkPath(argv: readonly string[]): string {
  const code = authCode(argv);
  return code ? authFinishPath(code) : deepPath(argv);
}

/** Hands an address to the system, unless it could open a file or run a program here. */
export function openExternalSafe(shell: SystemShell, url: string): void {
  const isSafe = URL.canParse(url) && ['http:', 'https:', 'mailto:'].includes(new URL(url).protocol);
  if (isSafe) shell.openExternal(url);
}
