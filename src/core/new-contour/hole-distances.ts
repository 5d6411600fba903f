// A hole is placed by its distances from two walls, but keeps its centre when these are measured again: it
// may then be told, and cut, at other distances.

import {
  cutoutAnchorDistances,
  cutoutWallDistanceMm,
  vertexIndexById,
} from '../measurement-plan/index.ts'
import type { ContourVertex, Cutout, CutoutAnchor } from '../measurement-plan/types.ts'
import { hasMovedCorners } from './moved-walls.ts'

interface HolesInContour {
  vertices: readonly ContourVertex[]
  cutouts?: readonly Cutout[] | undefined
}

/**
 * A smaller difference is none: no tape is read more finely, and slanted walls shift by as much when they are calculated
 * anew.
 */
const TAPE_MM = 3

/**
 * Whether a hole is now nearer to one of its own two walls than `before`, or farther from it. Another distance that it
 * had `since`, in a later contour, is nothing new.
 */
export function hasOtherDistances(
  before: HolesInContour,
  after: HolesInContour,
  since: HolesInContour = before,
): boolean {
  const isMoved = (hole: Cutout) => {
    const walls = distancesOf(hole, before.vertices)
    // No two walls tell a place in a round room.
    if (walls.length < 2)
      return [before, since].every(({ vertices }) => hasMovedCorners(vertices, after.vertices))
    return walls.some(({ edgeIndex, distanceMm }) => {
      const [presentMm = [], laterMm = []] = [after, since].map(({ vertices, cutouts }) =>
        sameWalls(before.vertices, edgeIndex, vertices).flatMap((index) => {
          const same = cutouts?.find(({ id }) => id === hole.id)
          return (same && cutoutWallDistanceMm(vertices, same, index)) ?? []
        }),
      )
      const isNear = (one: number) => (other: number) => Math.abs(one - other) < TAPE_MM
      // Differences too small to ask about may add up.
      const knownMm = laterMm.some(isNear(distanceMm)) ? [distanceMm] : [distanceMm, ...laterMm]
      return !presentMm.some((mm) => knownMm.some(isNear(mm)))
    })
  }
  const isThere = ({ id }: Cutout) => after.cutouts?.some((hole) => hole.id === id)
  return (before.cutouts ?? []).some((hole) => isThere(hole) && isMoved(hole))
}

/** How far a hole is from its own two walls, also from behind one, where a mistyped length may have left it. */
function distancesOf(hole: Cutout, vertices: readonly ContourVertex[]): CutoutAnchor[] {
  const own = (hole.anchorEdgeIds ?? []).flatMap((id) => {
    const edgeIndex = vertexIndexById(vertices, id)
    const distanceMm = cutoutWallDistanceMm(vertices, hole, edgeIndex)
    return distanceMm === null ? [] : [{ edgeIndex, distanceMm }]
  })
  const isBehind = own.some(({ distanceMm }) => distanceMm < 0)
  return isBehind ? own : cutoutAnchorDistances(vertices, hole)
}

/** A wall is known by either end: the other corner may have come, gone or been set anew. */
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
