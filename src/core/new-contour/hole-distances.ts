// A hole is placed by its distances from two walls, but keeps its centre when these are measured again: it
// may then be told, and cut, at other distances.

import {
  cutoutAnchorDistances,
  cutoutWallDistanceMm,
  vertexIndexById,
} from '../measurement-plan/index.ts'
import type { ContourVertex, Cutout, CutoutAnchor, Point } from '../measurement-plan/types.ts'

interface HolesInContour {
  vertices: readonly ContourVertex[]
  cutouts?: readonly Cutout[] | undefined
}

/**
 * A smaller difference is none: no tape is read more finely, and slanted walls shift by as much when they are calculated
 * anew.
 */
const TAPE_MM = 3

/** Whether a hole is now nearer to one of its own two walls, or farther from it. */
export function hasOtherDistances(before: HolesInContour, after: HolesInContour): boolean {
  const isMoved = (former: Cutout, hole: Cutout) => {
    const walls = distancesOf(former, before.vertices)
    const isMovedFromWall = ({ edgeIndex, distanceMm }: CutoutAnchor) =>
      !sameWalls(before.vertices, edgeIndex, after.vertices).some((index) => {
        const presentMm = cutoutWallDistanceMm(after.vertices, hole, index)
        return presentMm !== null && Math.abs(presentMm - distanceMm) < TAPE_MM
      })
    const isRound = walls.length < 2
    return walls.some(isMovedFromWall) || (isRound && isMovedFromCorners(former, hole))
  }
  /** No two walls tell a place in a round room. */
  const isMovedFromCorners = (former: Cutout, hole: Cutout) =>
    before.vertices.some((corner) => {
      const now = after.vertices.find(({ id }) => id === corner.id)
      return now && Math.abs(awayMm(now, hole) - awayMm(corner, former)) >= TAPE_MM
    })
  return (after.cutouts ?? []).some((hole) => {
    const former = before.cutouts?.find(({ id }) => id === hole.id)
    return former !== undefined && isMoved(former, hole)
  })
}

const awayMm = (one: Point, other: Point) => Math.hypot(one.xMm - other.xMm, one.yMm - other.yMm)

/** A mistyped length may have left it behind one of its own walls, from which nobody is told its distance. */
function distancesOf(hole: Cutout, vertices: readonly ContourVertex[]): CutoutAnchor[] {
  const own = (hole.anchorEdgeIds ?? []).flatMap((id) => {
    const edgeIndex = vertexIndexById(vertices, id)
    const distanceMm = cutoutWallDistanceMm(vertices, hole, edgeIndex)
    return distanceMm === null ? [] : [{ edgeIndex, distanceMm }]
  })
  const isBehind = own.some(({ distanceMm }) => distanceMm < 0)
  return isBehind ? own : cutoutAnchorDistances(vertices, hole)
}

/** Known by either end: a corner of the wall may have come, gone or been set anew. */
function sameWalls(
  before: readonly ContourVertex[],
  wall: number,
  after: readonly ContourVertex[],
) {
  const endOf = (vertices: readonly ContourVertex[], index: number) =>
    vertices[(index + 1) % vertices.length]?.id
  return [...after.keys()].filter(
    (index) => after[index]?.id === before[wall]?.id || endOf(after, index) === endOf(before, wall),
  )
}
