import type { Reporter, TestModule } from 'vitest/node';

/** Ends the run with one plain line: "12 passed, 0 failed, 1 skipped". */
export default class Counts implements Reporter {
  onTestRunEnd(modules: readonly TestModule[], errors: readonly unknown[]): void {
    const count = { passed: 0, failed: errors.length, skipped: 0, pending: 0 };
    for (const module of modules) {
      const tests = [...module.children.allTests()];
      for (const test of tests) count[test.result().state]++;
      if (module.state() === 'failed' && !tests.some((test) => test.result().state === 'failed'))
        count.failed++;
    }
    const left = count.skipped + count.pending;
    process.on('exit', () =>
      console.log(`${count.passed} passed, ${count.failed} failed${left ? `, ${left} skipped` : ''}`),
    );
  }
}
