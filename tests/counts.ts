import type { Reporter, TestModule } from 'vitest/node'

/**
 * Closes a run with the line that CI counts: "tests: N passed, N failed, N skipped". Above it stand the tests
 * that passed at a later try only: each may be a fault that comes and goes.
 */
export default class Counts implements Reporter {
  onTestRunEnd(modules: readonly TestModule[], errors: readonly unknown[]) {
    const count = { passed: 0, failed: errors.length, skipped: 0, pending: 0 }
    for (const module of modules) {
      count.failed += module.errors().length
      for (const test of module.children.allTests()) {
        count[test.result().state] += 1
        const { flaky = false, retryCount = 0 } = test.diagnostic() ?? {}
        if (flaky)
          console.log(`passed at try ${retryCount + 1} only: ${module.moduleId} > ${test.fullName}`)
      }
    }
    const skipped = count.skipped + count.pending
    console.log(`tests: ${count.passed} passed, ${count.failed} failed, ${skipped} skipped`)
  }
}
