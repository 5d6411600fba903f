// Why a solved shape may still not be the room, and to which corner one more diagonal would tell. Decided once for all
// who get the shape: the measurer reads it beside his drawing, the workshop on its sheet.
import type { ContourSketch, SketchPoint } from '../contour-sketch/types.ts'
import type { ContourVertex } from '../measurement-plan/types.ts'
import { collectFitConstraints, constrainedPoints, toXY } from './constraints.ts'
import { evaluateMeasurement } from './evaluate.ts'
import { findWeakness } from './hidden-weakness.ts'
import { isKeptContour } from './kept-contour.ts'
import { findOtherRoom, shiftsBetween, turnsAsDrawn } from './other-room.ts'
import { isRightAngleConfirmed } from './record.ts'
import type { ContourMeasurement, SolvedContour } from './types.ts'

export const TAPE_SLIP_MM = 5

interface ShakyCorner {
  pointId: string
  /** How far the corner may really lie from its solved place. */
  shiftMm: number
}

/** `shiftMm` is null where nothing speaks against the shape, but no number is left over that could. */
type Doubt = ShakyCorner | { pointId: string; shiftMm: null }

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
  const doubt = isSquare
    ? null
    : (findShakyCorner(points, record, solved) ?? findUnchecked(points, record))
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
  return doubt && doubt.shiftMm !== null ? doubt.pointId : null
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

/**
 * With just as many numbers as the shape needs, a misread one gives another room in which all agree. The corner that
 * the fewest numbers hold still has an unmeasured diagonal.
 */
function findUnchecked(points: readonly SketchPoint[], record: ContourMeasurement): Doubt | null {
  const constraints = collectFitConstraints(points, record)
  if (points.length === 3 || constraints.length > 2 * points.length - 3) return null
  const held = constraints.flatMap(constrainedPoints)
  const counts = points.map((_, index) => held.filter((place) => place === index).length)
  return { pointId: points[counts.indexOf(Math.min(...counts))]?.id ?? '', shiftMm: null }
}
