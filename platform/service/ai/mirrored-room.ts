// The room in a satin or glossy sheet, as far as a photo shows it: turned over at the ceiling's edge.

import sharp from 'sharp'
import type { Finish } from '../../../src/core/design-commands/types.ts'
import { LEAST_BLUR, type Size } from './pixels.ts'

/** The blur is a share of the picture's width. */
const MIRRORED: Record<Finish, { share: number; blur: number }> = {
  glossy: { share: 0.25, blur: 0.002 },
  satin: { share: 0.07, blur: 0.025 },
  matte: { share: 0, blur: 0.001 },
}

/**
 * `photo` and answer have three channels for each pixel, `mask` has one, above 127 where the ceiling is seen. `share`:
 * how much of the sheet's colour is the room's.
 */
export async function mirroredRoom(
  photo: Buffer,
  mask: Buffer,
  { width, height }: Size,
  finish: Finish,
): Promise<{ mirrored: Buffer; share: number }> {
  const { share, blur } = MIRRORED[finish]
  const room = await sharp(photo, { raw: { width, height, channels: 3 } })
    .blur(Math.max(LEAST_BLUR, blur * width))
    .raw()
    .toBuffer()
  const edges = lowerEdges(mask, { width, height })
  const mirrored = Buffer.alloc(room.length)
  for (let at = 0; at < mask.length; at += 1) {
    const [x, y] = [at % width, Math.floor(at / width)]
    const from = Math.min(height - 1, Math.max(0, Math.round(2 * (edges[x] ?? 0) - y))) * width + x
    room.copy(mirrored, at * 3, from * 3, from * 3 + 3)
  }
  return { mirrored, share }
}

/** Where the ceiling meets the wall that it mirrors, in each column of pixels. A pillar in between is no wall. */
function lowerEdges(mask: Buffer, { width, height }: Size): number[] {
  const edges = Array.from({ length: width }, (_, x) => {
    let y = height - 1
    while (y > 0 && (mask[y * width + x] ?? 0) < 128) y -= 1
    return y
  })
  const reach = Math.round(width / 12)
  return edges.map((_edge, x) => {
    const around = edges.slice(Math.max(0, x - reach), x + reach + 1)
    return around.reduce((sum, edge) => sum + edge, 0) / around.length
  })
}
