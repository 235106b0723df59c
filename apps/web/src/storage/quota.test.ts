import { expect, test, vi } from 'vitest';
import {
  evaluateStorageCapacity,
  formatStorageBytes,
  isStorageQuotaExceededError,
  readStorageQuotaStatus,
  StorageQuotaExceededError,
} from './quota.ts';

test.each([
  [{ quota: 60_000_000, usage: 0 }, 7_571_200, 'enough-space'],
  [{ quota: 60_000_000, usage: 0 }, 7_571_201, 'insufficient-space'],
  [{ quota: 100, usage: 200 }, 1, 'insufficient-space'],
  [{ quota: Number.NaN, usage: 0 }, 1e12, 'estimate-unavailable'],
  [undefined, 1e12, 'estimate-unavailable'],
])('of %o, %d bytes: %s', async (estimate, requiredBytes, reason) => {
  vi.stubGlobal('navigator', { storage: estimate && { estimate: async () => estimate } });
  const quotaStatus = await readStorageQuotaStatus();
  vi.unstubAllGlobals();
  const canStore = reason !== 'insufficient-space';
  expect(evaluateStorageCapacity({ requiredBytes, quotaStatus })).toMatchObject({ canStore, reason });
});

test.each([
  [500, '500 B'],
  [1024, '1.0 KB'],
  [1536, '1.5 KB'],
  [10 * 1024, '10 KB'],
  [1_048_575, '1024 KB'],
  [52_428_800, '50 MB'],
  [1.5 * 1024 ** 3, '1.5 GB'],
  [5000 * 1024 ** 4, '5000 TB'],
  [0, '0 B'],
  [-5, '0 B'],
  [Number.POSITIVE_INFINITY, '0 B'],
])('%d bytes read %s', (bytes, text) => expect(formatStorageBytes({ bytes })).toBe(text));

test.each([
  [new StorageQuotaExceededError({ requiredBytes: 1 }), true],
  [new DOMException('', 'QuotaExceededError'), true],
  [new Error('QUOTA reached'), true],
  [new Error('other'), false],
  ['quota', false],
])('%o is a quota error: %o', (error, expected) =>
  expect(isStorageQuotaExceededError({ error })).toBe(expected),
);

test.each([60_000_000, 60_000_000_000])(
  'in the desktop application, %d free bytes on the disk count, not what the browser says',
  async (freeBytes) => {
    vi.stubGlobal('navigator', { storage: { estimate: async () => ({ quota: 1e10, usage: 0 }) } });
    vi.stubGlobal('location', { hostname: '127.0.0.1' });
    vi.stubGlobal('fetch', async () => Response.json({ freeBytes }));
    const { availableBytes } = await readStorageQuotaStatus();
    vi.unstubAllGlobals();
    expect(availableBytes).toBe(freeBytes - 52_428_800);
  },
);

test('the message names the size', () =>
  expect(new StorageQuotaExceededError({ requiredBytes: 3 * 1024 ** 2 }).message).toBe(
    'Not enough browser storage to save a 3.0 MB file.',
  ));
