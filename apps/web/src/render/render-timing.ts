/**
 * Measures the steps of each render while the page-global `__renderPerf` is true, and prints a summary every 60 frames.
 * Switched off, each call costs one test.
 */
declare global {
  var __renderPerf: unknown;
}

const FRAMES_PER_SUMMARY = 60;

interface SpanSummary {
  readonly span: string;
  readonly count: number;
  readonly meanMs: number;
  readonly p50Ms: number;
  readonly p95Ms: number;
  readonly maxMs: number;
}

interface CounterSummary {
  readonly counter: string;
  readonly perFrame: number;
  readonly total: number;
  readonly frames: number;
}

const spans = new Map<string, number[]>();
let frameCounters = new Map<string, number>();
const totals = new Map<string, { total: number; frames: number }>();
let closedFrames = 0;

export const isRenderPerfEnabled = (): boolean => globalThis.__renderPerf === true;

function record(name: string, durationMs: number): void {
  const samples = spans.get(name);
  if (samples) samples.push(durationMs);
  else spans.set(name, [durationMs]);
}

export function measureSpanSync<Result>({ name, fn }: { name: string; fn: () => Result }): Result {
  if (!isRenderPerfEnabled()) return fn();
  const start = performance.now();
  try {
    return fn();
  } finally {
    record(name, performance.now() - start);
  }
}

export async function measureSpanAsync<Result>({
  name,
  fn,
}: {
  name: string;
  fn: () => Promise<Result>;
}): Promise<Result> {
  if (!isRenderPerfEnabled()) return fn();
  const start = performance.now();
  try {
    return await fn();
  } finally {
    record(name, performance.now() - start);
  }
}

export function incrementCounter({ name, by = 1 }: { name: string; by?: number }): void {
  if (isRenderPerfEnabled()) frameCounters.set(name, (frameCounters.get(name) ?? 0) + by);
}

export function recordWasmFrameProfile(
  profile: readonly { readonly name: string; readonly durationMs: number }[],
): void {
  if (!isRenderPerfEnabled()) return;
  for (const { name, durationMs } of profile) record(name, durationMs);
}

const round = (value: number) => Math.round(value * 100) / 100;

function summarizeSpan([span, samples]: [string, number[]]): SpanSummary {
  const sorted = samples.toSorted((a, b) => a - b);
  const count = sorted.length;
  const quantile = (share: number) => round(sorted[Math.min(count - 1, Math.floor(count * share))] ?? 0);
  return {
    span,
    count,
    meanMs: round(sorted.reduce((sum, value) => sum + value, 0) / count),
    p50Ms: quantile(0.5),
    p95Ms: quantile(0.95),
    maxMs: quantile(1),
  };
}

/** What was measured since the last summary. */
export function summarizeRenderPerf(): { spans: SpanSummary[]; counters: CounterSummary[] } {
  return {
    spans: [...spans].map(summarizeSpan).sort((a, b) => b.meanMs - a.meanMs),
    counters: [...totals]
      .map(([counter, { total, frames }]) => ({
        counter,
        perFrame: round(total / Math.max(1, frames)),
        total,
        frames,
      }))
      .sort((a, b) => b.perFrame - a.perFrame),
  };
}

/** Closes one frame; every 60th prints the summary and begins anew. */
export function onRenderPerfFrameComplete(): void {
  if (!isRenderPerfEnabled()) return;
  for (const [name, amount] of frameCounters) {
    const { total, frames } = totals.get(name) ?? { total: 0, frames: 0 };
    totals.set(name, { total: total + amount, frames: frames + 1 });
  }
  frameCounters = new Map();
  closedFrames++;
  if (closedFrames < FRAMES_PER_SUMMARY) return;
  const summary = summarizeRenderPerf();
  console.table(summary.spans);
  console.table(summary.counters);
  spans.clear();
  totals.clear();
  closedFrames = 0;
}
