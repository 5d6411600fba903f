// What the solver makes of the typed lengths, told to the measurer: points and sides by the letters
// of the drawing, and what to measure or mend next.

import {
  edgeKey,
  findDoubt,
  sketchRightAngleVertexIds,
  TAPE_SLIP_MM,
} from '../../core/contour-measurement/index.ts'
import type {
  AxisConflict,
  ContourMeasurement,
  FitAdjustment,
  MeasurementEvaluation,
  SolvedContour,
} from '../../core/contour-measurement/types.ts'
import { pointLabel } from '../../core/contour-sketch/index.ts'
import type { ContourSketch } from '../../core/contour-sketch/types.ts'
import { formatLength, UNIT_FACTS } from '../../core/measurement-plan/index.ts'
import type { LengthUnit } from '../../core/measurement-plan/types.ts'
import { measureEdgeParts } from './sides.ts'

/** The sketch with the numbers that were evaluated, and the unit in which they are told. */
interface MeasuredSketch {
  sketch: ContourSketch
  measurement: ContourMeasurement
  unit: LengthUnit
}

/**
 * What goes beyond this is counted instead of named: eight corrections give six entries and «и ещё
 * 2».
 */
const MAX_LISTED_ADJUSTMENTS = 6

/**
 * The functions take finished letters and formatted numbers, never ids or raw millimetre readings.
 * Where a letter may be undefined, the sentence is built to read well without it.
 */
const TEXT = {
  solved: 'Форма рассчитана — проверьте и нажмите «Подтвердить замер».',
  adjusted: (items: string) => `Размеры сошлись с поправками (погрешность рулетки): ${items}.`,
  acceptAdjusted: 'Проверьте и нажмите «Принять поправки и подтвердить».',
  moreAdjustments: (count: number) => `и ещё ${count}`,
  unstable: (point: string | undefined, shiftCm: number, to: string | undefined) =>
    `⚠ Форма определена ненадёжно: ошибка рулетки в ${TAPE_SLIP_MM} мм может сдвинуть ` +
    `${point ? `точку ${point}` : 'точки'} примерно на ${shiftCm} см. ` +
    `Добавьте диагональ${to ? ` к точке ${to}` : ''} или отметьте прямые углы.`,
  unchecked: (point: string | undefined) =>
    `⚠ Проверить форму нечем: добавьте ещё одну диагональ${point ? ` к точке ${point}` : ''}.`,
  suspect: (name: string, measured: string, expected: string) =>
    `Похоже, ошибка: ${name} — введено ${measured}, а по остальным размерам выходит ≈${expected}. ` +
    'Перемерьте её (она выделена красным).',
  suspectAngle: (point: string, degrees: number) =>
    `Похоже, угол в точке ${point} не прямой — по остальным размерам ≈${degrees}°. ` +
    `Коснитесь точки ${point}, чтобы снять отметку прямого угла, или перемерьте стороны рядом.`,
  // Ends in a space because another sentence is joined straight onto it.
  missingNear: (points: string) => `Не хватает размеров рядом с ${points}. `,
  markAngles: (where: string) =>
    `Если углы в ${where} прямые — коснитесь их на чертеже (станут зелёными) или нажмите ` +
    '«Все углы прямые». Если угол не прямой — добавьте диагональ от этой точки до любой другой ' +
    '(список ниже).',
  addDiagonal: 'Добавьте диагональ от одной из них до любой другой точки контура (список ниже).',
  unequalSums: (sideA: string, sumA: string, sideB: string, sumB: string, difference: string) =>
    `${sideA} = ${sumA}, а ${sideB} = ${sumB} (разница ${difference})`,
  closure: (parts: string[]) => {
    // One group asks for one side to be erased, several ask for one from each, and the wording of
    // what gets computed must agree in number.
    const [clear, self] =
      parts.length === 1
        ? ['сотрите одну из красных сторон', 'она рассчитается сама']
        : ['сотрите по одной стороне из каждой группы', 'они рассчитаются сами']
    return (
      `Стороны не сходятся: ${parts.join('; ')}. Исправьте размер или ${clear} ` +
      `(пустое поле → «Далее») — ${self}. Диагонали тут не помогут. ` +
      'Если одна из стен косая, коснитесь её углов, чтобы снять отметку 90°.'
    )
  },
  derivedTooShort: (side: string) =>
    `По введённым размерам сторона ${side} получается короче 5 см — проверьте стороны, ` +
    'параллельные ей.',
  notRight: (point: string) =>
    `Прямой угол в точке ${point} не сходится с остальными размерами. Проверьте стороны и ` +
    'диагонали рядом с ней или снимите отметку прямого угла (коснитесь точки).',
  missingSides: (sides: string[]) =>
    'Не хватает размеров, чтобы рассчитать форму. Измерьте ещё ' +
    `${sides.length === 1 ? 'сторону' : 'стороны'} ${sides.join(', ')}.`,
  // The two reference points are mentioned as a pair or not at all, as one of them may have lost
  // its letter.
  noTriangle: (point: string, [first, second]: string[]) =>
    `Размеры вокруг точки ${point} не сходятся в треугольник` +
    `${first && second ? ` (по размерам от точки ${point} до точек ${first} и ${second})` : ''}. ` +
    'Проверьте стороны и диагонали рядом с ней.',
  clashingSide: (ends: string) =>
    `Сторона ${ends} не сходится с остальными размерами. Проверьте её или диагонали рядом с ней.`,
  clashingDiagonal: (ends: string) =>
    `Диагональ ${ends} не сходится с остальными размерами. Проверьте её или стороны.`,
}

/**
 * A branch returns null to pass the evaluation on to the next one.
 */
type Branch = (evaluation: MeasurementEvaluation, room: MeasuredSketch) => string | null

/** The first branch that answers a message counts; one that finds no letter for its point or side answers none. */
const BRANCHES: Branch[] = [
  ({ solved, status }, room) =>
    status === 'solved' && solved ? describeSolved(solved, room) : null,
  describeSuspectLength,
  describeSuspectAngle,
  describeMissingPoints,
  describeClosureConflict,
  describeTooShortSide,
  describeWrongAngle,
  describeMissingSides,
  describeBrokenTriangle,
  describeClashingLength,
]

/**
 * The order of the branches matters. The last two accept a conflict without checking that its kind
 * is theirs, so the branches for particular kinds have to be asked first.
 */
export function describeEvalMessage(evaluation: MeasurementEvaluation, room: MeasuredSketch) {
  for (const describe of BRANCHES) {
    // An empty string counts as no answer too, just like null.
    const message = describe(evaluation, room)
    if (message) return message
  }
  // When no branch can put it in the drawing's letters, the evaluation's own message is shown.
  return evaluation.message
}

/** The sides, or the diagonal, to draw in red. */
export function conflictEdgeKeySet(evaluation: MeasurementEvaluation | null): Set<string> {
  // Outside a conflict nothing is red, even if the evaluation carries keys.
  if (evaluation?.status !== 'conflict') return new Set()
  const { conflictEdgeKeys = [], conflictKind, conflictEdgeIds: [a, b] = [] } = evaluation
  const isNamed = conflictKind === 'edge' || conflictKind === 'diagonal'
  // A conflict over a single length names its two ends, so their key is built here and added to
  // those already listed. The ends p2 and p5 add the key of the line between them, which marks.ts
  // compares with its own edgeKey results.
  return new Set(isNamed && a && b ? [...conflictEdgeKeys, edgeKey(a, b)] : conflictEdgeKeys)
}

// --- A solved shape

export function describeSolved(solved: SolvedContour, room: MeasuredSketch): string {
  const corrections = describeCorrections(solved, room)
  const message = corrections ? `${corrections} ${TEXT.acceptAdjusted}` : TEXT.solved
  // Without a doubt the second part is empty, and the trim removes the space left behind.
  return `${message} ${describeDoubt(solved, room)}`.trim()
}

/** Corrections and doubts that go with an unconfirmed measurement into the room; mostly none. */
export const describeDoubts = (solved: SolvedContour, room: MeasuredSketch): string =>
  `${describeCorrections(solved, room)} ${describeDoubt(solved, room)}`.trim()

const describeCorrections = ({ adjustments = [] }: SolvedContour, room: MeasuredSketch) =>
  adjustments.length > 0 ? TEXT.adjusted(listAdjustments(adjustments, room)) : ''

function describeDoubt(solved: SolvedContour, { sketch, measurement }: MeasuredSketch): string {
  const doubt = findDoubt(sketch.points, measurement, solved)
  if (!doubt) return ''
  const { measureToId, shaky } = doubt
  // An id that has no letter any more leaves this undefined, and the text then drops the phrase
  // about the point.
  const [to] = labelsForIds(sketch, [measureToId])
  // A doubt without a shaky point means that there is nothing to check the shape against, which
  // gets the milder advice.
  if (!shaky) return TEXT.unchecked(to)
  const [point] = labelsForIds(sketch, [shaky.pointId])
  // The shift is told in whole centimetres: 47 mm becomes 5.
  return TEXT.unstable(point, Math.round(shaky.shiftMm / 10), to)
}

function listAdjustments(adjustments: FitAdjustment[], room: MeasuredSketch): string {
  // Corrections whose point or line has no name fall out here, before the count, so the number of
  // unlisted ones covers just those that could have been told.
  const items = adjustments.flatMap((adjustment) => describeAdjustment(adjustment, room) ?? [])
  const unlisted = items.length - MAX_LISTED_ADJUSTMENTS
  const listed = items.slice(0, MAX_LISTED_ADJUSTMENTS)
  return [...listed, ...(unlisted > 0 ? [TEXT.moreAdjustments(unlisted)] : [])].join('; ')
}

function describeAdjustment(adjustment: FitAdjustment, room: MeasuredSketch): string | null {
  // For an angle the key is a point id; for a length it is the key of a side or diagonal.
  if (adjustment.kind === 'angle') {
    const [point] = labelsForIds(room.sketch, [adjustment.key])
    return point ? `угол ${point} ${String(adjustment.fittedDeg).replace('.', ',')}°` : null
  }
  const name = measureNameForKey(room.sketch, adjustment.key)
  // The two numbers are compared as formatted text, not as millimetres. In metres 4196 and 4204
  // both read 4,20, so both are told again with one more decimal as 4,196 and 4,204; 4212 and 4204
  // already differ as 4,21 and 4,20.
  const told = (moreDecimals: number) =>
    [adjustment.measuredMm, adjustment.fittedMm].map((mm) => formatLen(mm, room.unit, moreDecimals))
  const [measured, fitted] = told(0)
  // Whole centimetres may hide the very correction that is to be accepted.
  return name && `${name} ${told(measured === fitted ? 1 : 0).join(' → ')}`
}

// --- A measurement that is probably wrong

function describeSuspectLength(
  { status, conflictKind, suspect }: MeasurementEvaluation,
  room: MeasuredSketch,
) {
  if (status !== 'conflict' || conflictKind !== 'suspect') return null
  // An angle has no measured and expected millimetres and is left to describeSuspectAngle.
  if (!suspect || suspect.kind === 'angle') return null
  const name = measureNameForKey(room.sketch, suspect.key)
  if (!name) return null
  const { measuredMm, expectedMm } = suspect
  return TEXT.suspect(name, formatLen(measuredMm, room.unit), formatLen(expectedMm, room.unit))
}

function describeSuspectAngle(
  { status, conflictKind, suspect }: MeasurementEvaluation,
  { sketch }: MeasuredSketch,
) {
  if (status !== 'conflict' || conflictKind !== 'suspect-angle') return null
  // This check also narrows the type, so that the expected degrees can be read below.
  if (suspect?.kind !== 'angle') return null
  const [point] = labelsForIds(sketch, [suspect.key])
  return point ? TEXT.suspectAngle(point, Math.round(suspect.expectedDeg)) : null
}

// --- Something is still missing

function describeMissingPoints(
  { status, missingPointIds = [] }: MeasurementEvaluation,
  room: MeasuredSketch,
) {
  const missing = labelsForIds(room.sketch, missingPointIds)
  if (status !== 'needs-diagonals' || missing.length === 0) return null
  const points = `${missing.length === 1 ? 'точкой' : 'точками'} ${missing.join(', ')}`
  // These are looked for in the whole sketch, not just among the missing points, since a right
  // angle elsewhere may help to hold the shape. A corner with any angle entry counts as marked,
  // confirmed or not.
  const unmarked = labelsForIds(room.sketch, unmarkedRightAngles(room))
  // With no square corner left to mark, a diagonal is the remaining advice. needsDiagonal tests
  // the same condition and has to stay in step with this.
  if (unmarked.length === 0) return TEXT.missingNear(points) + TEXT.addDiagonal
  const where = `${unmarked.length === 1 ? 'точке' : 'точках'} ${unmarked.join(', ')}`
  return TEXT.missingNear(points) + TEXT.markAngles(where)
}

/** Corners drawn square, but not marked as such. */
const unmarkedRightAngles = ({ sketch, measurement }: Omit<MeasuredSketch, 'unit'>) =>
  sketchRightAngleVertexIds(sketch.points).filter((id) => !measurement.angles[id])

/** Every side is measured and every square corner marked, and the shape may still give way. */
export const needsDiagonal = (
  { status, missingPointIds = [] }: MeasurementEvaluation,
  room: Omit<MeasuredSketch, 'unit'>,
) =>
  status === 'needs-diagonals' &&
  missingPointIds.length > 0 &&
  unmarkedRightAngles(room).length === 0

function describeMissingSides(
  { status, missingEdgeKeys = [] }: MeasurementEvaluation,
  { sketch }: MeasuredSketch,
) {
  if (status !== 'under-constrained') return null
  // Keys that belong to no side give no label; if none is left, the evaluation falls through to
  // the next branch.
  const sides = edgeLabelsForKeys(sketch, missingEdgeKeys)
  return sides.length > 0 ? TEXT.missingSides(sides) : null
}

// --- Lengths that contradict each other

export function describeClosureConflict(
  { status, conflictKind, axisConflicts = [] }: MeasurementEvaluation,
  room: MeasuredSketch,
): string | null {
  if (status !== 'conflict' || conflictKind !== 'closure') return null
  const parts = axisConflicts.map((conflict) => describeUnequalSums(conflict, room))
  const told = parts.filter((part) => part !== null)
  // All groups are told or none. The text asks for a change in each group, so leaving out one that
  // cannot be named would give advice that does not settle the conflict.
  return told.length > 0 && told.length === parts.length ? TEXT.closure(told) : null
}

function describeUnequalSums(conflict: AxisConflict, { sketch, unit }: MeasuredSketch) {
  // Each side of the contradiction is a sum of walls, written out like «AB + CD». If either sum
  // has no wall with a label, the whole comparison is given up.
  const sideA = edgeLabelsForKeys(sketch, conflict.sideAKeys).join(' + ')
  const sideB = edgeLabelsForKeys(sketch, conflict.sideBKeys).join(' + ')
  if (!sideA || !sideB) return null
  const [sumA, sumB] = [formatLen(conflict.sideASumMm, unit), formatLen(conflict.sideBSumMm, unit)]
  return TEXT.unequalSums(sideA, sumA, sideB, sumB, formatCm(conflict.discrepancyMm))
}

function describeTooShortSide(
  { status, conflictKind, derivedEdgeKey }: MeasurementEvaluation,
  { sketch }: MeasuredSketch,
) {
  if (status !== 'conflict' || conflictKind !== 'derived-too-short') return null
  const side = edgeLabelForKey(sketch, derivedEdgeKey ?? '')
  // A missing label passes through as null, which lets the next branch try.
  return side && TEXT.derivedTooShort(side)
}

function describeWrongAngle(
  { status, conflictKind, conflictPointId }: MeasurementEvaluation,
  { sketch }: MeasuredSketch,
) {
  if (status !== 'conflict' || conflictKind !== 'angle') return null
  const [point] = labelsForIds(sketch, [conflictPointId ?? ''])
  return point ? TEXT.notRight(point) : null
}

function describeBrokenTriangle(evaluation: MeasurementEvaluation, { sketch }: MeasuredSketch) {
  const [point] = labelsForIds(sketch, [evaluation.conflictPointId ?? ''])
  // The kind of conflict is not checked, so this answers any conflict with a named point that got
  // past the earlier branches. That is why describeWrongAngle has to come before it.
  if (evaluation.status !== 'conflict' || !point) return null
  return TEXT.noTriangle(point, labelsForIds(sketch, evaluation.conflictReferenceIds ?? []))
}

function describeClashingLength(
  { status, conflictKind, conflictEdgeIds = [] }: MeasurementEvaluation,
  { sketch }: MeasuredSketch,
) {
  const ends = labelsForIds(sketch, conflictEdgeIds)
  // Both ends need a letter; with just one, the sentence could not name a line.
  if (status !== 'conflict' || ends.length !== 2) return null
  // Every kind other than a diagonal is worded as a side.
  return (conflictKind === 'diagonal' ? TEXT.clashingDiagonal : TEXT.clashingSide)(ends.join('–'))
}

// --- Names and numbers in a sentence

export function measureNameForKey(sketch: ContourSketch, key: string): string | null {
  // Sides are tried first because a key does not show which it is: both kinds are two point ids
  // joined by a bar. What matches no side is named as a diagonal, so p2|p5 becomes «диагональ B–E»
  // when those points stand second and fifth.
  const side = edgeLabelForKey(sketch, key)
  if (side) return `сторона ${side}`
  const ends = labelsForIds(sketch, key.split('|'))
  return ends.length === 2 ? `диагональ ${ends.join('–')}` : null
}

function edgeLabelForKey(sketch: ContourSketch, key: string): string | null {
  // An index may yield no side, hence the optional access in the search below.
  const sides = sketch.points.map((_, index) => measureEdgeParts(sketch, index))
  return sides.find((side) => side?.key === key)?.label ?? null
}

/**
 * The order of the keys is kept, but the result is shorter when some of them match no side.
 */
const edgeLabelsForKeys = (sketch: ContourSketch, keys: string[]) =>
  keys.flatMap((key) => edgeLabelForKey(sketch, key) ?? [])

/** Ids that the sketch no longer has are left out. */
function labelsForIds({ points }: ContourSketch, ids: readonly string[]): string[] {
  // The letter comes from the point's present position and not from its id: a point p4 that now
  // stands third is C.
  const places = ids.map((id) => points.findIndex((point) => point.id === id))
  // Unknown ids have the place -1 and drop out, so the result can be shorter than the input.
  // Callers that need a fixed number of letters check the length or test for undefined.
  return places.filter((place) => place >= 0).map(pointLabel)
}

/**
 * The extra decimals come on top of the unit's usual ones: 4196 mm in metres reads 4,20 with none
 * and 4,196 with one.
 */
export const formatLen = (mm: number, unit: LengthUnit, moreDecimals = 0) =>
  `${formatLength(mm, unit, moreDecimals)} ${UNIT_FACTS[unit].name}`

/** A difference always reads in centimetres. */
const formatCm = (mm: number) => `${String(Math.round(mm) / 10).replace('.', ',')} см`
