import { mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { fakeDesktop } from '../../testing.ts';
import { registerScheme } from './scheme.ts';

test('a link starts the application under the same settings, and no secret is written down', () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavo-'));
  vi.stubEnv('PATH', fakeDesktop().path);
  vi.stubEnv('XDG_DATA_HOME', folder);
  vi.stubEnv('TAVO_CHROMIUM_FLAGS', '--first=$1\n--second=50%');
  vi.stubEnv('TAVO_SIGNUP_CODE', 'secret');
  registerScheme('tavolabs');
  const entry = readFileSync(join(folder, 'applications/tavo-labs.desktop'), 'utf8');
  expect(entry).toMatch(/^Exec="env" .*"TAVO_CHROMIUM_FLAGS=--first=\\\\\$1\\n--second=50%%" .* %u$/m);
  expect(entry).not.toContain('secret');
});
