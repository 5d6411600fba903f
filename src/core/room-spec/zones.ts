// Ceiling levels of another height: whether they fit the room, and which ceiling hangs over a point.

import { type Checked, type Fields, fieldsOf } from '../unknown-values.ts'
import type { ConvexZone } from './cutting.ts'
import {
  FAULT,
  isConfirmed,
  isInteger,
  isText,
  originOf,
  readBoundary,
  readEach,
  readLevelHeightMm,
} from './feature-rules.ts'
import {
  areaOf,
  insideConvex,
  insideOrOnBoundary,
  isConvex,
  orientationOf,
  type Polygon,
} from './polygons.ts'
import type { PlanPoint, RoomSpec, SpecVertex, SpecZonePoint } from './types.ts'

const PROBE = 1e-4
const MIN_AREA_M2 = 1e-4
const MAX_OUTSIDE = 1e-4

const TEXT = {
  sameHeight: 'высота совпадает с основной — отдельный уровень не нужен.',
  lostVertex: (vertexId: string) => `вершины контура «${vertexId}» больше нет.`,
  noArea: 'граница вырождена.',
  notConvex:
    'в этой версии граница уровня должна быть выпуклой (например, прямоугольник). Сложную форму разбейте на несколько уровней.',
  outside: 'точка границы вне помещения.',
}

/** A checked level, ready to cut the room with. */
export interface Level extends ConvexZone {
  id: string
  height: number
  boundary: SpecZonePoint[]
  origin: string
  confirmed: boolean
}

interface Surroundings {
  vertices: readonly SpecVertex[]
  outline: Polygon
  baseHeightMm: number
}

export function normaliseZones(stored: unknown, room: Surroundings): Checked<Level[]> {
  return readEach<Level>(stored, 'ceilingZones', (item, id, label) => {
    const heightMm = readLevelHeightMm(item, label)
    if (heightMm.error !== undefined) return heightMm
    if (heightMm.value === room.baseHeightMm) return { error: `${label}: ${TEXT.sameHeight}` }
    const placed = placeBoundary(item, label, room.vertices)
    if (placed.error !== undefined) return placed
    const boundary = placed.value
    const orientation = orientationOf(boundary)
    const fault = shapeFault({ boundary, orientation }, room.outline)
    if (fault !== null) return { error: `${label}: ${fault}` }
    const [origin, confirmed] = [originOf(item), isConfirmed(item)]
    return {
      value: { id, height: heightMm.value / 1000, boundary, orientation, origin, confirmed },
    }
  })
}

/** The first level over the point counts; without one, the base ceiling. */
export function heightAt(
  levels: readonly (ConvexZone & { height: number })[],
  baseHeight: number,
  point: PlanPoint,
): number {
  const level = levels.find((zone) => insideConvex(point, zone.boundary, zone.orientation))
  return level ? level.height : baseHeight
}

/** As `heightAt`, without a list of levels: furniture asks for thousands of places at a time. */
export function ceilingHeightAt(
  { height, ceilingZones }: Pick<RoomSpec, 'height' | 'ceilingZones'>,
  point: PlanPoint,
): number {
  const level = ceilingZones.find(
    ({ kind, boundary }) =>
      kind === 'zone' && insideConvex(point, boundary, orientationOf(boundary)),
  )
  return level ? level.height : height
}

/** The point 0.1 mm beside a line, to ask which ceiling hangs on that side. */
export function beside(point: PlanPoint, direction: PlanPoint): PlanPoint {
  return { x: point.x + direction.x * PROBE, z: point.z + direction.z * PROBE }
}

/** The levels of a finished record, without its base ceiling. */
export function levelsOf({ ceilingZones }: Pick<RoomSpec, 'ceilingZones'>) {
  return ceilingZones.flatMap((zone) =>
    zone.kind === 'zone' ? [{ ...zone, orientation: orientationOf(zone.boundary) }] : [],
  )
}

function placeBoundary(
  item: Fields,
  label: string,
  vertices: readonly SpecVertex[],
): Checked<SpecZonePoint[]> {
  const stored = readBoundary(item, label)
  if (stored.error !== undefined) return stored
  const boundary: SpecZonePoint[] = []
  for (const point of stored.value) {
    const { vertexId, id, xMm, yMm } = fieldsOf(point)
    if (typeof vertexId === 'string') {
      const vertex = vertices.find((one) => one.id === vertexId)
      if (!vertex) return { error: `${label}: ${TEXT.lostVertex(vertexId)}` }
      boundary.push({ vertexId, x: vertex.x, z: vertex.z })
    } else if (isInteger(xMm) && isInteger(yMm) && isText(id)) {
      boundary.push({ id, x: xMm / 1000, z: yMm / 1000 })
    } else return { error: FAULT.badBoundaryPoint(label) }
  }
  return { value: boundary }
}

function shapeFault({ boundary, orientation }: ConvexZone, outline: Polygon): string | null {
  // Not written with `<`: absurd coordinates make the area no number at all, which is refused, too.
  if (!(areaOf(boundary) >= MIN_AREA_M2)) return TEXT.noArea
  // A star turns one way at every corner too, but its tips lie outside its own sides.
  const isSimple = boundary.every((point) => insideConvex(point, boundary, orientation))
  if (!isSimple || !isConvex(boundary)) return TEXT.notConvex
  const isInside = boundary.every((point) => insideOrOnBoundary(point, outline, MAX_OUTSIDE))
  return isInside ? null : TEXT.outside
}
