// Opens the page that shows single rooms, built for the occasion, in a Chromium without a server.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { build } from 'vite'
import { findBrowser } from './install.mjs'

/** `options`: for the browser. */
export async function openRoomPages(options) {
  // Must be set before the build, which runs in this same process and inherits it.
  process.env.ROOM_SHEETS = 'true'
  // A new folder for each call, so emptying it during the build touches nothing else.
  const pages = mkdtempSync(join(tmpdir(), 'room-sheets-'))
  await build({ mode: 'web', logLevel: 'warn', build: { outDir: pages, emptyOutDir: true } })
  // The caller's options come last and may replace the program found here.
  const browser = await chromium.launch({ executablePath: findBrowser(), ...options })
  return {
    async openPage(width, height) {
      const page = await browser.newPage({ viewport: { width, height } })
      page.on('pageerror', (error) => console.error(error))
      page.on('console', (message) => message.type() === 'error' && console.error(message.text()))
      // Has to stand before the page is opened: nothing serves this host, and requests to it are
      // answered from the built folder by path, without the query.
      await page.route('http://rooms.test/**', (route) =>
        route.fulfill({ path: join(pages, new URL(route.request().url()).pathname) }),
      )
      await page.goto('http://rooms.test/room-sheet.html')
      return page
    },
    // The browser goes first, since its pages are answered from the folder that is then deleted.
    async close() {
      await browser.close()
      rmSync(pages, { recursive: true })
    },
  }
}

export const bytesOf = (dataUrl) => Buffer.from(dataUrl.split(',')[1], 'base64')
