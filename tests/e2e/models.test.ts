import { expect, inject, test } from 'vitest';
import { BOX_OBJ, jobsAt } from '../../desktop/src/blender/testing.ts';
import { findProgram } from '../../tools/chromium.mjs';

test.runIf(findProgram('blender'))(
  'a 3D model comes back from the application scaled and converted',
  async () => {
    const { call, run } = jobsAt(inject('origin'));
    expect((await call('GET', 'status')).body).toMatchObject({ ready: true, source: 'env' });
    const job = await run({ '상자.obj': BOX_OBJ }, { transform: { scale: 2 } });
    expect(job).toMatchObject({ state: 'done', result: { files: ['상자.glb'], stats: { dims: [2, 6, 4] } } });
    expect(String((await job.out()).subarray(0, 4))).toBe('glTF');
  },
);
