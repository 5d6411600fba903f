import { join } from 'node:path'
import { build } from 'vite'

/** The folders of the built pages, which may not be there yet. */
export const pagesIn = (folder: string) => ({
  web: join(folder, 'web'),
  phone: join(folder, 'phone-shell'),
})

/**
 * Builds the web pages and the phone's pages with the simulated shell into one folder; with `watch`
 * it goes on building after each change of a source file.
 */
export async function buildPages(folder: string, { watch = false } = {}) {
  const pages = pagesIn(folder)
  const buildMode = async (mode: string, outDir: string) => {
    const result = await build({
      mode,
      logLevel: 'warn',
      build: { outDir, emptyOutDir: true, ...(watch && { watch: {} }) },
    })
    if ('on' in result) await firstBuild(result)
  }
  await Promise.all([buildMode('web', pages.web), buildMode('phone-shell', pages.phone)])
  return pages
}

type Watcher = Extract<Awaited<ReturnType<typeof build>>, { on: unknown }>

const firstBuild = (watcher: Watcher) =>
  new Promise<void>((resolve, reject) => {
    watcher.on('event', (event) => {
      if (event.code === 'END') resolve()
      if (event.code === 'ERROR') reject(event.error)
    })
  })
