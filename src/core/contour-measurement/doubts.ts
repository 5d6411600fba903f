// Why a solved shape may still not be the room, and to which corner one more diagonal would tell. Decided once for all
// who get the shape: the measurer reads it beside his drawing, the workshop on its sheet.
import type { ContourSketch, SketchPoint } from '../contour-sketch/types.ts'
import { isInnerDiagonal } from '../measurement-plan/index.ts'
import type { ContourVertex } from '../measurement-plan/types.ts'
import { collectFitConstraints, constrainedPoints, toXY } from './constraints.ts'
import { evaluateMeasurement } from './evaluate.ts'
import { findWeakness } from './hidden-weakness.ts'
import { isKeptContour } from './kept-contour.ts'
import { findOtherRoom, shiftsBetween, turnsAsDrawn } from './other-room.ts'
import { edgeKey, isRightAngleConfirmed } from './record.ts'
import type { ContourMeasurement, SolvedContour, SolvedPoint } from './types.ts'

export const TAPE_SLIP_MM = 5

interface ShakyCorner {
  pointId: string
  /** How far the corner may really lie from its solved place. */
  shiftMm: number
}

interface Doubt {
  /** The corner to which one more diagonal would tell. */
  measureToId: string
  /** Null where nothing speaks against the shape, but no number is left over that could. */
  shaky: ShakyCorner | null
}

// Doubts are remembered, since the editor asks for them at every redraw.
const doubts = new WeakMap<SolvedContour, Doubt | null>()

export function findDoubt(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  solved: SolvedContour,
): Doubt | null {
  const known = doubts.get(solved)
  if (known !== undefined) return known
  const isSquare = points.every(({ id }) => isRightAngleConfirmed(record, id))
  const doubt = isSquare ? null : judgeShape(points, record, solved)
  doubts.set(solved, doubt)
  return doubt
}

/** The corner to measure once more before the room's canvas is cut, if its contour comes from this drawing. */
export function findUnsureCorner(
  contour: readonly ContourVertex[],
  sketch: ContourSketch,
  record: ContourMeasurement,
): string | null {
  const { solved } = evaluateMeasurement(sketch.points, sketch.closed, record)
  if (!solved || !isKeptContour(contour, sketch, record)) return null
  const doubt = findDoubt(sketch.points, record, { ...solved, points: [...contour] })
  return doubt?.shaky ? doubt.measureToId : null
}

function judgeShape(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  solved: SolvedContour,
): Doubt | null {
  const shaky = findShakyCorner(points, record, solved)
  const constraints = collectFitConstraints(points, record)
  // With just as many numbers as the shape needs, a misread one gives another room in which all agree.
  if (!shaky && constraints.length > 2 * points.length - 3) return null
  const held = constraints.flatMap(constrainedPoints)
  const countAt = (corner: number) => held.filter((place) => place === corner).length
  const [next] = points
    .map(({ id }, corner) => ({ id, corner, count: id === shaky?.pointId ? 0 : countAt(corner) }))
    .filter(({ corner }) => hasDiagonalLeft(corner, record, solved.points))
    .sort((a, b) => a.count - b.count)
  const measureToId = next?.id ?? shaky?.pointId
  return measureToId === undefined ? null : { measureToId, shaky }
}

/** Whether the corner has a diagonal that is not measured yet and doesn't run through a wall. */
function hasDiagonalLeft(
  corner: number,
  { diagonals = {} }: ContourMeasurement,
  room: readonly SolvedPoint[],
): boolean {
  const idOf = (index: number) => room[index]?.id ?? ''
  return room.some(
    (_, other) =>
      !diagonals[edgeKey(idOf(corner), idOf(other))] && isInnerDiagonal(room, corner, other),
  )
}

/** A corner whose place sways with the tape's errors, or that lies elsewhere in another room with the same numbers. */
function findShakyCorner(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  solved: SolvedContour,
): ShakyCorner | null {
  const sway = findSwayingCorner(points, record, solved)
  const shape = solved.points.map(toXY)
  const other = findOtherRoom(points, record, shape)
  if (!other) return sway
  const shifts = shiftsBetween(shape, other.spots)
  const shiftMm = Math.max(...shifts)
  // A room that turns otherwise than drawn needs a finger's error, too: a swaying corner is the likelier doubt.
  if (sway && (sway.shiftMm > shiftMm || !turnsAsDrawn(points, other.spots))) return sway
  return { pointId: points[shifts.indexOf(shiftMm)]?.id ?? '', shiftMm }
}

/**
 * The sensitivity holds for small shifts only. By it a point in the middle of a straight wall would
 * fly for kilometres, while the slip can only bow the wall: by √(slip × length / 2).
 */
function findSwayingCorner(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  solved: SolvedContour,
): ShakyCorner | null {
  const sway = findWeakness(points, record, solved)
  if (!sway) return null
  const bowMm = Math.sqrt((TAPE_SLIP_MM * solved.perimeterMm) / 2)
  return { pointId: sway.pointId, shiftMm: Math.min(sway.sensitivity * TAPE_SLIP_MM, bowMm) }
}
