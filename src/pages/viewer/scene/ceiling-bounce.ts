// The light that walls and floor throw back onto the ceiling's canvas. The lights of the viewer shine down or in
// through the windows, none of them up: without this a white canvas is grey by day and nearly black in the evening. A
// picture of 32 × 32 pixels does it, without any further light.

import { Color, type MeshStandardMaterial } from 'three'
import type { PlanPoint, RoomSpec } from '../../../core/room-spec/index.ts'
import { dist, distanceToSegment, lerp } from '../../../core/room-spec/polygons.ts'
import type { CeilingEdge } from '../../../core/three-d-room/index.ts'
import { windowLightPanels } from '../../../scene/room-details/index.ts'
import { lightPicture } from '../../../scene/surfaces.ts'
import { edgesByWall } from './edge-lights.ts'

/** A power of two, as all pictures are: a computer without a graphics card builds a program for each kind. */
const CELLS = 32
const WHITE = new Color('#ffffff')
const STRENGTH = { day: 1, evening: 0.85 }
/** Shares of the light over the brightest floor: in the farthest corner, and everywhere if no floor is brighter. */
const SHARE = { farthest: 0.7, even: 0.9 }
/** How much darker the canvas is at a wall, or brighter where its edge shines. */
const AT_WALL = { dark: -0.15, lit: 0.6, fadesOverM: 0.4 }
/** The light of a full pixel, where 1 is the light over the brightest floor: beside shining edges there is more. */
const FULL = 2
/** So far from a window's light the daylight falls on the floor. */
const BEFORE_WINDOW_M = 1.2
/**
 * A white canvas throws light down and gets it back. Of light that a colour swallows this share counts: with a larger
 * one the canvas looks faded.
 */
const ONCE = 0.25

export type Bounce = ReturnType<typeof createBounce>

interface Ceiling {
  edges: readonly CeilingEdge[]
  /** Light runs along its edges. */
  isLit: boolean
  lamps: readonly PlanPoint[]
}

/** Makes one picture for all canvases of a design, which is freed with their materials. */
export function createBounce(spec: RoomSpec, { edges, isLit, lamps }: Ceiling) {
  const { minX, maxX, minZ, maxZ } = spec.bounds
  const [width, depth] = [maxX - minX, maxZ - minZ]
  const walls = edgesByWall(edges)
  const atWall = isLit ? AT_WALL.lit : AT_WALL.dark
  const cells = Array.from({ length: CELLS * CELLS }, (_, cell) => {
    const place = {
      x: minX + (width * ((cell % CELLS) + 0.5)) / CELLS,
      z: minZ + (depth * (Math.floor(cell / CELLS) + 0.5)) / CELLS,
    }
    const besideWalls = walls.reduce((share, own) => {
      // A curved wall has many edges, and no more light than a straight one.
      const away = Math.min(...own.map(({ a, b }) => distanceToSegment(place, a, b)))
      return share * (1 + atWall * fading(away, AT_WALL.fadesOverM))
    }, 1)
    return { place, besideWalls }
  })

  /** The canvas is brightest above the places where light falls on the floor. */
  function sharesAbove(brightFloor: readonly PlanPoint[]): number[] {
    const sums = cells.map(({ place }) =>
      brightFloor.reduce((sum, point) => sum + fading(dist(place, point), spec.height) ** 2, 0),
    )
    const most = Math.max(...sums)
    return cells.map(({ besideWalls }, cell) => {
      const near = (sums[cell] ?? 0) / most
      const share = most > 0 ? SHARE.farthest + (1 - SHARE.farthest) * near : SHARE.even
      return share * besideWalls
    })
  }

  const beforeWindows = windowLightPanels(spec).map(({ position, target }) =>
    lerp(position, target, BEFORE_WINDOW_M),
  )
  const map = lightPicture(CELLS)
  // A canvas has metres on the plan as its texture coordinates.
  map.repeat.set(1 / width, 1 / depth)
  map.offset.set(-minX / width, -minZ / depth)
  return { map, shares: { day: sharesAbove(beforeWindows), evening: sharesAbove(lamps) } }
}

/** 1 at the place itself, half of it at a distance of `half`. */
const fading = (away: number, half: number) => 1 / (1 + (away / half) ** 2)

/** What walls and floor throw back has lost some of the lamps' colour on the way. */
export const bounced = (lampColor: Color, lost = 0.4): Color => lampColor.clone().lerp(WHITE, lost)

interface Light {
  day: boolean
  /** The lamps' own strength; by day the windows light the room, whatever the lamps do. */
  direct: number
  lampColor: Color
  /** The share of the light from walls and floor that a canvas takes beside its mirror. */
  kept: number
}

/** Call it after every change of the light, or of the canvas's colour. */
export function updateBounce(
  { map, shares }: Bounce,
  canvases: readonly MeshStandardMaterial[],
  { day, direct, lampColor, kept }: Light,
) {
  const hour = day ? 'day' : 'evening'
  const light = day ? WHITE : bounced(lampColor, 0.9)
  const canvas = canvases[0]?.color ?? WHITE
  const tint = (['r', 'g', 'b'] as const).map(
    (part) => light[part] * (ONCE + (1 - ONCE) * canvas[part] ** 3),
  )
  const pixels = map.image.data as Uint8Array
  shares[hour].forEach((share, cell) => {
    pixels.set(
      tint.map((part) => Math.min(255, (255 * share * part) / FULL)),
      cell * 4,
    )
  })
  map.needsUpdate = true
  const strength = kept * Math.PI * FULL * STRENGTH[hour] * (day ? 1 : direct)
  for (const material of canvases) material.lightMapIntensity = strength
}
