import { defineConfig } from 'vitest/config'

/**
 * They draw rooms without a graphics card, on all cores: more than a few at once, and each frame takes a
 * second, also in the tests beside them.
 */
const drawn = ['scene', 'three-d-*', 'photo-*', 'presentation', 'viewer', 'whole-road'].map(
  (name) => `tests/browser/${name}.test.ts`,
)

/** A machine that does something else may stop a browser for seconds; what is wrong fails each time. */
const retry = process.env.CI ? 2 : 0

/** Records a video in real time, so it needs the machine for itself. */
const recorded = 'tests/browser/viewer-tour.test.ts'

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
          isolate: false,
          retry,
          include: ['tests/browser/**/*.test.ts'],
          exclude: [...drawn, recorded],
          globalSetup: './tests/browser/setup.ts',
          testTimeout: 60_000,
        },
      },
      {
        test: {
          name: 'scene',
          isolate: false,
          retry,
          include: drawn,
          globalSetup: './tests/browser/setup.ts',
          testTimeout: 60_000,
          maxWorkers: 6,
          sequence: { groupOrder: 1 },
        },
      },
      {
        test: {
          name: 'video',
          retry,
          include: [recorded],
          globalSetup: './tests/browser/setup.ts',
          testTimeout: 60_000,
          maxWorkers: 1,
          sequence: { groupOrder: 2 },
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
