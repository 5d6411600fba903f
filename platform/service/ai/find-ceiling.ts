// Finds the ceiling in a photo of a room: the even surface at its upper edge. It knows no room and no
// camera, so where nothing looks like a ceiling it says so.

import sharp from 'sharp'
import { neighboursOf } from './neighbours.ts'

/** The ceiling is searched on a small copy; one step there is a few pixels of the photo. */
const SEARCH_WIDTH = 200
const MAX_SEARCH_HEIGHT = 800
/** Where a wall is as light as the ceiling, only a smaller step shows the edge between them. */
const SAME_SURFACE = [9, 6, 4, 3]
const SAME_CEILING = 130
const SAME_AT_EDGE = 40

/** A smaller patch is a lamp or a beam; a larger one is a wall, or a lens behind a finger. */
const MIN_SHARE = 0.04
const MAX_SHARE = 0.6
/** Ceilings stay in the upper part of an upright photo, and a darker surface is none. */
const LOWEST_MIDDLE = 0.4
const DARKEST = 50

export interface Ceiling {
  /** 255 where the ceiling is seen. */
  mask: Uint8Array
  size: { width: number; height: number }
  /** Mean of its pixels, 0 to 255. */
  brightness: number
}

/** In shares of the picture's width and height. */
export interface Region {
  left: number
  top: number
  right: number
  bottom: number
}

export async function findCeiling(photo: Buffer): Promise<Ceiling | null> {
  const { width, height } = await sharp(photo).metadata()
  const searchHeight = Math.round((SEARCH_WIDTH * height) / width)
  const size = {
    width: SEARCH_WIDTH,
    height: Math.min(MAX_SEARCH_HEIGHT, Math.max(1, searchHeight)),
  }
  const pixels = await sharp(photo)
    .resize({ ...size, fit: 'fill' })
    .median(3)
    .raw()
    .toBuffer()
  for (const step of SAME_SURFACE) {
    const ceiling = judge(grow(pixels, size, step), size, pixels)
    if (ceiling) return ceiling
  }
  return null
}

/** Grows from the upper edge over everything that changes its colour only slowly. */
function grow(pixels: Buffer, { width, height }: Ceiling['size'], step: number): Uint8Array {
  const gap = (a: number, b: number) =>
    Math.hypot(...[0, 1, 2].map((c) => (pixels[a * 3 + c] ?? 0) - (pixels[b * 3 + c] ?? 0)))
  const seed = width >> 1
  const mask = new Uint8Array(width * height)
  const found = Array.from({ length: width }, (_, x) => x).filter(
    (x) => gap(x, seed) < SAME_AT_EDGE,
  )
  for (const at of found) mask[at] = 255
  for (const at of found) {
    for (const next of neighboursOf(at, width)) {
      if (next < 0 || next >= mask.length || mask[next]) continue
      if (gap(next, at) >= step || gap(next, seed) >= SAME_CEILING) continue
      mask[next] = 255
      found.push(next)
    }
  }
  return mask
}

function judge(mask: Uint8Array, size: Ceiling['size'], pixels: Buffer): Ceiling | null {
  let [count, heights, sum] = [0, 0, 0]
  for (const [at, value] of mask.entries()) {
    if (!value) continue
    count += 1
    heights += Math.floor(at / size.width)
    sum += pixels[at * 3 + 1] ?? 0
  }
  const share = count / mask.length
  const brightness = sum / count
  const isCeiling =
    share >= MIN_SHARE &&
    share <= MAX_SHARE &&
    heights / count <= size.height * LOWEST_MIDDLE &&
    brightness >= DARKEST
  return isCeiling ? { mask, size, brightness } : null
}
