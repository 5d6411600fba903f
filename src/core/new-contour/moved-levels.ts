// A level of the ceiling is cut along its sides. Each stays on its wall, or as far from one as it was. One wall tells
// a whole side, also where two levels share it: told corner by corner, a step could run askew.

import { cutoutWallDistanceMm } from '../measurement-plan/index.ts'
import type { ContourVertex, Cutout } from '../measurement-plan/types.ts'
import { toPlan } from '../room-spec/outline.ts'
import { cross, dist, distanceToSegment } from '../room-spec/polygons.ts'
import type { CeilingZone, ZonePoint } from '../room-spec/types.ts'
import { pointAsHole } from './as-holes.ts'
import { crossingDeg, LEAST_CROSSING_DEG, placeByWalls, wallAcross } from './at-walls.ts'

type Contour = readonly ContourVertex[]

/** Its corners, which are told as holes are. */
type Outline = readonly Cutout[]

interface Side {
  from: Cutout
  to: Cutout
  /** The one that tells where it is. */
  wall: number | undefined
}

/** Corners are kept in whole millimetres. */
const ON_LINE_MM = 2

/** Null in place of a level that lies on no wall, or whose walls tell nothing in the contour `after`. */
export function levelsAtWalls(
  levels: readonly CeilingZone[],
  before: Contour,
  after: Contour,
): (CeilingZone | null)[] {
  const outlines = levels.map(({ boundary }) => outlineOf(boundary, before))
  const known = sidesOf(before.map((corner) => pointAsHole('', corner))).flatMap((side, wall) =>
    before[wall]?.arc ? [] : { ...side, wall },
  )
  for (const outline of outlines)
    for (const side of toldSides(outline, known, before))
      if (side.wall !== undefined) known.push({ ...side, wall: side.wall })
  return levels.map((level, index) => {
    const outline = outlines[index] ?? []
    const sides = toldSides(outline, known, before)
    const boundary = level.boundary.map((point, corner) => {
      const hole = outline[corner]
      if ('vertexId' in point || !hole) return point
      const [wall, other] = wallsOf([sides.at(corner - 1), sides[corner], ...sides])
      const isCorner = crossingDeg(before, wall, other) >= LEAST_CROSSING_DEG
      const walls = isCorner ? [wall, other] : [wall, ...wallAcross(before, wall, outline)]
      const place = placeByWalls(hole, walls, before, after)
      return place && { id: point.id, xMm: place.xMm, yMm: place.yMm }
    })
    const isTold = outline.length === boundary.length && wallsOf(sides).length > 0
    return isTold && boundary.every((point) => point !== null) ? { ...level, boundary } : null
  })
}

/**
 * By the line that a side lies on, or else by a wall along which it runs: by one on which the level lies, too, or by the
 * nearest across, so that a level on one wall keeps its width.
 */
function toldSides(outline: Outline, known: readonly Side[], before: Contour): Side[] {
  const sides = sidesOf(outline).map((side) => ({
    ...side,
    wall: known.find((line) => liesAlong(side, line))?.wall,
  }))
  const own = wallsOf(sides)
  const walls = [...own, ...wallAcross(before, own[0], outline)]
  const runsAlong = ({ from, to }: Side, wall: number) => {
    const [startMm = 0, endMm = 0] = [from, to].map(
      (end) => cutoutWallDistanceMm(before, end, wall) ?? 0,
    )
    return Math.abs(endMm - startMm) < ON_LINE_MM
  }
  return sides.map((side) => ({
    ...side,
    wall: side.wall ?? walls.find((wall) => runsAlong(side, wall)),
  }))
}

const wallsOf = (sides: readonly (Side | undefined)[]) => sides.flatMap((side) => side?.wall ?? [])

const outlineOf = (boundary: readonly ZonePoint[], contour: Contour): Cutout[] =>
  boundary.flatMap((point) => {
    const place = 'xMm' in point ? point : contour.find(({ id }) => id === point.vertexId)
    return place ? pointAsHole('', place) : []
  })

const sidesOf = (outline: Outline): Side[] =>
  outline.map((from, index) => ({
    from,
    to: outline[(index + 1) % outline.length] ?? from,
    wall: undefined,
  }))

/** On the same line, and not apart on it. */
function liesAlong(side: Side, line: Side): boolean {
  const [from, to] = [toPlan(line.from), toPlan(line.to)]
  const ends = [toPlan(side.from), toPlan(side.to)] as const
  const nearM = ON_LINE_MM / 1000
  const isOnLine = ends.every((end) => Math.abs(cross(from, to, end)) < nearM * dist(from, to))
  const apartM = [
    ...ends.map((end) => distanceToSegment(end, from, to)),
    distanceToSegment(from, ...ends),
  ]
  return isOnLine && Math.min(...apartM) < nearM
}
