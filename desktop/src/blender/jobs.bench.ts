/*
 * Measures the engine with a real Blender: first the time of a whole job beside the same script
 * started directly, then memory during a large upload. Both use one engine, started here in the
 * benchmark's own process, so this process's memory includes the server's. Where no Blender is
 * found, both are skipped.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { request } from 'node:http';
import { delimiter, dirname, join } from 'node:path';
import { Readable } from 'node:stream';
import { it } from 'vitest';
import { median, printFigure } from '../../../apps/web/testing/bench.ts';
import { findProgram } from '../../../tools/chromium.mjs';
import { BOX_OBJ, startEngine } from './testing.ts';

const blender = findProgram('blender') ?? '';
const { run, call, create, home, port } = await startEngine({ env: { TAVO_BLENDER_EXE: blender } });

it.runIf(blender)('a job beside the same command by hand', async () => {
  // Sent before the clock starts, so that the cost of a first status request falls into no round.
  await call('GET', 'status');
  const env = { ...process.env, PATH: dirname(blender) + delimiter + process.env.PATH };
  const ours: number[] = [];
  const byHand: number[] = [];
  for (let round = 0; round < 5; round++) {
    const begun = performance.now();
    const { id } = await run({ 'box.obj': BOX_OBJ });
    const between = performance.now();
    // Reads the job.json that the engine has just written, so both runs have the same settings and
    // folders. The script's path is relative to the repository's root, where this must be started.
    const script = [
      '--python',
      'desktop/resources/blender-ops/tavo_ops.py',
      '--',
      join(home, '3d-jobs', id, 'job.json'),
    ];
    execFileSync(blender, ['-b', '--factory-startup', ...script], { env, stdio: 'ignore' });
    ours.push(between - begun);
    byHand.push(performance.now() - between);
  }
  printFigure('A 3D job, from its upload to "done"', median(ours), median(byHand) + 300);
});

it.runIf(blender)('memory while 2 GB are uploaded', async () => {
  const id = await create({});
  // The same buffer is sent 2048 times, so the source itself adds next to nothing to the memory
  // measured.
  const megabyte = Buffer.alloc(1024 ** 2);
  const memory: number[] = [];
  // The pipe asks for blocks as it can send them, so the samples are spread over the upload.
  function* blocks() {
    for (let sent = 0; sent < 2048; sent++) {
      memory.push(process.memoryUsage.rss() / 1024 ** 2);
      yield megabyte;
    }
  }
  const upload = request({
    host: '127.0.0.1',
    port,
    method: 'PUT',
    path: `/desktop/3d/jobs/${id}/files/a.glb`,
  });
  await once(Readable.from(blocks()).pipe(upload), 'response');
  await call('DELETE', `jobs/${id}`);
  // One sample per megabyte: the first 512 cover 0.5 GB, the other 1536 the rest. If the second
  // maximum is close to the first, memory does not grow with the file.
  const [early, late] = [memory.slice(0, 512), memory.slice(512)].map((part) => Math.max(...part).toFixed(0));
  console.log(
    `Memory during the first 0.5 GB of an upload: ${early} MB; during the further 1.5 GB: ${late} MB`,
  );
});
