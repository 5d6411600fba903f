// node scripts/room-sheets.mjs FOLDER [ROOM]: photographs the sample rooms from all sides, by day and in
// the evening, as a phone and a laptop show them, one sheet for each. Look at them after each change of
// the scene.
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import sharp from 'sharp'
import { build } from 'vite'
import { findBrowser } from './install.mjs'

const SCREENS = { phone: [390, 844], laptop: [1280, 800] }
const VIEWS = ['general', 'ceiling', 'plan', 'inside', 'outside']
const GAP = 8

const [folder, onlyRoom] = process.argv.slice(2)
if (!folder) throw new Error('Name the folder for the sheets.')
const rooms = ['living', 'kitchen', 'bedroom'].filter((room) => !onlyRoom || room === onlyRoom)
mkdirSync(folder, { recursive: true })

process.env.ROOM_SHEETS = 'true'
const pages = mkdtempSync(join(tmpdir(), 'room-sheets-'))
await build({ mode: 'web', logLevel: 'warn', build: { outDir: pages, emptyOutDir: true } })
const browser = await chromium.launch({ executablePath: findBrowser() })

for (const [screen, [width, height]] of Object.entries(SCREENS))
  for (const room of rooms) {
    const rows = [await photograph(room, false), await photograph(room, true)]
    const shots = rows.flatMap((pictures, row) =>
      pictures.map((input, column) => ({
        input,
        left: column * (width + GAP),
        top: row * (height + GAP),
      })),
    )
    const size = { width: VIEWS.length * (width + GAP), height: rows.length * (height + GAP) }
    const file = join(folder, `${room}-${screen}.png`)
    await sharp({ create: { ...size, channels: 3, background: '#8a9099' } })
      .composite(shots)
      .png()
      .toFile(file)
    console.log(file)

    async function photograph(name, isEvening) {
      const page = await browser.newPage({ viewport: { width, height } })
      page.on('pageerror', (error) => console.error(error))
      page.on('console', (message) => message.type() === 'error' && console.error(message.text()))
      await page.route('http://rooms.test/**', (route) =>
        route.fulfill({ path: join(pages, new URL(route.request().url()).pathname) }),
      )
      await page.goto('http://rooms.test/room-sheet.html')
      const pictures = await page.evaluate(
        async ([name, isEvening, views, width, height]) => {
          const view = await window.openRoom(name, { isEvening })
          return views.map((one) => {
            view.look(one)
            return view.still(width, height, (canvas) => canvas.toDataURL('image/png'))
          })
        },
        [name, isEvening, VIEWS, width, height],
      )
      await page.close()
      return pictures.map((picture) => Buffer.from(picture.split(',')[1], 'base64'))
    }
  }

await browser.close()
rmSync(pages, { recursive: true })
