import { formatNumberForDisplay } from '../lib/numbers.ts';

/** Never offered to a new file: projects must still be saved when the media have filled the disk. */
export const STORAGE_RESERVE_BYTES = 50 * 1024 * 1024;

/** Bytes; null where the browser gives no estimate. */
export interface StorageQuotaStatus {
  readonly quotaBytes: number | null;
  readonly usageBytes: number | null;
  readonly headroomBytes: number | null;
  readonly availableBytes: number | null;
}

export interface StorageCapacityCheck {
  readonly canStore: boolean;
  readonly reason: 'estimate-unavailable' | 'insufficient-space' | 'enough-space';
  readonly availableBytes: number | null;
}

export class StorageQuotaExceededError extends Error {
  override readonly name = 'StorageQuotaExceededError';
  readonly requiredBytes: number;

  constructor({ requiredBytes, cause }: { requiredBytes: number; cause?: unknown }) {
    super(`Not enough browser storage to save a ${formatStorageBytes({ bytes: requiredBytes })} file.`, {
      cause,
    });
    this.requiredBytes = requiredBytes;
  }
}

const byteCount = (value: number | undefined): number | null =>
  value !== undefined && Number.isFinite(value) && value >= 0 ? value : null;

/** The desktop application knows the disk. Infinite elsewhere. */
export async function readFreeDiskBytes(): Promise<number> {
  if (globalThis.location?.hostname !== '127.0.0.1') return Number.POSITIVE_INFINITY;
  const answer = await fetch('/desktop/free-space', { cache: 'no-store' })
    .then((response) => response.json())
    .catch(() => null);
  return byteCount(answer?.freeBytes) ?? Number.POSITIVE_INFINITY;
}

export async function readStorageQuotaStatus(): Promise<StorageQuotaStatus> {
  const estimate = await globalThis.navigator?.storage?.estimate?.();
  const quotaBytes = byteCount(estimate?.quota);
  const usageBytes = byteCount(estimate?.usage);
  const freeBytes = await readFreeDiskBytes();
  // Chromium offers every page 10 GB, whatever the disk has.
  const offeredBytes =
    quotaBytes === null || usageBytes === null ? null : Math.max(quotaBytes - usageBytes, 0);
  const headroomBytes = Number.isFinite(freeBytes) ? freeBytes : offeredBytes;
  const availableBytes = headroomBytes === null ? null : Math.max(headroomBytes - STORAGE_RESERVE_BYTES, 0);
  return { quotaBytes, usageBytes, headroomBytes, availableBytes };
}

export function evaluateStorageCapacity(input: {
  requiredBytes: number;
  quotaStatus: Pick<StorageQuotaStatus, 'availableBytes'>;
}): StorageCapacityCheck {
  const { availableBytes } = input.quotaStatus;
  if (availableBytes === null) return { canStore: true, reason: 'estimate-unavailable', availableBytes };
  const canStore = input.requiredBytes <= availableBytes;
  return { canStore, reason: canStore ? 'enough-space' : 'insufficient-space', availableBytes };
}

export const isStorageQuotaExceededError = ({ error }: { error: unknown }): boolean =>
  error instanceof Error &&
  (['StorageQuotaExceededError', 'QuotaExceededError', 'NS_ERROR_DOM_QUOTA_REACHED'].includes(error.name) ||
    /quota/i.test(error.message));

const UNITS = ['B', 'KB', 'MB', 'GB', 'TB'] as const;

export function formatStorageBytes({ bytes }: { bytes: number }): string {
  if (!Number.isFinite(bytes) || bytes <= 0) return '0 B';
  let value = bytes;
  let unit = 0;
  for (; value >= 1024 && unit < UNITS.length - 1; unit++) value /= 1024;
  const fractionDigits = value >= 10 || unit === 0 ? 0 : 1;
  return `${formatNumberForDisplay({ value, fractionDigits })} ${UNITS[unit]}`;
}
