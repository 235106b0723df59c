import { expect, test } from 'vitest';
import { formatBytes, formatDuration, formatMbps } from './format.ts';
import {
  bitrateForQuality,
  estimateBytes,
  makeExportSettings,
  resolveOutput,
  resolveOutputSize,
  sanitizeExportName,
} from './settings.ts';

test.for([
  { canvas: [1920, 1080], resolution: '480', size: [854, 480] },
  { canvas: [1920, 1080], resolution: '2160', size: [3840, 2160] },
  { canvas: [1080, 1920], resolution: '720', size: [720, 1280] },
  { canvas: [1921, 1081], resolution: 'original', size: [1922, 1082] },
  { canvas: [0, 0], resolution: '720', size: [0, 0] },
] as const)('$canvas at $resolution is $size', ({ canvas, resolution, size }) => {
  const [width, height] = canvas;
  const output = resolveOutputSize({ canvas: { width, height }, resolution });
  expect([output.width, output.height]).toEqual(size);
});

test('the bitrate follows the quality and the size', () => {
  const full = { width: 1920, height: 1080 };
  expect(bitrateForQuality({ quality: 'high', ...full })).toBe(10_000_000);
  expect(bitrateForQuality({ quality: 'high', width: 1280, height: 720 })).toBe(4_444_444);
  expect(bitrateForQuality({ quality: 'low', width: 16, height: 16 })).toBe(200_000);
  const custom = (customMbps: string) =>
    resolveOutput({ ...makeExportSettings(''), quality: 'custom', customMbps }, full).videoBitrate;
  expect(['250', '12.5', '', 'x', '-1'].map(custom)).toEqual([1e8, 12_500_000, 5e5, 5e5, 5e5]);
});

test('the footer says what to expect', () => {
  const bytes = estimateBytes({ durationSeconds: 65, videoBps: 10_000_000, audioBps: 192_000 });
  expect(formatBytes({ bytes })).toBe('79 MB');
  expect([0, 10, 5e6, 1.57e9].map((size) => formatBytes({ bytes: size }))).toEqual([
    '0 MB',
    '1 KB',
    '4.8 MB',
    '1.46 GB',
  ]);
  expect([4_444_444, 10_000_000].map((bps) => formatMbps({ bps }))).toEqual(['4.4 Mbps', '10 Mbps']);
  expect([-1, 59.4, 65].map((seconds) => formatDuration({ seconds }))).toEqual(['0초', '59초', '1분 5초']);
});

test('a file can carry the name', () => {
  const names = ['  여행: 제주/서울?  ', '///', 'a\tb'].map((name) => sanitizeExportName({ name }));
  expect(names).toEqual(['여행 제주 서울', '내보내기', 'a b']);
});
