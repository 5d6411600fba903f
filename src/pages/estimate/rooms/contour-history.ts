// A room's earlier contours, for the undo of its card. They live as long as the estimate is open.

import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import { isUnmeasuredRoom } from '../facts.ts'
import { type ContourSnapshot, state } from '../state.ts'

const MAX_SNAPSHOTS = 10

/** Keeps the room's contour as it is now; taken just before every change of its shape. */
export function pushUndo(room: EstimateRoom): void {
  const snapshot: ContourSnapshot = {
    vertices: structuredClone(room.measurement.vertices),
    // A drawing that was begun measures nothing yet: its room still holds the 3 × 3 m it started with.
    isUnmeasured: isUnmeasuredRoom({ ...room, contourSketch: null }),
    seamEdgeId: room.production?.seamEdgeId,
  }
  const history = state.roomUndo.get(room.id) ?? []
  state.roomUndo.set(room.id, [...history, snapshot].slice(-MAX_SNAPSHOTS))
}

export const takeUndo = (room: EstimateRoom): ContourSnapshot | undefined =>
  state.roomUndo.get(room.id)?.pop()
