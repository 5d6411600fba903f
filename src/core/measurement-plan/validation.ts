// What a contour measures and whether it is a correct polygon. It judges the shape alone, not
// whether such a room can exist; the pages, the phone and the service all apply this one rule.

import {
  contourEdges,
  contourHasArcs,
  contourOrientation,
  contourOutline,
  crossProduct,
  distanceMm,
  hasArc,
  isFiniteInt,
  isValidArc,
  MAX_COORD_MM,
  MAX_VERTICES,
  MIN_ARC_SAGITTA_MM,
  MIN_COORD_MM,
  MIN_EDGE_MM,
  MIN_VERTICES,
  signedAreaMm2,
  vertexAt,
} from './contour.ts'
import { ringMeetsItself } from './crossings.ts'
import type { ContourCheck, ContourVertex, Point } from './types.ts'

/** Below it two walls run on as one, within the accuracy of a measured corner. */
const STRAIGHT_SIN = Math.sin((5 * Math.PI) / 180)
/** Below it a vertex is a point on a wall, at which no corner can be worked. */
const COLLINEAR_SIN = Math.sin(Math.PI / 180)
const MIN_AREA_MM2 = MIN_EDGE_MM ** 2

const TEXT = {
  tooFewPoints: `Нужно минимум ${MIN_VERTICES} точки контура.`,
  tooManyPoints: `Контур не может содержать больше ${MAX_VERTICES} точек.`,
  nonInteger: 'Координаты точек контура должны быть целыми миллиметрами.',
  outOfRange: 'Координата точки контура вне допустимого диапазона (±500 м).',
  badArc: `Дуга: стрела должна быть целым числом миллиметров не меньше ${MIN_ARC_SAGITTA_MM} мм, направление — наружу или внутрь.`,
  arcLoopInward: 'Круглое помещение из двух дуг: обе дуги должны быть выгнуты наружу.',
  shortSide: `Сторона контура короче ${MIN_EDGE_MM} мм — вероятно, совпавшие или ошибочные точки.`,
  crossesWithArcs: 'Контур пересекает сам себя — проверьте стрелу и направление дуги.',
  crosses: 'Контур пересекает сам себя.',
  tooSmall: 'Площадь контура слишком мала — проверьте размеры.',
  cornerOutside: 'Угол вне контура.',
  noCorners: 'У этого контура нет углов.',
  arcAtCorner: 'К этому углу примыкает дуга — выберите угол между двумя прямыми стенами.',
  zeroWall: 'У угла стена нулевой длины — проверьте контур.',
  notACorner: 'Эта точка стоит посреди прямой стены — это не угол.',
}

// --- Figures

/** By the chords; arcs are ignored. */
export function polygonAreaMm2(vertices: readonly Point[]): number {
  return Math.abs(signedAreaMm2(vertices))
}

/** By the chords; arcs are ignored. */
export function polygonPerimeterMm(vertices: readonly Point[]): number {
  return vertices.reduce(
    (sum, vertex, index) => sum + distanceMm(vertex, vertexAt(vertices, index + 1)),
    0,
  )
}

export function contourAreaMm2(vertices: readonly ContourVertex[]): number {
  return contourEdges(vertices).reduce((area, { from, arc }) => {
    if (!arc) return area
    return from.arc?.side === 'in' ? area - arc.segmentAreaMm2 : area + arc.segmentAreaMm2
  }, polygonAreaMm2(vertices))
}

export function contourPerimeterMm(vertices: readonly ContourVertex[]): number {
  return contourEdges(vertices).reduce((sum, edge) => sum + edge.lengthMm, 0)
}

export function contourArcLengthMm(vertices: readonly ContourVertex[]): number {
  return contourEdges(vertices).reduce((sum, { arc }) => sum + (arc ? arc.lengthMm : 0), 0)
}

/** Places where a profile is joined: every change of direction and every end of a curved wall. */
export function contourCornerCount(vertices: readonly ContourVertex[]): number {
  return vertices.filter((vertex, index) => {
    const previous = vertexAt(vertices, index - 1)
    if (hasArc(previous) || hasArc(vertex)) return !(hasArc(previous) && hasArc(vertex))
    return !runsStraightOn(previous, vertex, vertexAt(vertices, index + 1))
  }).length
}

function runsStraightOn(previous: Point, vertex: Point, next: Point): boolean {
  const lengths = distanceMm(previous, vertex) * distanceMm(vertex, next)
  const forward =
    (vertex.xMm - previous.xMm) * (next.xMm - vertex.xMm) +
    (vertex.yMm - previous.yMm) * (next.yMm - vertex.yMm)
  const turn = Math.abs(crossProduct(previous, vertex, next))
  return lengths > 0 && turn / lengths < STRAIGHT_SIN && forward > 0
}

// --- One corner between two straight walls

export interface CornerWedge {
  n: number
  corner: ContourVertex
  prev: ContourVertex
  next: ContourVertex
  prevIndex: number
  nextIndex: number
  prevLen: number
  nextLen: number
  /** Unit vectors from the corner along its two walls. */
  dPrev: { x: number; y: number }
  dNext: { x: number; y: number }
  /** Between the two walls, at most half a turn. */
  angleRad: number
  /** False when the corner points into the room. */
  convex: boolean
}

/** Throws a Russian sentence when there is no such corner. */
export function cornerWedge(vertices: readonly ContourVertex[], cornerIndex: number): CornerWedge {
  const wedge = findCornerWedge(vertices, cornerIndex)
  if ('error' in wedge) throw new Error(wedge.error)
  return wedge
}

/** The room's inner angle: 90 at an ordinary corner, 270 at one that points into the room. */
export function cornerAngleDeg(
  vertices: readonly ContourVertex[],
  cornerIndex: number,
): number | null {
  const wedge = findCornerWedge(vertices, cornerIndex)
  if ('error' in wedge) return null
  const angleDeg = (wedge.angleRad * 180) / Math.PI
  return wedge.convex ? angleDeg : 360 - angleDeg
}

function findCornerWedge(
  vertices: readonly ContourVertex[],
  cornerIndex: number,
): CornerWedge | { error: string } {
  const n = vertices.length
  const corner = isFiniteInt(cornerIndex) ? vertices[cornerIndex] : undefined
  if (!corner) return { error: TEXT.cornerOutside }
  if (n < MIN_VERTICES) return { error: TEXT.noCorners }
  const prevIndex = (cornerIndex + n - 1) % n
  const nextIndex = (cornerIndex + 1) % n
  const prev = vertexAt(vertices, prevIndex)
  const next = vertexAt(vertices, nextIndex)
  if (hasArc(prev) || hasArc(corner)) return { error: TEXT.arcAtCorner }
  const prevLen = distanceMm(corner, prev)
  const nextLen = distanceMm(corner, next)
  if (prevLen === 0 || nextLen === 0) return { error: TEXT.zeroWall }
  const dPrev = { x: (prev.xMm - corner.xMm) / prevLen, y: (prev.yMm - corner.yMm) / prevLen }
  const dNext = { x: (next.xMm - corner.xMm) / nextLen, y: (next.yMm - corner.yMm) / nextLen }
  const cross = dPrev.x * dNext.y - dPrev.y * dNext.x
  const dot = dPrev.x * dNext.x + dPrev.y * dNext.y
  if (Math.abs(cross) < COLLINEAR_SIN && dot < 0) return { error: TEXT.notACorner }
  const angleRad = Math.acos(Math.max(-1, Math.min(1, dot)))
  const convex = Math.sign(crossProduct(prev, corner, next)) === contourOrientation(vertices)
  return {
    n,
    corner,
    prev,
    next,
    prevIndex,
    nextIndex,
    prevLen,
    nextLen,
    dPrev,
    dNext,
    angleRad,
    convex,
  }
}

// --- Validation

/** Answers the first fault; the order of the checks decides which one the employee reads. */
export function validateContour(value: unknown): ContourCheck {
  const vertices: readonly ContourVertex[] = Array.isArray(value) ? value : []
  const isArcLoop = vertices.length === 2 && vertices.every(hasArc)
  if (vertices.length < MIN_VERTICES && !isArcLoop)
    return fault('too_few_points', TEXT.tooFewPoints)
  if (vertices.length > MAX_VERTICES) return fault('too_many_points', TEXT.tooManyPoints)
  for (const vertex of vertices) {
    const check = validateVertex(vertex)
    if (!check.ok) return check
  }
  if (isArcLoop && vertices.some((vertex) => vertex.arc?.side !== 'out'))
    return fault('invalid_arc', TEXT.arcLoopInward)
  return validateShape(vertices)
}

function validateVertex(vertex: ContourVertex | null | undefined): ContourCheck {
  const coordinates = [vertex?.xMm, vertex?.yMm]
  if (!coordinates.every(isFiniteInt)) return fault('non_integer_coordinates', TEXT.nonInteger)
  if (coordinates.some((mm) => mm < MIN_COORD_MM || mm > MAX_COORD_MM))
    return fault('out_of_range', TEXT.outOfRange)
  const arc: unknown = vertex?.arc ?? null
  return arc === null || isValidArc(arc) ? { ok: true } : fault('invalid_arc', TEXT.badArc)
}

function validateShape(vertices: readonly ContourVertex[]): ContourCheck {
  const isShort = (vertex: ContourVertex, index: number) =>
    distanceMm(vertex, vertexAt(vertices, index + 1)) < MIN_EDGE_MM
  if (vertices.some(isShort)) return fault('zero_length_edge', TEXT.shortSide)
  const hasArcs = contourHasArcs(vertices)
  // The polyline also finds an arc that runs into the opposite wall or a neighbouring bump.
  if (ringMeetsItself(hasArcs ? contourOutline(vertices) : vertices))
    return fault('self_intersecting', hasArcs ? TEXT.crossesWithArcs : TEXT.crosses)
  if (contourAreaMm2(vertices) < MIN_AREA_MM2) return fault('degenerate_area', TEXT.tooSmall)
  return { ok: true }
}

function fault(code: string, error: string): ContourCheck {
  return { ok: false, code, error }
}
