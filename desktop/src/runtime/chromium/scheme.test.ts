import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { findProgram } from '../../../../tools/chromium.mjs';
import { fakeDesktop, newFolder, writeTree } from '../../testing.ts';
import { registerScheme } from './scheme.ts';

let folder = '';
beforeEach(() => {
  folder = newFolder();
  vi.stubEnv('XDG_DATA_HOME', folder);
  return () => vi.unstubAllEnvs();
});

function register(settings: Record<string, string>) {
  const { PATH } = process.env;
  for (const [name, value] of Object.entries(settings)) vi.stubEnv(name, value);
  vi.stubEnv('PATH', fakeDesktop().path);
  registerScheme('tavolabs');
  vi.stubEnv('PATH', PATH);
}

test('a link starts the application under the same settings, and no secret is written down', () => {
  register({ TAVO_CHROMIUM_FLAGS: '--first=$1\n--second=50%', TAVO_SIGNUP_CODE: 'secret' });
  const entry = readFileSync(join(folder, 'applications/tavo-labs.desktop'), 'utf8');
  expect(entry).toMatch(/^Exec=env .*"TAVO_CHROMIUM_FLAGS=--first=\\\\\$1\\n--second=50%%" .* %u$/m);
  expect(entry).not.toContain('secret');
});

test.runIf(findProgram('xdg-open'))('a link arrives where xdg-open has no desktop to ask', () => {
  writeTree(folder, {
    'mimeapps.list': '[Default Applications]\nx-scheme-handler/tavolabs=tavo-labs.desktop\n',
    'launch.cjs': `require('fs').writeFileSync(__dirname + '/said', process.env.TAVO_PORT + process.argv[2])`,
  });
  register({ TAVO_LAUNCHER: join(folder, 'launch.cjs'), TAVO_PORT: '50000', TAVO_CHROMIUM_FLAGS: '' });
  const bare = { DISPLAY: ':0', XDG_CURRENT_DESKTOP: 'X-Generic', XDG_CONFIG_HOME: folder, BROWSER: 'false' };
  execFileSync('xdg-open', ['tavolabs://studio/library'], {
    env: { ...process.env, ...bare, TAVO_PORT: '' },
  });
  expect(readFileSync(join(folder, 'said'), 'utf8')).toBe('50000tavolabs://studio/library');
});
