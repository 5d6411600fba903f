// Straight bars along walls and ceiling edges: skirting, profile, light strips, frames and leaves.

import { BoxGeometry, type Material, Mesh } from 'three'
import type { PlanPoint } from '../core/room-spec/index.ts'
import { orientationOf } from '../core/room-spec/polygons.ts'
import type { CeilingEdge } from '../core/three-d-room/index.ts'
import { endsRoundCorners } from './corners.ts'

export interface Bar {
  /** Its ends on the wall line. */
  a: PlanPoint
  b: PlanPoint
  y0: number
  y1: number
  /** Across the wall. */
  depth: number
  /** From the line to the bar's middle, along `inward`. */
  inset?: number
  inward?: PlanPoint
  /** What it is in the room; kept as the mesh's `detailRole`. */
  role?: string
}

const SHORTEST_M = 0.005
const LOWEST_M = 0.002

/** Null where there is nothing to see of it. */
export function buildBar(bar: Bar, material: Material): Mesh | null {
  const { a, b, y0, y1, depth, inset = 0, inward = { x: 0, z: 0 }, role } = bar
  const [x, z] = [b.x - a.x, b.z - a.z]
  const length = Math.hypot(x, z)
  if (length < SHORTEST_M || y1 - y0 < LOWEST_M) return null
  const mesh = new Mesh(new BoxGeometry(length, y1 - y0, depth), material)
  mesh.position.set(
    (a.x + b.x) / 2 + inward.x * inset,
    (y0 + y1) / 2,
    (a.z + b.z) / 2 + inward.z * inset,
  )
  mesh.rotation.y = -Math.atan2(z, x)
  mesh.castShadow = role !== 'glass'
  mesh.receiveShadow = true
  if (role) mesh.userData.detailRole = role
  return mesh
}

/** The bars of a whole room, each as long as it must be to meet the next one at a corner. */
export const joinBars = <Own extends Bar>(bars: readonly Own[]): Own[] =>
  bars.map((bar) => ({
    ...bar,
    ...endsRoundCorners(bar, bars, (bar.inset ?? 0) + bar.depth / 2),
  }))

/** What runs along the edges of the ceiling: how far below it, and how thick. */
export interface Strip {
  below: number
  side: number
}
export const PROFILE: Strip = { below: 0.03, side: 0.045 }
export const LIGHT_STRIP: Strip = { below: 0.055, side: 0.025 }

interface CeilingLine {
  edges: readonly CeilingEdge[]
  outline: readonly PlanPoint[]
  /** From the measured line to the strip's middle. */
  inset: number
}

export const stripBars = ({ below, side }: Strip, { edges, outline, inset }: CeilingLine) =>
  joinBars(
    edges.map(({ a, b, height, wallId }) => ({
      ...squareBar({ a, b, inward: inwardOf({ a, b }, outline) }, height - below, side, inset),
      wallId,
    })),
  )

interface Edge {
  a: PlanPoint
  b: PlanPoint
}

/** A bar as high as it is deep, with its middle at height `y`, on the edge or `inset` from it. */
export const squareBar = (
  { a, b, inward }: Edge & { inward?: PlanPoint },
  y: number,
  side: number,
  inset = 0,
): Bar => ({
  a,
  b,
  depth: side,
  inset,
  y0: y - side / 2,
  y1: y + side / 2,
  ...(inward && { inward }),
})

/** The unit vector from one edge of a room's outline into the room. */
export function inwardOf({ a, b }: Edge, outline: readonly PlanPoint[]): PlanPoint {
  const turn = orientationOf(outline) / (Math.hypot(b.x - a.x, b.z - a.z) || 1)
  return { x: -(b.z - a.z) * turn, z: (b.x - a.x) * turn }
}
