// The typeface of the estimate pages, for the service's own: an estimate looks the same wherever it is read.

import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { refuse, type Service } from '../http.ts'

const SHEET = 'index.css'
const packageFile = createRequire(import.meta.url).resolve(
  `@fontsource-variable/golos-text/${SHEET}`,
)

export const FONT_SHEET = `/font/${SHEET}`

const TEXT = { noFile: 'Такого шрифта нет.' }

export function addFont({ app }: Service) {
  // The sheet names its files relative to itself.
  app.get('/font/:path{index\\.css|files/[a-z-]+\\.woff2}', async (call) => {
    const path = call.req.param('path')
    const bytes = await readFile(join(dirname(packageFile), path)).catch(() => null)
    if (!bytes) return refuse(call, 404, TEXT.noFile)
    return call.body(new Uint8Array(bytes), 200, {
      'Content-Type': path === SHEET ? 'text/css; charset=utf-8' : 'font/woff2',
      'Cache-Control': 'public, max-age=86400',
    })
  })
}
