// node scripts/neutral-light.mjs: writes `src/scene/neutral-light.json` anew. Run it when a new version of the 3D
// library lights a neutral room otherwise; a test tells.
import { writeFileSync } from 'node:fs'
import { root } from './install.mjs'
import { openRoomPages } from './room-page.mjs'

const { openPage, close } = await openRoomPages({
  // Draws as the tests do, or the numbers would differ a little from machine to machine.
  args: ['--use-gl=angle', '--use-angle=gl-egl', '--ignore-gpu-blocklist'],
  env: { ...process.env, EGL_PLATFORM: 'surfaceless', LIBGL_ALWAYS_SOFTWARE: '1' },
})
const page = await openPage(320, 240)
const light = await page.evaluate(async () => (await window.neutralLight()).workOutLight())
writeFileSync(`${root}src/scene/neutral-light.json`, `${JSON.stringify(light, null, 2)}\n`)
await close()
