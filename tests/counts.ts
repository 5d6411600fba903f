import type { Reporter, TestModule } from 'vitest/node'

/** Closes a run with the line that CI counts: "tests: N passed, N failed, N skipped". */
export default class Counts implements Reporter {
  onTestRunEnd(modules: readonly TestModule[], errors: readonly unknown[]) {
    const count = { passed: 0, failed: errors.length, skipped: 0, pending: 0 }
    for (const module of modules) {
      count.failed += module.errors().length
      for (const test of module.children.allTests()) count[test.result().state] += 1
    }
    const skipped = count.skipped + count.pending
    console.log(`tests: ${count.passed} passed, ${count.failed} failed, ${skipped} skipped`)
  }
}
