// Lamps where the employee has drawn them: the second picture of an order is the photo with a route of
// light and places of lamps marked in one loud colour.

import sharp from 'sharp'
import { pixelsOf } from './pixels.ts'

const MARK = [255, 47, 146]
const SAME_COLOR = 90
const CHANGED = 40
/** Share of the picture's pixels; fewer marked ones are the dirt of a compressed photo. */
const MIN_SHARE = 0.0002

/** The light alone, as large as the photo. Null: nothing is marked. */
export async function markedLight(
  photo: Buffer,
  markup: Uint8Array,
  glowColor: string,
): Promise<Buffer[] | null> {
  const { width, height } = await sharp(photo).metadata()
  const size = { width, height }
  const [before, after] = [await pixelsOf(photo, size), await pixelsOf(markup, size)]
  const mask = Buffer.alloc(width * height)
  let count = 0
  for (let at = 0; at < mask.length; at++) {
    if (distance(after, at, MARK) > SAME_COLOR) continue
    if (distance(after, at, before.subarray(at * 3, at * 3 + 3)) < CHANGED) continue
    mask[at] = 255
    count += 1
  }
  if (count < mask.length * MIN_SHARE) return null
  const light = async (color: string, blur: number, gain: number) => {
    const alpha = await sharp(mask, { raw: { width, height, channels: 1 } })
      .blur(blur)
      .linear(gain, 0)
      .toColourspace('b-w')
      .raw()
      .toBuffer()
    return sharp({ create: { width, height, channels: 3, background: color } })
      .joinChannel(alpha, { raw: { width, height, channels: 1 } })
      .png({ compressionLevel: 1 })
      .toBuffer()
  }
  return [await light(glowColor, Math.max(2, width / 80), 2), await light('#fffdf6', 1, 1)]
}

function distance(
  pixels: Buffer,
  at: number,
  [red = 0, green = 0, blue = 0]: Iterable<number> & ArrayLike<number>,
) {
  const start = at * 3
  return Math.hypot(
    (pixels[start] ?? 0) - red,
    (pixels[start + 1] ?? 0) - green,
    (pixels[start + 2] ?? 0) - blue,
  )
}
