/*
 * Checks that `runProgram` kills a program whose folder has outgrown the space limit.
 */
import { truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { withPrograms } from '../../testing/media.ts';
import { scratchFolder } from '../../testing/service.ts';
import { runProgram } from './programs.ts';

withPrograms('a program is stopped before it fills the disk', async () => {
  const folder = scratchFolder();
  writeFileSync(join(folder, 'out.wav'), '');
  // One byte over 1 GiB; extending the file sets its size without writing that much data.
  truncateSync(join(folder, 'out.wav'), 1024 ** 3 + 1);
  // Endless sound at real-time speed, so only the space check can end it with a 413; the 30-second
  // abort would give 503.
  const endless = '-nostdin -re -f lavfi -i sine -f null -'.split(' ');
  await expect(
    runProgram('ffmpeg', endless, { folder, signal: AbortSignal.timeout(30_000) }),
  ).rejects.toMatchObject({ status: 413 });
});
