import type { IncomingMessage, ServerResponse } from 'node:http';
import type { AppWindow, Dialogs, SystemShell } from './runtime/types.ts';
import { json } from './server/reply.ts';
import type { serveStatic } from './server/static-files.ts';

/** What the 3D engine reaches of the desktop, handed over with each request. */
export interface ShellServices {
  json: typeof json;
  serveStatic: typeof serveStatic;
  dialog: Dialogs;
  shell: SystemShell;
  getWin(): AppWindow | undefined;
}

/** The 3D engine is not there yet: its addresses say so, and there is nothing to prepare or to stop. */
export function setOpsDir(_folder: string): void {}
export function cleanupOld(): void {}
export function shutdown(): void {}

export function handle(
  _req: IncomingMessage,
  res: ServerResponse,
  _url: URL,
  _services: ShellServices,
): void {
  json(res, 404, { detail: 'not found' });
}
