// Columns, boxes and built-in wardrobes, checked against the room's outline and its ceilings.

import { formatQuantity } from '../estimate-calculation/index.ts'
import type { Checked } from '../unknown-values.ts'
import { asZone, isPiece, partInside, splitByConvex } from './cutting.ts'
import {
  FAULT,
  isConfirmed,
  isOneOf,
  OBSTACLE_TYPES,
  type ObstacleBox,
  originOf,
  readEach,
  readObstacleBox,
} from './feature-rules.ts'
import { areaOf, boxesOverlap, boxOf, EPS, type Polygon } from './polygons.ts'
import type { PlanPoint, SpecObstacle } from './types.ts'
import type { Level } from './zones.ts'

/**
 * A footprint flush with a wall can lose a sliver to rounding when it is clipped; up to a tenth of
 * a square millimetre is let through.
 */
const MAX_OUTSIDE_M2 = 1e-7
const SLACK = 1e-6

const TEXT = {
  outside: 'выходит за пределы помещения.',
  acrossLevels: 'у потолка пересекает границу уровней — разделите его на части по уровням.',
  tooHigh: (ceiling: number) => `выше потолка (над ним потолок ${formatQuantity(ceiling, 2)} м).`,
}

interface Surroundings {
  outline: Polygon
  levels: readonly Level[]
  baseHeight: number
}

/**
 * The checks run from cheap to costly, and an item gets the first fault it meets. Sizes turn from
 * millimetres to metres before any geometry, since outline and levels are in metres. The corners
 * and the lowest ceiling above them are kept in the result.
 */
export function normaliseObstacles(stored: unknown, room: Surroundings): Checked<SpecObstacle[]> {
  return readEach<SpecObstacle>(stored, 'obstacles', (item, id, label) => {
    const { type, rotationDeg } = item
    if (!isOneOf(OBSTACLE_TYPES, type)) return { error: FAULT.badType(label, OBSTACLE_TYPES) }
    const box = readObstacleBox(item, label)
    if (box.error !== undefined) return box
    const attach = item.attach === 'ceiling' ? 'ceiling' : 'floor'
    // `Number.isFinite` does not convert, so a missing angle and the text '90' both become 0.
    const rotation = Number.isFinite(rotationDeg) ? Number(rotationDeg) : 0
    const place = inMetres(box.value)
    const corners = obstacleCorners({ ...place, rotation })
    if (!isInsideRoom(corners, room.outline)) return { error: `${label} ${TEXT.outside}` }
    const heights = heightsOverFootprint(corners, room)
    // The lowest ceiling decides: under 2.7 m and 2.5 m, a floor obstacle of 2.6 m is refused and
    // one of 2.4 m passes.
    const ceiling = Math.min(...heights)
    // Something fixed to the ceiling needs a single height over its whole footprint, while a floor
    // obstacle may stand across a seam.
    if (attach === 'ceiling' && Math.max(...heights) - ceiling > EPS)
      return { error: `${label} ${TEXT.acrossLevels}` }
    if (place.height > ceiling + SLACK) return { error: `${label} ${TEXT.tooHigh(ceiling)}` }
    const [origin, confirmed] = [originOf(item), isConfirmed(item)]
    return {
      value: { id, type, attach, ...place, rotation, origin, confirmed, corners, ceiling },
    }
  })
}

function inMetres({ xMm, yMm, widthMm, depthMm, heightMm }: ObstacleBox) {
  return {
    x: xMm / 1000,
    z: yMm / 1000,
    width: widthMm / 1000,
    depth: depthMm / 1000,
    height: heightMm / 1000,
  }
}

type Footprint = Pick<SpecObstacle, 'x' | 'z' | 'width' | 'depth' | 'rotation'>

/**
 * `x` and `z` are the centre. Each corner is turned about it, and the corners keep their order
 * round the rectangle, as the clipping needs a proper polygon. With width 2, depth 1 and rotation
 * 90, the offset (-1, -0.5) becomes (0.5, -1).
 */
function obstacleCorners({ x, z, width, depth, rotation }: Footprint): PlanPoint[] {
  const angle = (rotation * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const corner = (dx: number, dz: number) => ({
    x: x + dx * cos - dz * sin,
    z: z + dx * sin + dz * cos,
  })
  const [dx, dz] = [width / 2, depth / 2]
  return [corner(-dx, -dz), corner(dx, -dz), corner(dx, dz), corner(-dx, dz)]
}

/** Compares areas: all four corners may stand in the room while a wall runs through the middle. */
function isInsideRoom(corners: Polygon, outline: Polygon): boolean {
  // Absurdly far away the corners fall together, and a footprint without area would fit anywhere.
  if (!boxesOverlap(boxOf(corners), boxOf(outline))) return false
  // The rotated rectangle is the convex side of the clipping, so the outline may have any shape.
  // No common part counts as area 0, which leaves the whole footprint outside.
  const inside = partInside(outline, asZone(corners)) ?? []
  const outsideM2 = areaOf(corners) - areaOf(inside)
  return outsideM2 <= MAX_OUTSIDE_M2
}

/**
 * Each level takes its share of the footprint and hands on only what is left, so a spot is counted
 * for the first level that covers it.
 */
function heightsOverFootprint(corners: Polygon, { levels, baseHeight }: Surroundings): number[] {
  const heights: number[] = []
  let rest: PlanPoint[][] = [[...corners]]
  for (const level of levels) {
    const parts = rest.map((piece) => splitByConvex(piece, level))
    if (parts.some(({ inside }) => inside !== null)) heights.push(level.height)
    rest = parts.flatMap(({ outside }) => outside)
  }
  const isUnderBase = rest.some(isPiece)
  // Leftovers that `isPiece` rejects do not bring in the base height. Where no level took anything
  // the base height is added regardless, so the list is never empty and `Math.min` above gets a
  // real number.
  return isUnderBase || heights.length === 0 ? [...heights, baseHeight] : heights
}
