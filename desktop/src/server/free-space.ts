import { statfs } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { json } from './reply.ts';

/** What is left on the disk that holds the projects. Browsers hide it from pages, and may crash when it runs out. */
export async function replyFreeSpace(folder: string, res: ServerResponse): Promise<void> {
  const disk = await statfs(folder).catch(() => null);
  json(res, 200, { freeBytes: disk && disk.bavail * disk.bsize });
}
