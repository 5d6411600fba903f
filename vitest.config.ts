import { defineConfig } from 'vitest/config'

/** A machine that does something else may stop a browser for seconds; what is wrong fails each time. */
const retry = process.env.CI ? 2 : 0

export default defineConfig({
  test: {
    reporters: ['default', './tests/counts.ts'],
    projects: [
      {
        test: {
          name: 'tests',
          include: ['{src,platform,tests}/**/*.test.ts'],
          isolate: false,
          css: { include: [/accent\.css/] }, // The service's own pages take it as text.
          // A test's page lives for seconds: making its code faster would cost more than it saves.
          env: { CHROMIUM_FLAGS: '--js-flags=--liftoff-only,--no-maglev,--no-turbofan' },
          retry,
          globalSetup: './tests/browser/setup.ts',
          // These end what hangs, however slow the machine is.
          testTimeout: 600_000,
          hookTimeout: 600_000,
          expect: { poll: { timeout: 120_000 } },
        },
      },
      {
        test: {
          name: 'bench',
          env: { MESA_SHADER_CACHE_DISABLE: 'true' }, // A first frame compiles its shaders, as on a new device.
          include: ['src/**/*.bench.ts'],
          globalSetup: './tests/browser/setup.ts',
          testTimeout: 300_000,
          hookTimeout: 300_000,
          fileParallelism: false,
        },
      },
    ],
  },
})
