// The sketch and its points. Letters follow the order on the screen; ids stay with their point,
// because typed lengths and right angles are kept under them.

import {
  DEFAULT_SNAP_DEGREES,
  directionDeg,
  distance,
  NO_LENGTH,
  normaliseTurnDeg,
  type Position,
  pointToward,
  snapPerpendicular,
  snapRightAngle,
} from './snapping.ts'
import type { ContourSketch, SketchPoint } from './types.ts'

export const MIN_POINTS_TO_CLOSE = 3
/** The company's service refuses an estimate with a longer sketch. */
export const MAX_SKETCH_POINTS = 64

const TEXT = {
  closed: 'Контур уже замкнут — новые точки добавляются вставкой на сторону, а не рисованием.',
  tooManyPoints: `В чертеже не может быть больше ${MAX_SKETCH_POINTS} точек.`,
  noPoint: (id: string) => `Точка ${id} не найдена в наброске.`,
  noSide: 'Такой стороны контура не существует.',
  noAngleYet: 'Угол последней стороны можно задать только начиная с третьей точки контура.',
  noLength: 'Сторона нулевой длины — сначала переместите точку.',
}

export interface AddPointOptions {
  snap?: boolean
  snapDegrees?: number
  perpendicularOnly?: boolean
}

export function createSketch(): ContourSketch {
  return { points: [], closed: false, nextSeq: 1 }
}

export function addPoint(
  sketch: ContourSketch,
  xy: Position,
  {
    snap = true,
    snapDegrees = DEFAULT_SNAP_DEGREES,
    perpendicularOnly = false,
  }: AddPointOptions = {},
): { sketch: ContourSketch; snapped: boolean } {
  if (sketch.closed) throw new Error(TEXT.closed)
  const points = copyPoints(sketch)
  const [prevPrev, prev] = [points.at(-2), points.at(-1)]
  let placed = { point: xy, snapped: false }
  if (snap && perpendicularOnly) placed = snapPerpendicular(prevPrev, prev, xy)
  else if (snap) placed = snapRightAngle(prevPrev, prev, xy, snapDegrees)
  return {
    sketch: withNewPoint(sketch, points.length, placed.point),
    snapped: placed.snapped,
  }
}

export function insertPointOnEdge(
  sketch: ContourSketch,
  edgeIndex: number,
  xy: Position,
): ContourSketch {
  if (!Number.isInteger(edgeIndex) || edgeIndex < 0 || edgeIndex >= sideCount(sketch))
    throw new Error(TEXT.noSide)
  return withNewPoint(sketch, edgeIndex + 1, xy)
}

export function movePoint(sketch: ContourSketch, pointId: string, xy: Position): ContourSketch {
  const points = copyPoints(sketch)
  points[indexOfPoint(points, pointId)] = { id: pointId, x: xy.x, y: xy.y }
  return { points, closed: sketch.closed, nextSeq: sketch.nextSeq }
}

/** Too few points left for a closed outline open it again, so that the drawing stays in sight. */
export function deletePoint(sketch: ContourSketch, pointId: string): ContourSketch {
  const points = copyPoints(sketch)
  points.splice(indexOfPoint(points, pointId), 1)
  const closed = sketch.closed && points.length >= MIN_POINTS_TO_CLOSE
  return { points, closed, nextSeq: sketch.nextSeq }
}

/** How far the last side turns from the one before it; clockwise on the screen is positive. */
export function lastSegmentAngleDeg(sketch: ContourSketch): number | null {
  const [before, from, last] = copyPoints(sketch).slice(-3)
  if (!before || !from || !last) return null
  return normaliseTurnDeg(directionDeg(from, last) - directionDeg(before, from))
}

export function setLastSegmentAngle(sketch: ContourSketch, angleDeg: number): ContourSketch {
  const [before, from, last] = copyPoints(sketch).slice(-3)
  if (!before || !from || !last) throw new Error(TEXT.noAngleYet)
  const length = distance(from, last)
  if (length < NO_LENGTH) throw new Error(TEXT.noLength)
  const turned = pointToward(from, directionDeg(before, from) + angleDeg, length)
  const points = [...copyPoints(sketch).slice(0, -1), { id: last.id, ...turned }]
  return { points, closed: sketch.closed, nextSeq: sketch.nextSeq }
}

/** An open outline has no side from its last point back to the first. */
export function sideCount(sketch: ContourSketch): number {
  const count = copyPoints(sketch).length
  if (count < 2) return 0
  return sketch.closed ? count : count - 1
}

/** A stored draft without a list of points counts as empty. */
export function copyPoints(sketch: ContourSketch): SketchPoint[] {
  if (!Array.isArray(sketch.points)) return []
  return sketch.points.map(({ id, x, y }) => ({ id, x, y }))
}

function withNewPoint(sketch: ContourSketch, position: number, xy: Position): ContourSketch {
  const points = copyPoints(sketch)
  if (points.length >= MAX_SKETCH_POINTS) throw new Error(TEXT.tooManyPoints)
  const seq = freeSeq(points, sketch.nextSeq)
  points.splice(position, 0, { id: `p${seq}`, x: xy.x, y: xy.y })
  return { points, closed: sketch.closed, nextSeq: seq + 1 }
}

/** The service mends a damaged `nextSeq` by counting points, which may repeat an id still in use. */
function freeSeq(points: SketchPoint[], nextSeq: number): number {
  const used = new Set(points.map((point) => point.id))
  // Beyond the safe integers adding 1 changes nothing, and the search below would not end.
  const usable = nextSeq > 0 && Number.isSafeInteger(nextSeq + points.length)
  let seq = usable ? nextSeq : points.length + 1
  while (used.has(`p${seq}`)) seq += 1
  return seq
}

function indexOfPoint(points: SketchPoint[], pointId: string): number {
  const index = points.findIndex((point) => point.id === pointId)
  if (index < 0) throw new Error(TEXT.noPoint(pointId))
  return index
}
