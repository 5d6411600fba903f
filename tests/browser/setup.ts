import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { buildPages } from '../../platform/server/build.ts'

declare module 'vitest' {
  interface ProvidedContext {
    pages: { web: string; phone: string }
  }
}

/** Builds the pages of both settings, once for all browser tests. */
export default async function setup(project: TestProject) {
  // A folder of its own: another run of the tests in this checkout must not rebuild these pages.
  const folder = mkdtempSync(join(tmpdir(), 'pages-'))
  project.provide('pages', await buildPages(folder))
  return () => rmSync(folder, { recursive: true })
}
