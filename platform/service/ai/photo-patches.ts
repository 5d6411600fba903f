// Finds what stands before the walls in a photo of a room: patches whose colour is none of the ceiling's,
// the walls' or the floor's. It knows no room and no furniture.

import sharp from 'sharp'
import { neighboursOf } from './neighbours.ts'

/** Patches are searched on a small copy. */
const SEARCH_WIDTH = 160
const MAX_SEARCH_HEIGHT = 640
/** Furniture leaves the upper third of a photo to ceiling and walls. */
const UPPER_SHARE = 0.33
const LOWER_SHARE = 0.55
/** A surface fills at least so much of its part of the photo. */
const LEAST_OF_UPPER = 0.025
/** Light and shade change a surface's brightness more than its colour. */
const BRIGHTNESS_WEIGHT = 0.45
const SAME_SURFACE = 11
const SAME_FLOOR = 17
const SAME_EDGE = 30
const SAME_PIECE = 34
const SAME_CLOTH = 45
const FLOOR_ROW_SHARE = 0.12
/** Anything smaller is a handle, a cable or noise. */
const LEAST_OF_PHOTO = 0.006

type Color = readonly [red: number, green: number, blue: number]

/** In shares of the photo's width and height. */
export interface Patch {
  left: number
  top: number
  right: number
  bottom: number
  color: Color
  /** Of the photo. */
  share: number
}

export interface Patches {
  patches: Patch[]
  /** How far up the floor reaches; null where none is seen. */
  floorTop: number | null
  /** Width over height. */
  aspect: number
}

export async function findPatches(photo: Uint8Array): Promise<Patches> {
  const { data, info } = await sharp(photo, { failOn: 'none' })
    .autoOrient()
    .resize({ width: SEARCH_WIDTH, height: MAX_SEARCH_HEIGHT, fit: 'inside' })
    .flatten()
    .toColourspace('srgb')
    .median(3)
    .raw()
    .toBuffer({ resolveWithObject: true })
  const { width, height } = info
  const pixels = Array.from(
    { length: width * height },
    (_, at): Color => [data[at * 3] ?? 0, data[at * 3 + 1] ?? 0, data[at * 3 + 2] ?? 0],
  )
  const upper = surfaceColors(pixels.slice(0, Math.round(height * UPPER_SHARE) * width))
  const isWall = (color: Color) => upper.some((wall) => gap(wall, color) < SAME_SURFACE)
  const floor = floorColor(pixels, width, isWall)
  const isFloor = pixels.map(
    (color) => !isWall(color) && floor !== null && gap(floor, color) < SAME_FLOOR,
  )
  const isPiece = pixels.map((color, at) => !isFloor[at] && !isWall(color))
  return {
    patches: joined(grow(pixels, isPiece, width)),
    floorTop: topOf(isFloor, width),
    aspect: width / height,
  }
}

export function gap([r1, g1, b1]: Color, [r2, g2, b2]: Color): number {
  const brightness = (r1 + g1 + b1 - r2 - g2 - b2) / 3
  const [redness, blueness] = [r1 - g1 - r2 + g2, (r1 + g1) / 2 - b1 - (r2 + g2) / 2 + b2]
  return Math.hypot(brightness * BRIGHTNESS_WEIGHT, redness, blueness)
}

const STEP = 12
const cellOf = (color: Color) => color.map((value) => Math.floor(value / STEP)).join()

/** Colours that cover a good part of the pixels. */
function surfaceColors(pixels: readonly Color[]): Color[] {
  const cells = new Map<string, Color[]>()
  for (const color of pixels) {
    const cell = cellOf(color)
    const others = cells.get(cell)
    if (others) others.push(color)
    else cells.set(cell, [color])
  }
  return [...cells.values()]
    .filter((colors) => colors.length >= pixels.length * LEAST_OF_UPPER)
    .map(meanOf)
}

/** The colour that the lower half shows in most columns, whatever stands on it. */
function floorColor(
  pixels: readonly Color[],
  width: number,
  isWall: (color: Color) => boolean,
): Color | null {
  const columns = new Map<string, { seen: Set<number>; colors: Color[] }>()
  const first = Math.round((pixels.length / width) * LOWER_SHARE) * width
  for (let at = first; at < pixels.length; at += 1) {
    const color = pixels[at] as Color
    if (isWall(color)) continue
    const cell = cellOf(color)
    const known = columns.get(cell) ?? { seen: new Set(), colors: [] }
    known.seen.add(at % width)
    known.colors.push(color)
    columns.set(cell, known)
  }
  const [widest] = [...columns.values()].sort((one, other) => other.seen.size - one.seen.size)
  return widest ? meanOf(widest.colors) : null
}

/** The first row that is floor for a good part of its length. */
function topOf(isFloor: readonly boolean[], width: number): number | null {
  const height = isFloor.length / width
  for (let row = Math.floor(height / 2); row < height; row += 1) {
    const seen = isFloor.slice(row * width, (row + 1) * width).filter(Boolean).length
    if (seen >= width * FLOOR_ROW_SHARE) return row / height
  }
  return null
}

function meanOf(colors: readonly Color[]): Color {
  const mean = (channel: 0 | 1 | 2) =>
    colors.reduce((sum, color) => sum + color[channel], 0) / colors.length
  return [mean(0), mean(1), mean(2)]
}

function grow(pixels: readonly Color[], isPiece: readonly boolean[], width: number): Patch[] {
  const height = pixels.length / width
  const taken = new Uint8Array(pixels.length)
  const patches: Patch[] = []
  for (const start of pixels.keys()) {
    if (taken[start] || !isPiece[start]) continue
    taken[start] = 1
    const found = [start]
    for (const at of found) {
      for (const next of neighboursOf(at, width)) {
        if (taken[next] !== 0 || !isPiece[next]) continue
        const color = pixels[next] as Color
        if (gap(pixels[at] as Color, color) > SAME_EDGE) continue
        if (gap(pixels[start] as Color, color) > SAME_PIECE) continue
        taken[next] = 1
        found.push(next)
      }
    }
    const share = found.length / pixels.length
    if (share < LEAST_OF_PHOTO) continue
    const [xs, ys] = [found.map((at) => at % width), found.map((at) => Math.floor(at / width))]
    patches.push({
      left: Math.min(...xs) / width,
      right: (Math.max(...xs) + 1) / width,
      top: Math.min(...ys) / height,
      bottom: (Math.max(...ys) + 1) / height,
      color: meanOf(found.map((at) => pixels[at] as Color)),
      share,
    })
  }
  return patches
}

/** Light and shade part a sofa into its back and its seat. */
function joined(patches: readonly Patch[]): Patch[] {
  const pieces: Patch[] = []
  for (const patch of [...patches].sort((one, other) => other.share - one.share)) {
    const whole = pieces.findIndex(
      (piece) => gap(piece.color, patch.color) < SAME_CLOTH && coverage(piece, patch) > 0.5,
    )
    const piece = pieces[whole]
    if (!piece) pieces.push(patch)
    else
      pieces[whole] = {
        ...piece,
        left: Math.min(piece.left, patch.left),
        right: Math.max(piece.right, patch.right),
        top: Math.min(piece.top, patch.top),
        bottom: Math.max(piece.bottom, patch.bottom),
        share: piece.share + patch.share,
      }
  }
  return pieces
}

/** The part of the second patch that lies within the first one's frame. */
function coverage(piece: Patch, { left, right, top, bottom }: Patch): number {
  const wide = Math.min(piece.right, right) - Math.max(piece.left, left)
  const high = Math.min(piece.bottom, bottom) - Math.max(piece.top, top)
  return wide <= 0 || high <= 0 ? 0 : (wide * high) / ((right - left) * (bottom - top))
}
