import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    reporters: ['default', './tests/counts.ts'],
    projects: [
      {
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts', 'platform/**/*.test.ts', 'tests/unit/**/*.test.ts'],
          isolate: false,
          testTimeout: 20_000, // some play whole days, also on a machine that does something else
        },
      },
      {
        test: {
          name: 'browser',
          include: ['tests/browser/**/*.test.ts'],
          globalSetup: './tests/browser/setup.ts',
          testTimeout: 30_000,
        },
      },
      {
        test: {
          name: 'bench',
          include: ['src/**/*.bench.ts'],
          globalSetup: './tests/browser/setup.ts',
          testTimeout: 300_000,
          fileParallelism: false,
        },
      },
    ],
  },
})
