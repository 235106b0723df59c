import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { join } from 'node:path';
import { json as readJson } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';

const RETRY_MS = 50;

/**
 * Whether this process is the one instance of `folder`; if not, the one that is has got `argv`. The lock is a socket name
 * that the kernel frees with its process, so no crash leaves one behind. Arguments come in through a socket file, which
 * only the owner of the lock replaces, in a folder that only this user can read.
 */
export async function becomeSingleInstance(
  folder: string,
  argv: readonly string[],
  startedAgain: (argv: string[]) => void,
): Promise<boolean> {
  const name = createHash('sha256').update(`${process.getuid?.()} ${folder}`).digest('hex').slice(0, 32);
  const door = join(folder, 'instance');
  for (;;) {
    const lock = await listen(
      createServer((socket) => socket.destroy()),
      `\0tavo-labs-${name}`,
    );
    if (lock) {
      rmSync(door, { force: true });
      const server = createServer({ allowHalfOpen: true }, async (socket) => {
        socket.on('error', () => {});
        const args = await readJson(socket).catch(() => undefined);
        socket.end('ok');
        if (Array.isArray(args)) startedAgain(args.map(String));
      });
      await listen(server, door);
      return true;
    }
    if (await handOver(door, argv)) return false;
    await wait(RETRY_MS); // the owner is just starting or ending
  }
}

function listen(server: Server, path: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    server.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(false);
      else reject(error);
    });
    server.listen(path, () => resolve(true));
  });
}

function handOver(door: string, argv: readonly string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(door, () => socket.end(JSON.stringify(argv)));
    socket.on('data', () => resolve(true));
    socket.on('error', () => resolve(false));
    socket.on('close', () => resolve(false));
  });
}
