import { afterEach, expect, test, vi } from 'vitest';
import {
  incrementCounter,
  measureSpanSync,
  onRenderPerfFrameComplete,
  recordWasmFrameProfile,
  summarizeRenderPerf,
} from './render-timing.ts';

afterEach(() => {
  globalThis.__renderPerf = undefined;
  vi.restoreAllMocks();
});

test('nothing is recorded unless the switch is exactly true', () => {
  globalThis.__renderPerf = 'true';
  expect(measureSpanSync({ name: 'resolve', fn: () => 7 })).toBe(7);
  incrementCounter({ name: 'frameItems' });
  onRenderPerfFrameComplete();
  expect(summarizeRenderPerf()).toEqual({ spans: [], counters: [] });
});

test('sixty frames are summed up, printed and forgotten', () => {
  const print = vi.spyOn(console, 'table').mockImplementation(() => {});
  globalThis.__renderPerf = true;
  recordWasmFrameProfile([4, 2, 1, 3].map((durationMs) => ({ name: 'composite', durationMs })));
  for (let frame = 0; frame < 60; frame++) {
    if (frame < 3) incrementCounter({ name: 'textureUpload', by: 2 });
    onRenderPerfFrameComplete();
  }
  expect(print.mock.calls).toEqual([
    [[{ span: 'composite', count: 4, meanMs: 2.5, p50Ms: 3, p95Ms: 4, maxMs: 4 }]],
    [[{ counter: 'textureUpload', perFrame: 2, total: 6, frames: 3 }]],
  ]);
  expect(summarizeRenderPerf()).toEqual({ spans: [], counters: [] });
});

test('a step that fails is measured and fails all the same', () => {
  globalThis.__renderPerf = true;
  const fail = () => {
    throw new Error('no');
  };
  expect(() => measureSpanSync({ name: 'resolve', fn: fail })).toThrow('no');
  expect(summarizeRenderPerf().spans).toMatchObject([{ span: 'resolve', count: 1 }]);
});
