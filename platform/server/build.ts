import { join } from 'node:path'
import { build } from 'vite'

/** The folders of the built pages, which may not be there yet. */
export const pagesIn = (folder: string) => ({
  web: join(folder, 'web'),
  phone: join(folder, 'phone-shell'),
})

/** Builds the web pages and the phone's pages with the simulated shell into one folder. */
export async function buildPages(folder: string) {
  const pages = pagesIn(folder)
  const buildMode = (mode: string, outDir: string) =>
    build({ mode, logLevel: 'warn', build: { outDir, emptyOutDir: true } })
  await Promise.all([buildMode('web', pages.web), buildMode('phone-shell', pages.phone)])
  return pages
}
