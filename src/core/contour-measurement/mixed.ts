// Solves a room that has slanted walls or corners not confirmed as right: walks along the right
// angles, places further points from two known distances each, and compares all with the tape.
import type { SketchPoint } from '../contour-sketch/types.ts'
import {
  checkConfirmedRightAngles,
  checkMeasuredDiagonals,
  checkMeasuredEdges,
  findContourFault,
  LENGTH_TOLERANCE_MM,
  normaliseAngleDeg,
  roundWhole,
  solvedFigures,
  turnSigns,
} from './checks.ts'
import {
  collectFitConstraints,
  constraintAngleDeg,
  FIT_REPORT_MM,
  type FitConstraint,
  fitResiduals,
  flatCoordinates,
  type XY,
} from './constraints.ts'
import { describeStability, fitMeasurement } from './fit.ts'
import { leastSquaresFit } from './least-squares.ts'
import { edgeKey, isRightAngleConfirmed, MIN_EDGE_INPUT_MM, sketchEdgePairs } from './record.ts'
import type { ContourMeasurement, MeasurementEvaluation, SolvedPoint } from './types.ts'

/** A confirmed right angle further off than this does not count as met exactly. */
const EXACT_ANGLE_DEG = 0.5

const TEXT = {
  sidesFirst: (count: number) =>
    `Сначала измерьте все стороны контура (осталось ${count}), потом при необходимости — диагонали.`,
  ambiguousTurn:
    'Направление поворота в точке с подтверждённым прямым углом неоднозначно на черновике — ' +
    'перерисуйте угол или снимите подтверждение прямого угла в этой точке.',
  zeroFirstSide: 'Первая сторона черновика имеет нулевую длину.',
  openTriangle:
    'Размеры вокруг одной из точек не сходятся в треугольник. ' +
    'Проверьте стороны и диагонали рядом с ней.',
  unplaced: (count: number) =>
    `Размеров не хватает, чтобы рассчитать ${count === 1 ? 'одну из точек' : `${count} точки`} ` +
    'контура. Измерьте диагональ между любыми двумя точками рядом с ней — ' +
    'не обязательно от первой точки.',
  solved: 'Форма с косыми углами рассчитана по сторонам и подтверждённым прямым углам.',
}

/** Where points lie so far, by their place in the sketch; a point not placed yet is missing. */
type Placed = Map<number, XY>

/** The two known points and distances from which a point was to be placed, and where it may lie. */
interface Trilateration {
  referenceIndexes: [number, number]
  candidates: [XY, XY] | null
}

export function evaluateMixedMeasurement(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
): MeasurementEvaluation {
  const missing = findMissingSides(points, record)
  if (missing) return missing
  const directions = followRightAngles(points, record)
  if (!directions) return { status: 'unsupported-skew', message: TEXT.ambiguousTurn }
  const expected = scaleSketch(points, record)
  if (!expected) return { status: 'invalid', message: TEXT.zeroFirstSide }

  const placed = walkDirections(points, record, directions)
  const failure = placeByDistances(points, record, placed, expected)
  const guess = expected.map((place, index) => placed.get(index) ?? place)
  if (failure) return fitMeasurement(points, record, guess, failure)
  return judgePlacedPoints(points, record, guess)
}

function findMissingSides(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
): MeasurementEvaluation | null {
  const missingEdgeKeys = sketchEdgePairs(points, true)
    .map(([from, to]) => edgeKey(from, to))
    .filter((key) => !record.edges[key])
  if (missingEdgeKeys.length === 0) return null
  const message = TEXT.sidesFirst(missingEdgeKeys.length)
  return { status: 'needs-diagonals', message, missingEdgeKeys }
}

/**
 * Directions of the sides that right angles tie to the first side, forwards and backwards round the
 * room; null for the others. No answer when the drawing does not show which way a corner turns.
 */
function followRightAngles(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
): (number | null)[] | null {
  const turns = turnSigns(points)
  const isRight = (index: number) => isRightAngleConfirmed(record, points[index]?.id ?? '')
  const count = points.length
  const directions = points.map((_, side): number | null => (side === 0 ? 0 : null))

  let directionDeg = 0
  for (let side = 1; side < count && isRight(side); side++) {
    const turn = turns[side]
    if (!turn) return null
    directionDeg = normaliseAngleDeg(directionDeg + turn * 90)
    directions[side] = directionDeg
  }
  directionDeg = 0
  for (let side = count - 1; side > 0 && isRight((side + 1) % count); side--) {
    const turn = turns[(side + 1) % count]
    if (!turn) return null
    directionDeg = normaliseAngleDeg(directionDeg - turn * 90)
    directions[side] = directionDeg
  }
  return directions
}

function walkDirections(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  directions: readonly (number | null)[],
): Placed {
  const count = points.length
  const placed: Placed = new Map([[0, { x: 0, y: 0 }]])
  const step = (from: XY, side: number, directionDeg: number, sense: 1 | -1): XY => {
    const distanceMm = sense * (knownDistanceMm(points, record, side, (side + 1) % count) ?? 0)
    const angle = (directionDeg * Math.PI) / 180
    return {
      x: roundWhole(from.x + distanceMm * Math.cos(angle)),
      y: roundWhole(from.y + distanceMm * Math.sin(angle)),
    }
  }
  let position = { x: 0, y: 0 }
  for (let side = 0; side < count - 1; side++) {
    const directionDeg = directions[side] ?? null
    if (directionDeg === null) break
    position = step(position, side, directionDeg, 1)
    placed.set(side + 1, position)
  }
  // Where both walks meet, the second one counts; a disagreement shows in the final comparison.
  position = { x: 0, y: 0 }
  for (let side = count - 1; side > 0; side--) {
    const directionDeg = directions[side] ?? null
    if (directionDeg === null) break
    position = step(position, side, directionDeg, -1)
    placed.set(side, position)
  }
  return placed
}

/** The drawing turned and scaled so that its first side lies where the solved one does. */
function scaleSketch(points: readonly SketchPoint[], record: ContourMeasurement): XY[] | null {
  const [first, second] = points as [SketchPoint, SketchPoint]
  const dx = second.x - first.x
  const dy = second.y - first.y
  const drawn = Math.hypot(dx, dy)
  if (!(drawn >= 1e-9)) return null
  const scale = (knownDistanceMm(points, record, 0, 1) ?? 0) / drawn
  const cos = dx / drawn
  const sin = dy / drawn
  return points.map(({ x, y }) => ({
    x: ((x - first.x) * cos + (y - first.y) * sin) * scale,
    y: ((y - first.y) * cos - (x - first.x) * sin) * scale,
  }))
}

/** Adds to `placed` every point that two known distances reach; answers what stopped it, if anything. */
function placeByDistances(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  placed: Placed,
  expected: readonly XY[],
): MeasurementEvaluation | null {
  for (let placedBefore = -1; placedBefore < placed.size; ) {
    placedBefore = placed.size
    for (const [index, place] of expected.entries()) {
      const found = placed.has(index) ? null : trilaterate(points, record, placed, index)
      if (!found) continue
      if (!found.candidates) return openTriangle(points, index, found.referenceIndexes)
      const [first, second] = found.candidates
      placed.set(index, distance(second, place) < distance(first, place) ? second : first)
    }
  }
  const missingPointIds = points.filter((_, index) => !placed.has(index)).map(({ id }) => id)
  if (missingPointIds.length === 0) return null
  const message = TEXT.unplaced(missingPointIds.length)
  return { status: 'needs-diagonals', message, missingPointIds }
}

/** From the two references that lie farthest apart; null while there are no two to use. */
function trilaterate(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  placed: Placed,
  target: number,
): Trilateration | null {
  const references = points.flatMap((_, index) => {
    const centre = placed.get(index)
    const radiusMm = knownDistanceMm(points, record, target, index)
    return centre && radiusMm !== null ? [{ index, centre, radiusMm }] : []
  })
  let farthestMm = 0
  let best: [(typeof references)[number], (typeof references)[number]] | null = null
  references.forEach((a, place) => {
    for (const b of references.slice(place + 1)) {
      const apartMm = distance(a.centre, b.centre)
      if (apartMm <= farthestMm) continue
      farthestMm = apartMm
      best = [a, b]
    }
  })
  if (!best || farthestMm < MIN_EDGE_INPUT_MM) return null
  const [a, b] = best as [(typeof references)[number], (typeof references)[number]]
  return {
    referenceIndexes: [a.index, b.index],
    candidates: intersectCircles(a.centre, a.radiusMm, b.centre, b.radiusMm, LENGTH_TOLERANCE_MM),
  }
}

export function intersectCircles(
  centreA: XY,
  radiusA: number,
  centreB: XY,
  radiusB: number,
  toleranceMm: number,
): [XY, XY] | null {
  const apartMm = distance(centreA, centreB)
  if (apartMm < MIN_EDGE_INPUT_MM) return null
  const footMm = (radiusA ** 2 - radiusB ** 2 + apartMm ** 2) / (2 * apartMm)
  const heightSquared = radiusA ** 2 - footMm ** 2
  if (heightSquared < -toleranceMm * Math.max(radiusA, radiusB)) return null
  const heightMm = Math.sqrt(Math.max(0, heightSquared))
  const ux = (centreB.x - centreA.x) / apartMm
  const uy = (centreB.y - centreA.y) / apartMm
  const footX = centreA.x + footMm * ux
  const footY = centreA.y + footMm * uy
  return [
    { x: roundWhole(footX - heightMm * uy), y: roundWhole(footY + heightMm * ux) },
    { x: roundWhole(footX + heightMm * uy), y: roundWhole(footY - heightMm * ux) },
  ]
}

function openTriangle(
  points: readonly SketchPoint[],
  target: number,
  references: [number, number],
): MeasurementEvaluation {
  const idOf = (index: number) => points[index]?.id ?? ''
  return {
    status: 'conflict',
    conflictPointId: idOf(target),
    conflictReferenceIds: references.map(idOf),
    message: TEXT.openTriangle,
  }
}

function judgePlacedPoints(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  placed: readonly XY[],
): MeasurementEvaluation {
  const solved = points.map(({ id }, index) => {
    const { x, y } = placed[index] as XY
    return { id, xMm: x, yMm: y }
  })
  const fault = findContourFault(solved)
  if (fault) return fault

  const constraints = collectFitConstraints(points, record)
  if (isExact(placed, constraints)) return stepByStepResult(points, record, solved, constraints)
  const conflict =
    checkMeasuredEdges(solved, points, record) ??
    checkMeasuredDiagonals(solved, record) ??
    checkConfirmedRightAngles(solved, points, record)
  const fallback = conflict ?? stepByStepResult(points, record, solved, constraints)
  return fitMeasurement(points, record, placed, fallback)
}

function isExact(placed: readonly XY[], constraints: readonly FitConstraint[]): boolean {
  const residuals = fitResiduals(flatCoordinates(placed), constraints)
  return constraints.every((constraint, index) => {
    if (constraint.kind !== 'angle') return Math.abs(residuals[index] as number) < FIT_REPORT_MM
    const angleDeg = constraintAngleDeg(placed, constraint)
    return angleDeg !== null && Math.abs(angleDeg - 90) <= EXACT_ANGLE_DEG
  })
}

/** The fit only judges the stability here: a shape that meets every number may still be near hinged. */
function stepByStepResult(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  solved: SolvedPoint[],
  constraints: readonly FitConstraint[],
): MeasurementEvaluation {
  const fit = leastSquaresFit(
    solved.map(({ xMm, yMm }) => ({ x: xMm, y: yMm })),
    constraints,
  )
  const sides = sketchEdgePairs(points, true).map(([from, to]) => {
    const key = edgeKey(from, to)
    return [key, { lengthMm: record.edges[key]?.lengthMm ?? 0, source: 'measured' }] as const
  })
  return {
    status: 'solved',
    message: TEXT.solved,
    solved: {
      points: solved,
      edgeLengthsMm: Object.fromEntries(sides),
      ...solvedFigures(solved),
      ...describeStability(points, fit),
    },
  }
}

function knownDistanceMm(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  a: number,
  b: number,
): number | null {
  const key = edgeKey(points[a]?.id ?? '', points[b]?.id ?? '')
  return record.edges[key]?.lengthMm ?? record.diagonals?.[key]?.lengthMm ?? null
}

function distance(a: XY, b: XY): number {
  return Math.hypot(a.x - b.x, a.y - b.y)
}
