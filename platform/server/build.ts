import { join } from 'node:path'
import { build } from 'vite'

/**
 * Builds the web pages and the phone's pages with the simulated shell into one folder; with `watch`
 * it goes on building after each change of a source file.
 */
export async function buildPages(folder: string, { watch = false } = {}) {
  const buildMode = async (mode: string) => {
    const outDir = join(folder, mode)
    const result = await build({
      mode,
      logLevel: 'warn',
      build: { outDir, emptyOutDir: true, ...(watch && { watch: {} }) },
    })
    if ('on' in result) await firstBuild(result)
    return outDir
  }
  const [web, phone] = await Promise.all([buildMode('web'), buildMode('phone-shell')])
  return { web, phone }
}

type Watcher = Extract<Awaited<ReturnType<typeof build>>, { on: unknown }>

const firstBuild = (watcher: Watcher) =>
  new Promise<void>((resolve, reject) => {
    watcher.on('event', (event) => {
      if (event.code === 'END') resolve()
      if (event.code === 'ERROR') reject(event.error)
    })
  })
