import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { buildPages } from '../../platform/server/build.ts'

declare module 'vitest' {
  interface ProvidedContext {
    /** The address that answers with the folders of the built pages, as soon as there are any. */
    pages: string
  }
}

/**
 * Builds the pages of both settings, once for all tests that ask for them. For browser tests the build begins at once,
 * while they load their own code.
 */
export default async function setup(project: TestProject) {
  // A folder of its own: another run of the tests in this checkout must not rebuild these pages.
  const folder = mkdtempSync(join(tmpdir(), 'pages-'))
  let pages: ReturnType<typeof buildPages> | undefined
  const build = () => {
    pages ??= buildPages(folder)
    return pages
  }
  if (project.vitest.state.getPaths().some((path) => path.includes('tests/browser')))
    build().catch(() => {}) // Whoever asks for the pages is told of a failure.
  const server = createServer((_, response) => {
    build().then(
      (built) => response.end(JSON.stringify(built)),
      (error: Error) => response.writeHead(500).end(error.message),
    )
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  project.provide('pages', `http://127.0.0.1:${(server.address() as AddressInfo).port}`)
  return async () => {
    server.close()
    await Promise.allSettled([pages])
    rmSync(folder, { recursive: true })
  }
}
