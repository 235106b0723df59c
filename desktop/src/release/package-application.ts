/** `npm run package` packs the application as it was assembled. The packer takes all further options. */
import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { STAMP } from '../../../tools/lay-editor.mjs';

// From the built tool, in desktop/out.
const desktop = join(import.meta.dirname, '..');
/** The build has put it here as it has into the shell, which may have been long ago. */
const service = process.env.TAVO_PUBLIC_SERVER ?? '';

if (!/^https?:\/\/./i.test(service))
  stop('빌드된 앱에 서비스 주소(https://…)가 없다 — TAVO_PUBLIC_SERVER 를 지정하고');
if (!existsSync(join(desktop, 'resources', STAMP))) stop('조립 기록이 없다 —');
if (!process.env.TAVO_UPDATE_URL)
  console.warn('TAVO_UPDATE_URL 이 없다 — 이 설치본은 스스로 업데이트하지 못한다');

const packer = createRequire(import.meta.url).resolve('electron-builder/cli.js');
const { status } = spawnSync(process.execPath, [packer, ...process.argv.slice(2)], {
  cwd: desktop,
  stdio: 'inherit',
});
process.exitCode = status ?? 1;

function stop(reason: string): never {
  console.error(`포장 중단: ${reason} npm run assemble 로 다시 조립하세요`);
  process.exit(1);
}
