// Whether anybody has measured a room. The page and the printed estimate have to agree on it.

import type { ContourVertex } from '../measurement-plan/types.ts'
import type { EstimateRoom } from './types.ts'

/** The parts of a room that tell whether anybody has measured it; a listed order has them too. */
export type MeasuredRoom = Pick<EstimateRoom, 'dimensionsConfirmed'> & {
  activeMeasurementSource?: EstimateRoom['activeMeasurementSource']
  contourSketch?: { points?: unknown[] } | null
  measurement: { vertices: ContourVertex[] }
}

/**
 * Length and width of a plain rectangle, or null. It looks at the corners and not at the stored mode,
 * which an undo sets to "contour" even when it brings a clean rectangle back.
 */
export function rectangleDimsFromRoom(
  room: Pick<MeasuredRoom, 'measurement'>,
): { lengthM: number; widthM: number } | null {
  const { vertices } = room.measurement
  const [a, b, c, d] = vertices
  if (!a || !b || !c || !d || vertices.length !== 4 || vertices.some((vertex) => vertex.arc))
    return null
  if (a.yMm !== b.yMm || b.xMm !== c.xMm || c.yMm !== d.yMm || d.xMm !== a.xMm) return null
  const lengthM = Math.abs(b.xMm - a.xMm) / 1000
  const widthM = Math.abs(c.yMm - b.yMm) / 1000
  return lengthM && widthM ? { lengthM, widthM } : null
}

/** A room that nobody has begun to measure. */
export const isUnmeasuredRoom = (room: MeasuredRoom): boolean =>
  !room.contourSketch?.points?.length && hasNobodysSizes(room)

/**
 * A new room holds a 3 × 3 m contour, since the service needs a valid one. Until somebody types a size
 * or confirms a drawing nothing shows these sizes or adds them up.
 */
export function hasNobodysSizes(room: MeasuredRoom): boolean {
  if (room.dimensionsConfirmed !== false || room.activeMeasurementSource === 'legacy') return false
  const size = rectangleDimsFromRoom(room)
  const start = room.measurement.vertices[0]
  return size?.lengthM === 3 && size.widthM === 3 && start?.xMm === 0 && start.yMm === 0
}
