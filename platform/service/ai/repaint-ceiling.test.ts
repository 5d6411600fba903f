/*
 * Draws a synthetic room as an SVG, runs `repaintCeiling` on it and reads the result back pixel by
 * pixel. Both tests share that one picture, whose geometry is known exactly, so edges can be
 * measured against `edgeAt`.
 */
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { pixelsOf } from './pixels.ts'
import { repaintCeiling } from './repaint-ceiling.ts'

/**
 * No side exceeds `MAX_SIDE`, so the result keeps this size and coordinates match one to one.
 */
const SIZE = { width: 1600, height: 1200 }
const PIPE = { left: 350, width: 10 }
/** Where the wall begins below the ceiling. */
const edgeAt = (x: number) => 200 + x / 4

const photo = await sharp(
  Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE.width}" height="${SIZE.height}">
    <rect width="100%" height="100%" fill="#9a938a"/>
    <path d="M0 0H${SIZE.width}V${edgeAt(SIZE.width)}L0 ${edgeAt(0)}" fill="#e8e6e0"/>
    <rect x="${PIPE.left}" width="${PIPE.width}" height="900" fill="#6a4a30"/></svg>`),
)
  .png()
  .toBuffer()

test('a new ceiling ends in a straight line at a slanted wall, and behind a thin pipe', async () => {
  const black = { color: '#101010', finish: 'matte', scheme: 'spots', temperature: 3000 } as const
  const painted = await repaintCeiling(photo, { ...black, hasShadowGap: false })
  if (!painted) throw new Error('No ceiling was found.')
  const pixels = await pixelsOf(painted, SIZE)
  const redAt = (x: number, y: number) => pixels[(y * SIZE.width + x) * 3] ?? 0
  const ends = Array.from({ length: 300 }, (_, column) => {
    const x = 700 + column
    let y = Math.round(edgeAt(x)) - 40
    // Red 90 parts the near-black sheet (16) from the wall (154).
    while (redAt(x, y) < 90) y += 1
    return y - edgeAt(x)
  })
  // A constant offset passes; a staircase would widen the spread.
  expect(Math.max(...ends) - Math.min(...ends)).toBeLessThan(4)
  // The ceiling reaches down to about 289 here, so only the pipe's own red, 106, passes.
  expect(redAt(PIPE.left + PIPE.width / 2, 150)).toBeGreaterThan(90)
})

test('a photo as small as an icon gets its new ceiling, too', async () => {
  // At 24 pixels wide, the mask's scaled blur may need the `LEAST_BLUR` floor.
  const icon = await sharp(photo).resize(24).toBuffer()
  const white = { color: '#ffffff', finish: 'matte', scheme: 'spots', temperature: 3000 } as const
  expect(await repaintCeiling(icon, { ...white, hasShadowGap: false })).toBeInstanceOf(Buffer)
})
