import { createWriteStream, readdirSync, rmSync, statSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';

const DAY_MS = 86_400_000;

/** Streams bytes into a file and tells how many they were. `onChunk` may stop it by throwing; a cut file never stays. */
export async function writeWhole(
  source: AsyncIterable<Buffer>,
  path: string,
  onChunk: (total: number, chunk: Buffer) => void,
): Promise<number> {
  let total = 0;
  async function* counted() {
    for await (const chunk of source) {
      total += chunk.length;
      onChunk(total, chunk);
      yield chunk;
    }
  }
  const file = createWriteStream(path);
  const closed = new Promise<void>((resolve) => file.on('close', resolve));
  try {
    await pipeline(counted, file);
    return total;
  } catch (error) {
    // Until then it may not even exist, and Windows would not let it go.
    await closed;
    await rm(path, { force: true }).catch(() => {});
    throw error;
  }
}

/** Removes what has lain in a folder for more than a day. */
export function sweepOld(folder: string): void {
  const ignoringErrors = (step: () => void) => {
    try {
      step();
    } catch {
      // Missing, or in use: the next sweep tries again.
    }
  };
  ignoringErrors(() => {
    for (const name of readdirSync(folder)) {
      const path = join(folder, name);
      ignoringErrors(() => {
        if (Date.now() - statSync(path).mtimeMs > DAY_MS) rmSync(path, { recursive: true, force: true });
      });
    }
  });
}

/** What Windows takes in no file name. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are what it looks for
export const FORBIDDEN_IN_NAMES = /[\\/:*?"<>|\u0000-\u001f]/g;
export const LONGEST_NAME = 120;
