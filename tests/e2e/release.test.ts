import { join } from 'node:path';
import { expect, test } from 'vitest';
import { filesBelow } from '../../desktop/src/release/editor-web-guard.ts';
import { openWorkshop } from '../../desktop/src/release/testing.ts';
import { runsScripts } from '../../desktop/src/testing.ts';

test.runIf(runsScripts)('our own editor is assembled, published and served', async () => {
  const { tool, root } = await openWorkshop('desktop/out');
  const assembled = await tool('assemble', [], { FRAMORA_DIR: '.' });
  expect(assembled).toEqual({ code: 0, said: expect.stringContaining('보강 있음') });
  const published = await tool('publish-editor-web', ['--host', 'maker@server']);
  expect(published).toEqual({ code: 0, said: expect.stringContaining('에서 새 판 확인') });
  expect(filesBelow(join(root, 'releases')).filter((path) => path.endsWith('.map'))).toEqual([]);
});
