import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import type { TestProject } from 'vitest/node'
import { buildPages } from '../../platform/server/build.ts'
import { findBrowser } from '../../scripts/install.mjs'

declare module 'vitest' {
  interface ProvidedContext {
    browser: string
    pages: { web: string; phone: string }
  }
}

/** Builds the pages of both settings, with one Chromium for all browser tests. */
export default async function setup(project: TestProject) {
  // A folder of its own: another run of the tests in this checkout must not rebuild these pages.
  const folder = mkdtempSync(join(tmpdir(), 'pages-'))
  const [browser, pages] = await Promise.all([
    chromium.launchServer({ executablePath: findBrowser() }),
    buildPages(folder),
  ])
  project.provide('browser', browser.wsEndpoint())
  project.provide('pages', pages)
  return async () => {
    await browser.close()
    rmSync(folder, { recursive: true })
  }
}
