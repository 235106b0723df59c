import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { writePreferences } from './preferences.ts';

test.each([
  ['a new profile', null, { translate: { enabled: false } }],
  ['one in use', '{"zoom":2,"profile":{"name":"mine"}}', { zoom: 2, profile: { name: 'mine' } }],
  ['a damaged one', '{"zoom":', { translate: { enabled: false } }],
])('%s keeps the work of the origin when the disk runs low', (_name, before, others) => {
  const profile = mkdtempSync(join(tmpdir(), 'tavo-'));
  onTestFinished(() => rmSync(profile, { recursive: true }));
  const file = join(profile, 'Default', 'Preferences');
  if (before) {
    mkdirSync(join(profile, 'Default'));
    writeFileSync(file, before);
  }
  writePreferences(profile, 'http://127.0.0.1:1');
  const preferences = JSON.parse(readFileSync(file, 'utf8'));
  expect(preferences).toMatchObject(others);
  expect(preferences.profile.content_settings.exceptions.durable_storage).toEqual({
    'http://127.0.0.1:1,*': { setting: 1 },
  });
});
