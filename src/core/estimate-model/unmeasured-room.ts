// Whether anybody has measured a room. The page and the printed estimate have to agree on it.

import { buildRectangle } from '../measurement-plan/index.ts'
import type { ContourVertex } from '../measurement-plan/types.ts'
import type { EstimateRoom, RoomMeasurement } from './types.ts'

const START_SIDE_MM = 3000

/** What a new room holds until somebody measures it, since the service needs a valid contour. */
export const startMeasurement = (): RoomMeasurement => ({
  mode: 'rectangle',
  vertices: buildRectangle({ lengthMm: START_SIDE_MM, widthMm: START_SIDE_MM }),
  heightMm: null,
  validationStatus: 'ok',
  validationError: null,
  calculated: null,
})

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

/** Nobody has typed a size or begun a drawing. */
export const isUnmeasuredRoom = (room: MeasuredRoom): boolean =>
  !room.contourSketch?.points?.length && hasStartSizes(room)

/** Until somebody types a size or confirms a drawing nothing shows the first sizes or adds them up. */
export function hasStartSizes(room: MeasuredRoom): boolean {
  if (room.dimensionsConfirmed !== false || room.activeMeasurementSource === 'legacy') return false
  const size = rectangleDimsFromRoom(room)
  const start = room.measurement.vertices[0]
  const startM = START_SIDE_MM / 1000
  return size?.lengthM === startM && size.widthM === startM && start?.xMm === 0 && start.yMm === 0
}
