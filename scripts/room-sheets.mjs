// node scripts/room-sheets.mjs FOLDER [ROOM]: photographs the sample rooms from all sides, by day and in
// the evening, as a phone and a laptop show them, one sheet for each. Look at them after each change of
// the scene.
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { bytesOf, openRoomPages } from './room-page.mjs'

const SCREENS = { phone: [390, 844], laptop: [1280, 800] }
const VIEWS = ['general', 'ceiling', 'plan', 'inside', 'outside']
const GAP = 8

const [folder, onlyRoom] = process.argv.slice(2)
if (!folder) throw new Error('Name the folder for the sheets.')
const rooms = ['living', 'kitchen', 'bedroom'].filter((room) => !onlyRoom || room === onlyRoom)
mkdirSync(folder, { recursive: true })
const { openPage, close } = await openRoomPages()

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
      const page = await openPage(width, height)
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
      return pictures.map(bytesOf)
    }
  }

await close()
