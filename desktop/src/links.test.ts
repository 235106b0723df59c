import { expect, test } from 'vitest';
import { authCode, authFinishPath, linkPath, openExternalSafe } from './links.ts';

test.each([
  ['tavolabs://studio', '/studio/'],
  ['tavolabs://studio/', '/studio/'],
  ['tavolabs://studio/edit-image?x=1#top', '/studio/edit-image/'],
  ['tavolabs://auth?code=a%2Bb', '/desktop/auth/finish?code=a%2Bb'],
  ['tavolabs://auth', ''],
  ['tavolabs://studio/a/b', ''],
  ['tavolabs://Studio', ''],
  ['tavolabs://studio/Edit', ''],
  [`tavolabs://studio/${'a'.repeat(33)}`, ''],
  ['tavolabs://studio/a\n/../../desktop', ''],
  ['https://studio', ''],
])('%s leads to "%s"', (link, path) => {
  expect(linkPath(['node', 'main.js', link])).toBe(path);
});

test('a code keeps its signs on the way from the link to the service', () => {
  const code = 'a+b/c=&d e';
  const path = authFinishPath(authCode([`tavolabs://auth?code=${encodeURIComponent(code)}`]));
  expect(new URL(path, 'http://127.0.0.1').searchParams.get('code')).toBe(code);
});

test('only addresses that open nothing on this machine are handed to the system', () => {
  const opened: string[] = [];
  const shell = { openExternal: (url: string) => void opened.push(url), showItemInFolder() {} };
  const safe = ['http://a.test/', 'https://a.test/', 'mailto:a@b.test'];
  for (const url of [...safe, 'file:///etc/passwd', 'javascript:1', 'smb://host/x', 'C:\\a.exe', '']) {
    openExternalSafe(shell, url);
  }
  expect(opened).toEqual(safe);
});
