import { vi } from 'vitest';

/** Waits until a check passes. By itself the tool would give up after a second, which a busy machine may take. */
export const waitFor = <Result>(check: () => Result | Promise<Result>): Promise<Result> =>
  vi.waitFor(check, { timeout: 60_000 });
