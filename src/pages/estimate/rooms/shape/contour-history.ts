// A room's earlier contours, for the undo of its card, and what goes along when one takes another's
// place. They live as long as the estimate is open.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import type { ContourVertex } from '../../../../core/measurement-plan/types.ts'
import { type CornerNames, withCornersNamed } from '../../../../core/new-contour/corner-names.ts'
import { followWalls } from '../../../../core/new-contour/moved-things.ts'
import { hasStartSizes } from '../../facts.ts'
import { type ContourSnapshot, state } from '../../state.ts'

const MAX_SNAPSHOTS = 10

/** Keeps the room's contour as it is now; taken just before every change of its shape. */
export function pushUndo(room: EstimateRoom): void {
  const snapshot: ContourSnapshot = {
    vertices: structuredClone(room.measurement.vertices),
    isUnmeasured: hasStartSizes(room),
    seamEdgeId: room.production?.seamEdgeId,
  }
  const history = state.roomUndo.get(room.id) ?? []
  state.roomUndo.set(room.id, [...history, snapshot].slice(-MAX_SNAPSHOTS))
}

export const takeUndo = (room: EstimateRoom): ContourSnapshot | undefined =>
  state.roomUndo.get(room.id)?.pop()

/**
 * The contour that was kept just now gives way to one in which the same corners are called otherwise: the
 * seam and all else that stands at the walls goes over, and comes back with an undo.
 */
export function nameCorners(room: EstimateRoom, names: CornerNames): void {
  const kept = state.roomUndo.get(room.id)?.at(-1)
  if (kept) kept.laterNames = names
  takeNames(room, names)
}

export function takeNames(room: EstimateRoom, names: CornerNames): void {
  const { measurement, ...others } = withCornersNamed(room, names)
  Object.assign(room.measurement, measurement) // The card's height field holds this very record.
  Object.assign(room, others)
}

/**
 * Holes, ceiling levels and obstacles stay at their walls in the contour that the room is about to get.
 * False: the contours have no wall in common, and somebody has to look at them.
 */
export function moveAlong(room: EstimateRoom, vertices: readonly ContourVertex[]): boolean {
  const things = followWalls(room, vertices)
  if (!things) return false
  const { cutouts, ceilingZones, obstacles } = things
  if (cutouts) room.measurement.cutouts = cutouts
  if (ceilingZones) room.ceilingZones = ceilingZones
  if (obstacles) room.obstacles = obstacles
  return true
}
