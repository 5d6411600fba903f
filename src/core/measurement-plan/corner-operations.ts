// Corner operations given by typed numbers, so that a confirmed measurement stays confirmed:
// a cut-off or rounded corner, a removed one, a point on a wall.

import {
  circleDiameterMm,
  distanceMm,
  hasArc,
  MIN_ARC_SAGITTA_MM,
  MIN_EDGE_MM,
  MIN_VERTICES,
  vertexAt,
} from './contour.ts'
import { type CornerWedge, cornerWedge } from './corner-wedge.ts'
import { measurementSummary } from './figures.ts'
import { formatLengthInput } from './lengths.ts'
import {
  ensure,
  insertVertexAfter,
  isIndex,
  isPositiveInt,
  pointFrom,
  removeVertex,
} from './side-edits.ts'
import type { Arc, ContourOperation, ContourOperationAnswer, ContourVertex } from './types.ts'
import { validateContour } from './validation.ts'
import { newVertexId } from './vertex-names.ts'

/** A cut this close to the neighbouring corner ends in it: a second point there would be noise. */
const LENGTH_SNAP_MM = 1

const TEXT = {
  failed: 'Операция не получилась.',
  unknownOperation: 'Неизвестная операция с контуром.',
  // For an operation that could be carried out but left a contour which `validateContour` rejects.
  badResult: (fault: string) => `После операции контур неправильный: ${fault}`,
  badLegs: 'Катеты среза — целые миллиметры больше нуля.',
  legTooLong: (legMm: number, wallMm: number) =>
    `Катет ${wholeCm(legMm)} см длиннее стены (${wholeCm(wallMm)} см).`,
  noTriangleLeft: 'Срез через весь треугольник не оставит помещения.',
  badLeg: 'Катет — целые миллиметры больше нуля.',
  badAngle: 'Угол среза — от 0 до 180°.',
  // The limit is 180° minus the corner's own angle, so 90° at a right-angled corner and 150° at
  // one of 30°.
  neverMeets: (limitDeg: number) =>
    `При таком угле срез не дойдёт до второй стены: угол среза должен быть меньше ${limitDeg}°.`,
  zeroLeg: 'Второй катет получился нулевым — увеличьте угол.',
  badRadius: 'Радиус — целые миллиметры больше нуля.',
  // Keeps the tenth of a centimetre, unlike `wholeCm`: a rounded-up limit would be refused when
  // typed back.
  radiusTooBig: (maxMm: number) =>
    `Радиус не помещается в этот угол: самое большее ${formatLengthInput(maxMm, 'cm')} см.`,
  radiusTooSmall: 'Радиус слишком мал: такое скругление рулеткой не отличить от угла.',
  badWall: 'Стена вне контура.',
  badDistance: 'Расстояние — целые миллиметры больше нуля.',
  pointOnArc: 'Эта стена — дуга: точку можно поставить только на прямую стену.',
  pointNearEnd: (wallMm: number) =>
    `Точка должна стоять на стене не ближе ${MIN_EDGE_MM / 10} см к её концам: стена ${wholeCm(wallMm)} см.`,
  triangle: 'У треугольника нельзя удалить угол — помещение исчезнет.',
  noSizes: 'Сначала введите размеры помещения.',
  roundRoom: 'У круглого помещения нет углов.',
  notConfirmed:
    'Сначала введите и подтвердите размеры: длину и ширину или подтверждённый чертёж («Нарисовать»). Углы меняются только у замеренного контура.',
  mendFirst: (fault: string) => `Сначала исправьте контур: ${fault}`,
}

/**
 * Read-only, since the screens keep the contour they pass in; each operation builds a new list.
 */
type Contour = readonly ContourVertex[]

// --- For the screens

/** Runs one operation and checks the new contour. Never throws. */
export function applyContourOperation(
  vertices: Contour,
  operation: ContourOperation,
): ContourOperationAnswer {
  // The operations report bad input by throwing; here that becomes an answer, so a caller has to
  // look only at `ok`.
  try {
    const changed = runOperation(vertices, operation)
    // Each operation checks just its own corner or wall. Whether the new side crosses a distant
    // one shows only on the whole contour.
    const check = validateContour(changed)
    if (!check.ok) return { ok: false, error: TEXT.badResult(check.error) }
    // Measured after the check, so figures are given only for a contour that passed it.
    return { ok: true, vertices: changed, summary: measurementSummary(changed) }
  } catch (error) {
    // Damaged vertices end in the engine's own English words, which are not for the employee.
    const isOurs = error instanceof Error && !(error instanceof TypeError)
    // An error with an empty message falls back to the general sentence too.
    return { ok: false, error: (isOurs && error.message) || TEXT.failed }
  }
}

/**
 * Only what the check below reads, with gaps allowed at each level, so that a half-filled room can
 * be asked about.
 */
interface RoomWithContour {
  measurement?: { vertices?: Contour | null } | null
  dimensionsConfirmed?: boolean
}

/** Why corners cannot be changed at the moment, or null. */
export function contourOperationBlockReason(
  room: RoomWithContour | null | undefined,
): string | null {
  const vertices = room?.measurement?.vertices
  if (!Array.isArray(vertices) || vertices.length === 0) return TEXT.noSizes
  // `hasArc` answers false for a missing vertex, so damaged lists stop here and never reach the
  // coordinates read by `circleDiameterMm`.
  if (vertices.every(hasArc) && circleDiameterMm(vertices) !== null) return TEXT.roundRoom
  // A cut would otherwise confirm the 3 × 3 m that a new room starts with.
  if (room?.dimensionsConfirmed === false) return TEXT.notConfirmed
  // Last, because a fault in the contour matters only once there are confirmed sizes with corners.
  const check = validateContour(vertices)
  return check.ok ? null : TEXT.mendFirst(check.error)
}

// --- The operations; each throws a Russian sentence on bad input

export function chamferCorner(
  vertices: Contour,
  cornerIndex: number,
  legs: { alongPrevMm: number; alongNextMm: number; idPrefix?: string },
): ContourVertex[] {
  const { alongPrevMm, alongNextMm, idPrefix = 'c' } = legs
  // Checked before the wedge is computed, so bad numbers are reported ahead of a bad corner.
  ensure(isPositiveInt(alongPrevMm) && isPositiveInt(alongNextMm), TEXT.badLegs)
  const { corner, prevLen, nextLen, dPrev, dNext } = cornerWedge(vertices, cornerIndex)
  // One millimetre too long is still accepted and later ends in the neighbouring corner: 4001
  // passes on a wall of 4000, 4002 does not.
  ensure(alongPrevMm <= prevLen + LENGTH_SNAP_MM, TEXT.legTooLong(alongPrevMm, prevLen))
  ensure(alongNextMm <= nextLen + LENGTH_SNAP_MM, TEXT.legTooLong(alongNextMm, nextLen))
  // The point on the previous wall has to come first, or the contour would cross itself. A leg
  // that reaches its neighbour adds no point, since the neighbour already stands there.
  const cut = [
    ...(reaches(alongPrevMm, prevLen) ? [] : [pointFrom(corner, [dPrev, alongPrevMm])]),
    ...(reaches(alongNextMm, nextLen) ? [] : [pointFrom(corner, [dNext, alongNextMm])]),
  ]
  // Without new points the contour loses a vertex, and a triangle would be left with two. One new
  // point keeps the count as it was.
  ensure(cut.length > 0 || vertices.length > MIN_VERTICES, TEXT.noTriangleLeft)
  return replaceCorner(vertices, cornerIndex, cut, idPrefix)
}

/** The second leg, when one leg and the angle between the cut and its wall were measured. */
export function chamferLegsFromAngle(
  vertices: Contour,
  cornerIndex: number,
  cut: { legMm: number; legSide?: 'prev' | 'next'; angleDeg: number },
): { alongPrevMm: number; alongNextMm: number } {
  const { legMm, legSide = 'prev', angleDeg } = cut
  ensure(isPositiveInt(legMm), TEXT.badLeg)
  ensure(Number.isFinite(angleDeg) && angleDeg > 0 && angleDeg < 180, TEXT.badAngle)
  const { angleRad } = cornerWedge(vertices, cornerIndex)
  const cutRad = (angleDeg * Math.PI) / 180
  // The corner, the cut's angle at the measured wall and this one at the other wall form a
  // triangle and add up to 180°.
  const farRad = Math.PI - angleRad - cutRad
  // At zero the cut is parallel to the second wall, and below zero they diverge. The small margin
  // also keeps the division by the sine away from zero.
  ensure(farRad > 1e-6, TEXT.neverMeets(Math.round(180 - (angleRad * 180) / Math.PI)))
  // Law of sines: the unknown leg lies opposite the given angle, the measured leg opposite the far
  // one.
  const otherMm = Math.round((legMm * Math.sin(cutRad)) / Math.sin(farRad))
  ensure(otherMm > 0, TEXT.zeroLeg)
  return legSide === 'next'
    ? { alongPrevMm: otherMm, alongNextMm: legMm }
    : { alongPrevMm: legMm, alongNextMm: otherMm }
}

/** Rounds a corner with an arc that touches both walls. */
export function filletCorner(
  vertices: Contour,
  cornerIndex: number,
  { radiusMm, idPrefix = 'f' }: { radiusMm: number; idPrefix?: string },
): ContourVertex[] {
  ensure(isPositiveInt(radiusMm), TEXT.badRadius)
  const wedge = cornerWedge(vertices, cornerIndex)
  const { corner, prev, prevLen, nextLen, dPrev, dNext } = wedge
  const { tangentMm, arc } = filletArc(wedge, radiusMm)
  // An arc is stored on the vertex where its side begins. If the arc starts at the previous
  // corner, no new point can carry it and that corner has to.
  const startsAtPrevious = reaches(tangentMm, prevLen)
  // Only the first point gets the arc; the second begins the straight rest of the next wall.
  const points = [
    ...(startsAtPrevious ? [] : [{ ...pointFrom(corner, [dPrev, tangentMm]), arc }]),
    ...(reaches(tangentMm, nextLen) ? [] : [pointFrom(corner, [dNext, tangentMm])]),
  ]
  const rounded = replaceCorner(vertices, cornerIndex, points, idPrefix)
  if (!startsAtPrevious) return rounded
  // Found by identity, not by index: the previous corner of corner 0 is the last vertex, whose
  // index may have shifted. This needs `replaceCorner` to pass untouched vertices on as the same
  // objects.
  return rounded.map((vertex) => (vertex === prev ? { ...vertex, arc } : vertex))
}

/**
 * Puts a vertex on a straight wall without changing the room's shape, apart from rounding to whole
 * millimetres.
 */
export function addPointOnEdge(
  vertices: Contour,
  edgeIndex: number,
  place: { distanceMm: number; fromEnd?: boolean; idPrefix?: string },
): ContourVertex[] {
  ensure(isIndex(vertices, edgeIndex), TEXT.badWall)
  ensure(isPositiveInt(place.distanceMm), TEXT.badDistance)
  const from = vertexAt(vertices, edgeIndex)
  const to = vertexAt(vertices, edgeIndex + 1)
  ensure(!hasArc(from), TEXT.pointOnArc)
  const wallMm = distanceMm(from, to)
  // Both parts of the wall must be valid sides, so a wall of 4000 mm takes 50 to 3950 and one
  // under 100 mm takes no point.
  const fits = place.distanceMm >= MIN_EDGE_MM && place.distanceMm <= wallMm - MIN_EDGE_MM
  ensure(fits, TEXT.pointNearEnd(wallMm))
  // A fraction of the wall counted from its start: 1000 mm from the end of 4000 gives 3000 / 4000
  // = 0.75.
  const share = (place.fromEnd ? wallMm - place.distanceMm : place.distanceMm) / wallMm
  const wall = { x: to.xMm - from.xMm, y: to.yMm - from.yMm }
  // The vector is the whole wall here, so it is scaled by a fraction; the cuts above scale a
  // direction by millimetres.
  const point = pointFrom(from, [wall, share])
  return insertVertexAfter(vertices, edgeIndex, { ...point, idPrefix: place.idPrefix })
}

export function removeCorner(vertices: Contour, index: number): ContourVertex[] {
  // An index outside the contour is left to `removeVertex`, so that it is not answered with the
  // sentence about triangles.
  const wouldVanish = isIndex(vertices, index) && vertices.length <= MIN_VERTICES
  ensure(!wouldVanish, TEXT.triangle)
  return removeVertex(vertices, index)
}

/** Undoes a corner notch; the caller kept the corner that stood there. */
export function removeCornerFeature(
  vertices: Contour,
  featureStartIndex: number,
  originalCorner: ContourVertex,
): ContourVertex[] {
  // A notch put three vertices in the corner's place; the kept one returns with its old id and
  // coordinates.
  return vertices.toSpliced(featureStartIndex, 3, originalCorner)
}

// --- Helpers

function runOperation(vertices: Contour, operation: ContourOperation): ContourVertex[] {
  // The optional chaining sends a missing operation to the default branch instead of a TypeError,
  // so it gets the sentence about unknown operations.
  switch (operation?.type) {
    case 'chamfer':
      return chamferCorner(vertices, operation.cornerIndex, operation)
    case 'chamfer-angle': {
      const legs = chamferLegsFromAngle(vertices, operation.cornerIndex, operation)
      // The computed leg goes through the same checks as a typed one and may still prove longer
      // than its wall.
      return chamferCorner(vertices, operation.cornerIndex, legs)
    }
    case 'fillet':
      return filletCorner(vertices, operation.cornerIndex, operation)
    case 'remove-corner':
      return removeCorner(vertices, operation.cornerIndex)
    case 'add-point':
      return addPointOnEdge(vertices, operation.edgeIndex, operation)
    default:
      throw new Error(TEXT.unknownOperation)
  }
}

/** The arc, and how far from the corner it touches both walls. */
function filletArc(wedge: CornerWedge, radiusMm: number): { tangentMm: number; arc: Arc } {
  const halfTangent = Math.tan(wedge.angleRad / 2)
  // A sharper corner pushes the points of contact further out: a radius of 500 touches at 500 mm
  // in a right angle, but at about 1866 mm in one of 30°.
  const tangentMm = radiusMm / halfTangent
  const shorterMm = Math.min(wedge.prevLen, wedge.nextLen)
  const fits = tangentMm <= shorterMm + LENGTH_SNAP_MM
  ensure(fits, TEXT.radiusTooBig(largestRadiusMm(wedge)))
  // The arc turns by 180° minus the corner's angle, and half of that turn gives the sagitta. At a
  // right angle 33 mm is the smallest radius that passes: 9.67 rounds to 10.
  const sagittaMm = Math.round(radiusMm * (1 - Math.cos((Math.PI - wedge.angleRad) / 2)))
  ensure(sagittaMm >= MIN_ARC_SAGITTA_MM, TEXT.radiusTooSmall)
  return { tangentMm, arc: { sagittaMm, side: wedge.convex ? 'out' : 'in' } }
}

/** The largest arc takes the whole wall. In a sharp corner no whole millimetre may do that: a side has to be left. */
function largestRadiusMm(wedge: CornerWedge): number {
  const { corner, prevLen, nextLen, dPrev, dNext, angleRad } = wedge
  const halfTangent = Math.tan(angleRad / 2)
  const wallMm = Math.min(prevLen, nextLen)
  const radiusMm = Math.round(wallMm * halfTangent)
  // Rounding the radius shifts the contact point by more than the tolerance in a sharp corner: at
  // 30° and a wall of 2264 mm, 607 would touch at about 2265.4.
  if (reaches(radiusMm / halfTangent, wallMm)) return radiusMm
  // Rounded down so that the side left over keeps its minimum: (2264 − 50) · 0.268 gives 593.
  const largestMm = Math.floor((wallMm - MIN_EDGE_MM) * halfTangent)
  // The arc's end is rounded to whole millimetres, which may take one from that side.
  const way = prevLen < nextLen ? dPrev : dNext
  // Repeats the rounding that `filletCorner` will apply to the end of the arc, and measures the
  // side that really remains.
  const [from, to] = [largestMm / halfTangent, wallMm].map((mm) => pointFrom(corner, [way, mm]))
  return from && to && distanceMm(from, to) < MIN_EDGE_MM ? largestMm - 1 : largestMm
}

/**
 * Swaps one corner for zero, one or two points in a new list; the other vertices stay the same
 * objects.
 */
function replaceCorner(
  vertices: Contour,
  cornerIndex: number,
  points: Omit<ContourVertex, 'id'>[],
  idPrefix: string,
): ContourVertex[] {
  const added: ContourVertex[] = []
  for (const point of points)
    added.push({ id: newVertexId([...vertices, ...added], idPrefix), ...point })
  return vertices.toSpliced(cornerIndex, 1, ...added)
}

/**
 * Works both ways: 3999 and 4001 both reach the end of a wall of 4000. Longer cuts have been
 * refused before a contour is built.
 */
function reaches(lengthMm: number, wallMm: number): boolean {
  return Math.abs(lengthMm - wallMm) <= LENGTH_SNAP_MM
}

/**
 * For sentences only, never for geometry: 1705 mm becomes 171.
 */
function wholeCm(mm: number): number {
  return Math.round(mm / 10)
}
