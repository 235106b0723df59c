import { expect, test } from 'vitest';
import { acceptedModalities, acceptsFile, formatFileSize, isAddress, pendingName } from './rules.ts';

test.each([
  ['audio/*,video/*', 'A.MP4', '', true],
  ['audio/*,video/*', 'a.mkv', 'video/x-matroska', true],
  ['video/*', 'a.mkv', '', false],
  [' .PDF ,', 'a.pdf', '', true],
  ['.pdf,', 'a.txt', 'application/pdf', false],
])('"%s" given %s of type "%s": %s', (accept, name, type, accepted) => {
  expect(acceptsFile(accept, name, type)).toBe(accepted);
});

test('kinds, sizes and names are read from what is given', () => {
  expect(['audio/*,video/*', '.pdf'].map(acceptedModalities)).toEqual([['video', 'audio'], ['document']]);
  expect([10, 1_048_576, 1_048_577].map(formatFileSize)).toEqual(['1KB', '1024KB', '1.0MB']);
  expect(['/files/%EA%B0%80.png?a=/b', '/100%.png', 'https://a.test/'].map(pendingName)).toEqual([
    '가.png',
    '100%.png',
    '파일',
  ]);
  expect(['/a', 'https://a.test', '//a.test', 'javascript:1'].filter(isAddress)).toEqual([
    '/a',
    'https://a.test',
  ]);
});
