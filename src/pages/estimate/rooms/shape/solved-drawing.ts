// What a room's drawing is worth: the contour that its typed lengths give, and whether that is the one
// the room has.

import { evaluateMeasurement, isKeptContour } from '../../../../core/contour-measurement/index.ts'
import type { SolvedContour } from '../../../../core/contour-measurement/types.ts'
import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import type { ContourVertex } from '../../../../core/measurement-plan/types.ts'
import type { Drawing } from '../../../../widgets/contour-editor/state.ts'

/** A corner without what only the solver says about it. */
export const toVertex = ({ id, xMm, yMm }: ContourVertex): ContourVertex => ({ id, xMm, yMm })

/** The contour that the typed lengths give, whether they are confirmed or not. */
export function solveDrawing({ sketch, measurement }: Drawing): SolvedContour | null {
  if (sketch.closed !== true) return null
  const { status, solved } = evaluateMeasurement(sketch.points, sketch.closed, measurement)
  return status === 'solved' && solved ? solved : null
}

/** The corners of a drawing that may be billed, or null. */
export function solvedContour(drawing: Drawing): ContourVertex[] | null {
  return drawing.measurement.confirmed === true
    ? (solveDrawing(drawing)?.points.map(toVertex) ?? null)
    : null
}

/** Whether the room's contour is what its confirmed drawing gives, as nearly as a tape measures. */
export function isContourOfDrawing(room: EstimateRoom): boolean {
  const { contourSketch: sketch, contourMeasurement, measurement } = room
  if (!sketch || !contourMeasurement?.confirmed) return false
  return isKeptContour(measurement.vertices, sketch, contourMeasurement)
}

/** The same corners in the same places, whatever they are called. */
export const isSameContour = (one: readonly ContourVertex[], other: readonly ContourVertex[]) =>
  one.length === other.length &&
  one.every(({ xMm, yMm, arc }, index) => {
    const corner = other[index]
    return xMm === corner?.xMm && yMm === corner.yMm && !arc && !corner.arc
  })

export const isSameDrawing = (one: Drawing, other: Drawing) => describe(one) === describe(other)

const describe = ({ sketch, measurement }: Drawing) =>
  JSON.stringify([
    sketch.points.map(({ id, x, y }) => [id, x, y]),
    sketch.closed === true,
    measurement.edges,
    measurement.angles,
    measurement.diagonals ?? {},
    measurement.confirmed === true,
  ])
