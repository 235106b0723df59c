import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

const RETRY_MS = 50;
const PATIENCE_MS = 20_000;

/**
 * Whether this process is the one instance of `folder`; if not, the one that is has taken `argv`. The lock is a socket name
 * that the kernel frees with its process, so no crash leaves one behind. Arguments come in through a socket file, which
 * only the owner of the lock replaces, in a folder that only this user can read.
 */
export async function becomeSingleInstance(
  folder: string,
  argv: readonly string[],
  startedAgain: (argv: string[]) => boolean,
): Promise<boolean> {
  const name = createHash('sha256').update(`${process.getuid?.()} ${folder}`).digest('hex').slice(0, 32);
  const door = join(folder, 'instance');
  for (let waited = 0; waited < PATIENCE_MS; waited += RETRY_MS) {
    const lock = await listen(
      createServer((socket) => socket.destroy()),
      `\0tavo-labs-${name}`,
    );
    if (lock) {
      rmSync(door, { force: true });
      const server = createServer({ allowHalfOpen: true }, (socket) => {
        let text = '';
        socket.setEncoding('utf8');
        socket.on('error', () => {}); // the other start has ended meanwhile
        socket.on('data', (part) => {
          text += part;
        });
        socket.on('end', () => {
          let said: string[];
          try {
            said = JSON.parse(text);
          } catch {
            socket.destroy(); // the other start was ended in the middle of its message
            return;
          }
          socket.end(startedAgain(said) ? 'ok' : '');
        });
      });
      await listen(server, door);
      return true;
    }
    if (await handOver(door, argv)) return false;
    await wait(RETRY_MS); // the owner is just starting or ending
  }
  throw new Error('TAVO LABS is already running, but does not answer.');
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
