// How far a depth image reaches. A first shot with a safe far limit is measured, and the second one
// then uses the whole scale of greys: white near, nearly black far, black where nothing is.

import type { Point3 } from '../catalog-model/types.ts'
import type { RoomSpec } from '../room-spec/types.ts'
import type { Pixels } from './edges.ts'

const NEAREST_FAR_LIMIT = 1
/** Fewer pixels than this are the blurred rims against the empty background. */
const IGNORED_SHARE = 0.003

/** Metres, from wherever the camera stands: the view from above is not cut off. */
export function depthRangeFor(
  { x, y, z }: Point3,
  { minX, maxX, minZ, maxZ }: Omit<RoomSpec['bounds'], 'maxY'>,
  maxHeight: number,
): number {
  const farthest = Math.hypot(
    Math.max(Math.abs(x - minX), Math.abs(x - maxX)),
    Math.max(Math.abs(y), Math.abs(y - maxHeight)),
    Math.max(Math.abs(z - minZ), Math.abs(z - maxZ)),
  )
  return Math.max(NEAREST_FAR_LIMIT, Math.ceil(farthest * 1.05 * 100) / 100)
}

/** The far limit, a little behind the farthest surface of the first shot. */
export function refineDepthRange(pixels: Pixels, range: number): number {
  const greys = countGreys(pixels)
  const darkest = firstCommon(greys, 1, 1)
  if (darkest === null) return range
  const far = toHundredths((1 - darkest / 255) * range * 1.04 + 0.05)
  return Math.min(range, Math.max(NEAREST_FAR_LIMIT, far))
}

/** The near limit, a little in front of the nearest surface. */
export function refineDepthNear(pixels: Pixels, range: number): number {
  const brightest = firstCommon(countGreys(pixels), 255, -1)
  if (brightest === null) return 0
  return Math.max(0, toHundredths((1 - brightest / 255) * range * 0.96 - 0.05))
}

/** How many pixels have each grey; black ones show nothing and are left out. */
function countGreys(pixels: Pixels): Uint32Array {
  const greys = new Uint32Array(256)
  for (let pixel = 0; pixel < pixels.length; pixel += 4) {
    const grey = pixels[pixel] as number
    greys[grey] = (greys[grey] as number) + 1
  }
  greys[0] = 0
  return greys
}

/** The grey at which, counted from one end, more than a rim's pixels are passed. */
function firstCommon(greys: Uint32Array, from: number, step: 1 | -1): number | null {
  const ignored = greys.reduce((sum, count) => sum + count) * IGNORED_SHARE
  let passed = 0
  for (let grey = from; grey >= 1 && grey <= 255; grey += step) {
    passed += greys[grey] as number
    if (passed > ignored) return grey
  }
  return null
}

function toHundredths(metres: number): number {
  return Math.round(metres * 100) / 100
}
