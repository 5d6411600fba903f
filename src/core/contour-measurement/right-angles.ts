// Solves a room whose every corner is a confirmed right angle: the sketch gives only the turns, the
// typed lengths add up along two axes, and one missing side per axis follows from the others.
import type { SketchPoint } from '../contour-sketch/types.ts'
import {
  checkMeasuredDiagonals,
  findContourFault,
  normaliseAngleDeg,
  solvedFigures,
  type Turn,
  turnSigns,
} from './checks.ts'
import {
  collectFitConstraints,
  FIT_REPORT_MM,
  fitResiduals,
  flatCoordinates,
  toXY,
} from './constraints.ts'
import { fitMeasurement } from './fit.ts'
import { edgeKey, MIN_EDGE_INPUT_MM, sketchEdgePairs } from './record.ts'
import type {
  AxisConflict,
  ContourMeasurement,
  MeasurementEvaluation,
  SolvedEdgeLength,
  SolvedPoint,
} from './types.ts'

/** Misclosure of an axis that is left to the closing side instead of being called a contradiction. */
const CLOSURE_TOLERANCE_MM = 15

/** How far the sum of the drawn turns may be from a full round. */
const TURN_SUM_TOLERANCE_DEG = 20

/** Stands in for a side of unknown length where the fit only needs a place to start from. */
const GUESSED_SIDE_MM = 1000

const TEXT = {
  ambiguousTurn:
    'В одной из вершин направление поворота неоднозначно на черновике — ' +
    'перерисуйте угол или снимите подтверждение прямого угла в этой точке.',
  turnSum:
    'Контур на черновике не похож на ортогональную фигуру, хотя все углы отмечены как прямые. ' +
    'Проверьте форму на черновике или уберите отметку прямого угла там, где на самом деле не 90°.',
  missing: (keys: string[]) =>
    'Не хватает размеров, чтобы рассчитать форму. ' +
    `Измерьте ещё ${keys.length === 1 ? 'сторону' : 'стороны'}: ${keys.join(', ')}.`,
  tooShort: (key: string) =>
    `По введённым размерам сторона ${key} получилась короче ${MIN_EDGE_INPUT_MM} мм — ` +
    'проверьте размеры на этой оси.',
  closure: (discrepancyMm: number, keys: string[]) =>
    `Введённые размеры не сходятся: расхождение ${discrepancyMm} мм ` +
    `между сторонами ${keys.join(', ')}. Проверьте эти размеры.`,
  solved: 'Форма рассчитана.',
}

/**
 * Sides keep the order of the contour, because walk takes the side at index - 1 as the one that
 * arrives at a corner.
 */
interface Side {
  key: string
  axis: 'x' | 'y'
  /** Which way along its axis the walk goes. */
  sign: Turn
  /**
   * Null marks a side without a typed length, the case that solveAxis derives or asks for.
   */
  typedMm: number | null
}

/** The solved lengths of one axis by side key, or what stands in their way. */
type AxisAnswer =
  | { lengths: Map<string, SolvedEdgeLength> }
  | { conflict: AxisConflict }
  | { evaluation: MeasurementEvaluation }

/**
 * Expects every corner to be confirmed as a right angle and does not check it. Turns give each
 * side an axis and a sign, then each axis is solved on its own. Diagonals are compared only once
 * both axes have their lengths.
 */
export function evaluateRightAngledMeasurement(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
): MeasurementEvaluation {
  const turns = turnSigns(points)
  // One undecided turn would send all the sides after it the wrong way, so nothing is laid out
  // until every turn is known.
  if (!turns.every((turn) => turn !== null))
    return { status: 'unsupported-skew', message: TEXT.ambiguousTurn }
  if (!isFullRound(turns)) return { status: 'unsupported-skew', message: TEXT.turnSum }

  const sides = layOutSides(points, record, turns)
  const lengths = new Map<string, SolvedEdgeLength>()
  const conflicts: AxisConflict[] = []
  // A misclosure on x still lets y be solved, so both conflicts can be reported together. It also
  // outranks missing or too short sides on y. Without a conflict, the first axis that cannot be
  // solved ends the evaluation.
  for (const axis of ['x', 'y'] as const) {
    const answer = solveAxis(sides.filter((side) => side.axis === axis))
    if ('conflict' in answer) conflicts.push(answer.conflict)
    else if ('lengths' in answer) for (const [key, side] of answer.lengths) lengths.set(key, side)
    else if (conflicts.length === 0) return answer.evaluation
  }
  return conflicts.length > 0
    ? spreadMisclosure(points, record, sides, lengths, conflicts)
    : compareWithDiagonals(points, record, sides, lengths)
}

/**
 * Either drawing direction will do, as the sign of the sum is dropped. An L-shape has five turns
 * one way and one back: 450 - 90 = 360. The sum moves in steps of 90, so the tolerance accepts
 * exactly one full round.
 */
export function isFullRound(turns: readonly Turn[]): boolean {
  const sumDeg = turns.reduce<number>((sum, turn) => sum + turn * 90, 0)
  return Math.abs(Math.abs(sumDeg) - 360) <= TURN_SUM_TOLERANCE_DEG
}

/** The first side runs along the positive x axis: the drawing's place on the screen says nothing. */
function layOutSides(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  turns: readonly Turn[],
): Side[] {
  let directionDeg = 0
  return sketchEdgePairs(points, true).map(([from, to], index) => {
    // The turn at the corner where a side starts gives its direction; the first side is fixed at 0
    // and skips its turn. Directions 0 and 90 count as positive, 180 and 270 as negative, so the
    // sign below needs an angle from 0 up to 360, where -90 appears as 270.
    if (index > 0) directionDeg = normaliseAngleDeg(directionDeg + (turns[index] ?? 0) * 90)
    const key = edgeKey(from, to)
    return {
      key,
      axis: directionDeg % 180 === 0 ? 'x' : 'y',
      sign: directionDeg < 180 ? 1 : -1,
      typedMm: record.edges[key]?.lengthMm ?? null,
    }
  })
}

/**
 * Signed lengths along a closed contour add up to zero on each axis. That yields one unknown side,
 * or with none missing, a check of the typed ones.
 */
function solveAxis(sides: Side[]): AxisAnswer {
  const missing = sides.filter((side) => side.typedMm === null)
  const known = sides.filter((side) => side.typedMm !== null)
  const [derived, ...others] = missing
  if (others.length > 0) return { evaluation: underConstrained(missing) }

  const lengths = new Map<string, SolvedEdgeLength>()
  for (const { key, typedMm } of known)
    lengths.set(key, { lengthMm: typedMm ?? 0, source: 'measured' })
  // Sides of 4000 out and 3990 back leave 10, which passes with the typed lengths unchanged; 4000
  // and 3980 leave 20, a conflict.
  const sumMm = known.reduce((sum, side) => sum + side.sign * (side.typedMm ?? 0), 0)
  if (!derived)
    return Math.abs(sumMm) > CLOSURE_TOLERANCE_MM
      ? { conflict: describeAxisConflict(known, Math.abs(sumMm)) }
      : { lengths }

  // The missing side takes up the whole remainder. With 5000 out and 2000 back the sum is 3000, so
  // a side running back gets 3000. If it ran outwards it would get -3000, which the minimum below
  // also rejects.
  const lengthMm = -sumMm * derived.sign
  if (lengthMm < MIN_EDGE_INPUT_MM) return { evaluation: derivedTooShort(derived, known) }
  lengths.set(derived.key, { lengthMm, source: 'derived' })
  return { lengths }
}

function underConstrained(missing: Side[]): MeasurementEvaluation {
  const missingEdgeKeys = missing.map((side) => side.key)
  return { status: 'under-constrained', message: TEXT.missing(missingEdgeKeys), missingEdgeKeys }
}

function derivedTooShort({ key }: Side, known: Side[]): MeasurementEvaluation {
  return {
    status: 'conflict',
    conflictKind: 'derived-too-short',
    message: TEXT.tooShort(key),
    derivedEdgeKey: key,
    conflictEdgeKeys: [...known.map((side) => side.key), key],
  }
}

/**
 * Called only when the axis has no missing side, so the two sums cover it completely and differ by
 * discrepancyMm.
 */
function describeAxisConflict(known: Side[], discrepancyMm: number): AxisConflict {
  const running = (sign: Turn) => known.filter((side) => side.sign === sign)
  const keys = (sides: Side[]) => sides.map((side) => side.key)
  const sumMm = (sides: Side[]) => sides.reduce((sum, side) => sum + (side.typedMm ?? 0), 0)
  return {
    discrepancyMm,
    sideAKeys: keys(running(1)),
    sideASumMm: sumMm(running(1)),
    sideBKeys: keys(running(-1)),
    sideBSumMm: sumMm(running(-1)),
  }
}

/** A few centimetres are spread over the walls as corrections; more is a number to take again. */
function spreadMisclosure(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  sides: Side[],
  lengths: Map<string, SolvedEdgeLength>,
  axisConflicts: AxisConflict[],
): MeasurementEvaluation {
  // The worse axis gives the figure, while the keys below name the sides of every axis in
  // conflict.
  const discrepancyMm = Math.max(...axisConflicts.map((conflict) => conflict.discrepancyMm))
  const conflictEdgeKeys = axisConflicts.flatMap((axis) => [...axis.sideAKeys, ...axis.sideBKeys])
  const closure: MeasurementEvaluation = {
    status: 'conflict',
    conflictKind: 'closure',
    message: TEXT.closure(discrepancyMm, conflictEdgeKeys),
    conflictEdgeKeys,
    discrepancyMm,
    axisConflicts,
  }
  // The fit needs a start for every corner, even if the other axis was left unsolved. Typed
  // lengths come first, then derived ones, then the guess.
  const start = walk(points, sides, (side) => {
    return side.typedMm ?? lengths.get(side.key)?.lengthMm ?? GUESSED_SIDE_MM
  })
  const fitted = fitMeasurement(points, record, start.map(toXY), closure)
  // A fit that neither solves the room nor names a suspect gives way to the closure conflict,
  // which lists the sides and sums of each axis.
  return fitted.status === 'solved' || fitted.suspect ? fitted : closure
}

function compareWithDiagonals(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  sides: Side[],
  lengths: Map<string, SolvedEdgeLength>,
): MeasurementEvaluation {
  // Both axes are solved here, so every side has a length and the 0 is not reached.
  const solved = walk(points, sides, (side) => lengths.get(side.key)?.lengthMm ?? 0)
  const fault = findContourFault(solved)
  if (fault) return fault

  // Only diagonals are kept: the sides have already been checked by their sums, and the right
  // angles are built into the walk.
  const diagonals = collectFitConstraints(points, record).filter(({ kind }) => kind === 'diagonal')
  const residuals = fitResiduals(flatCoordinates(solved.map(toXY)), diagonals)
  if (residuals.some((residualMm) => Math.abs(residualMm) >= FIT_REPORT_MM)) {
    // Small diagonal misfits leave the shape as it is. From FIT_REPORT_MM on, the walked corners
    // become the start of a fit, and the misfit found here goes along with it.
    const firstMisfit = checkMeasuredDiagonals(solved, record, 0)
    if (firstMisfit) return fitMeasurement(points, record, solved.map(toXY), firstMisfit)
  }
  return {
    status: 'solved',
    message: TEXT.solved,
    solved: {
      points: solved,
      edgeLengthsMm: Object.fromEntries(
        sides.flatMap(({ key }) => {
          // These are the typed or derived lengths, not distances between the solved corners. The
          // closing side may therefore differ slightly from its drawn length when an axis was
          // accepted with a small misclosure.
          const side = lengths.get(key)
          return side ? [[key, side]] : []
        }),
      ),
      ...solvedFigures(solved),
    },
  }
}

/** Where each corner lies. The last side is not walked: it closes whatever misclosure remains. */
function walk(
  points: readonly SketchPoint[],
  sides: Side[],
  lengthMm: (side: Side) => number,
): SolvedPoint[] {
  let xMm = 0
  let yMm = 0
  return points.map(({ id }, index) => {
    // The first corner has no arriving side and stays at 0,0. Each later one adds a single side to
    // the running position, so the corners must be visited in order.
    const arriving = sides[index - 1]
    if (arriving?.axis === 'x') xMm += arriving.sign * lengthMm(arriving)
    if (arriving?.axis === 'y') yMm += arriving.sign * lengthMm(arriving)
    return { id, xMm, yMm }
  })
}
