// Which diagonals the plan of a room shows: those that were measured, or one for reference.

import { edgeKeyIds } from './contour-measurement/index.ts'
import type { EstimateRoom } from './estimate-model/types.ts'
import type { ContourVertex } from './measurement-plan/types.ts'

export interface SchemeDiagonal {
  /** Positions of both ends in the room's contour. */
  a: number
  b: number
  lengthMm: number
  source: 'measured' | 'calculated'
}

type SchemeRoom = Partial<
  Pick<EstimateRoom, 'activeMeasurementSource' | 'contourSketch' | 'contourMeasurement'>
> & { measurement: Pick<EstimateRoom['measurement'], 'vertices' | 'validationStatus'> }

export function roomSchemeDiagonals(room: SchemeRoom | null | undefined): SchemeDiagonal[] {
  const vertices = room?.measurement?.vertices ?? []
  if (!room || vertices.length < 4) return []
  const measured = measuredDiagonals(room)
  if (measured.length > 0) return measured
  const [a, , c] = vertices
  if (!a || !c || vertices.length !== 4 || room.measurement.validationStatus !== 'ok') return []
  const lengthMm = Math.round(Math.hypot(c.xMm - a.xMm, c.yMm - a.yMm))
  return [{ a: 0, b: 2, lengthMm, source: 'calculated' }]
}

function measuredDiagonals(room: SchemeRoom): SchemeDiagonal[] {
  const { measurement, contourSketch, contourMeasurement } = room
  const points = contourSketch?.points ?? []
  if (room.activeMeasurementSource !== 'sketch' || !isSameContour(points, measurement.vertices))
    return []
  const isSide = (a: number, b: number) => [0, 1, points.length - 1].includes(Math.abs(a - b))
  return Object.entries(contourMeasurement?.diagonals ?? {})
    .flatMap(([key, entry]): SchemeDiagonal[] => {
      const lengthMm = entry?.lengthMm
      const [a = -1, b = -1] = edgeKeyIds(key).map((id) => points.findIndex((p) => p.id === id))
      if (!(Number.isFinite(lengthMm) && lengthMm > 0) || a < 0 || b < 0 || isSide(a, b)) return []
      return [{ a, b, lengthMm, source: 'measured' }]
    })
    .sort((one, other) => one.a - other.a || one.b - other.b)
}

/**
 * A contour taken from the sketch bears the ids of its points. A sketch that was redrawn since and
 * never confirmed would put its lengths on corners that they were not measured between.
 */
function isSameContour(points: { id: string }[], vertices: ContourVertex[]): boolean {
  return (
    points.length === vertices.length &&
    points.every((point, index) => point.id === vertices[index]?.id)
  )
}
