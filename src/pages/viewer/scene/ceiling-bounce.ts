// The light that walls and floor throw back onto the ceiling's canvas. The lights of the viewer shine down or
// in through the windows, none of them up: without this a white canvas is grey by day and nearly black in the
// evening. It is one picture of 32 × 32 pixels, and no light more.

import { Color, type MeshStandardMaterial } from 'three'
import type { RoomSpec } from '../../../core/room-spec/index.ts'
import { distanceToSegment } from '../../../core/room-spec/polygons.ts'
import type { CeilingEdge } from '../../../core/three-d-room/index.ts'
import { lightPicture } from '../../../scene/surfaces.ts'
import { edgesByWall } from './edge-lights.ts'

/** A power of two, as all pictures are: a computer without a graphics card builds a program for each kind. */
const CELLS = 32
const WHITE = new Color('#ffffff')
/** What comes back everywhere, and how much more beside a lit edge. */
const SHARE = { everywhere: 0.32, atEdge: 0.42, fadesOverM: 0.5 }

export type Bounce = ReturnType<typeof createBounce>

/**
 * One for all canvases of a design, which free it with their materials. `litEdges`: the ceiling's edges, where
 * light runs along them.
 */
export function createBounce(
  { minX, maxX, minZ, maxZ }: RoomSpec['bounds'],
  litEdges: readonly CeilingEdge[],
) {
  const litWalls = edgesByWall(litEdges)
  const [width, depth] = [maxX - minX, maxZ - minZ]
  const shares = Array.from({ length: CELLS * CELLS }, (_, cell) => {
    const point = {
      x: minX + (width * ((cell % CELLS) + 0.5)) / CELLS,
      z: minZ + (depth * (Math.floor(cell / CELLS) + 0.5)) / CELLS,
    }
    // A curved wall has many edges, and no more light than a straight one.
    return litWalls.reduce((sum, own) => {
      const away = Math.min(...own.map(({ a, b }) => distanceToSegment(point, a, b)))
      return sum + SHARE.atEdge / (1 + (away / SHARE.fadesOverM) ** 2)
    }, SHARE.everywhere)
  })
  const map = lightPicture(CELLS)
  // A canvas has metres on the plan as its texture coordinates.
  map.repeat.set(1 / width, 1 / depth)
  map.offset.set(-minX / width, -minZ / depth)
  return { map, shares }
}

/** What walls and floor throw back has lost some of the lamps' colour on the way. */
export const bounced = (lampColor: Color, lost = 0.4): Color => lampColor.clone().lerp(WHITE, lost)

/**
 * With every change of the light. `direct` is the lamps' own strength; by day the windows light the room,
 * whatever the lamps do.
 */
export function updateBounce(
  { map, shares }: Bounce,
  canvases: readonly MeshStandardMaterial[],
  { day, direct, lampColor }: { day: boolean; direct: number; lampColor: Color },
) {
  const { r, g, b } = bounced(lampColor)
  const pixels = map.image.data as Uint8Array
  shares.forEach((share, cell) => {
    pixels.set(
      [r, g, b, 1].map((part) => Math.min(255, 255 * share * part)),
      cell * 4,
    )
  })
  map.needsUpdate = true
  for (const canvas of canvases) canvas.lightMapIntensity = Math.PI * (day ? 0.85 : direct)
}
