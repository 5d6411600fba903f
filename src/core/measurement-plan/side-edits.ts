// Changes to one side or corner of a contour: notches, niches, bumps, arcs, single points.
// They throw a Russian sentence on bad input and do not judge the new shape: `validateContour` does.

import {
  type Direction,
  direction,
  distanceMm,
  hasArc,
  isFiniteInt,
  isValidArc,
  MIN_ARC_SAGITTA_MM,
  MIN_EDGE_MM,
  MIN_VERTICES,
  signedAreaMm2,
  vertexAt,
} from './contour.ts'
import type { Arc, ContourVertex, Point } from './types.ts'
import { newVertexId } from './vertex-names.ts'

/** A measured corner is never exactly square; corners are counted with the same 5°. */
const MAX_SQUARE_COSINE = Math.sin((5 * Math.PI) / 180)
/** A slanted wall's length differs by its rounded ends from the one that was measured. */
const LENGTH_TOLERANCE_MM = 0.5

export const NO_ROOM_ON_SIDE = 'Вырез/выступ не помещается на этой стороне контура.'

const TEXT = {
  badCorner: 'cornerIndex вне диапазона контура.',
  badEdge: 'edgeIndex вне диапазона контура.',
  badLength: (name: string) => `${name} должен быть положительным целым числом миллиметров.`,
  notchAtArc: 'Этот угол примыкает к дуге — вырез в нём не поддерживается.',
  notchPastPrevious: 'Отступ к предыдущей точке не может быть больше или равен длине этой стороны.',
  notchPastNext: 'Отступ к следующей точке не может быть больше или равен длине этой стороны.',
  badKind: 'kind должен быть "notch" или "bump".',
  badOffset: 'offsetFromStartMm должен быть неотрицательным целым числом миллиметров.',
  featureOnArc: 'Эта стена — дуга: нишу/вырез можно добавить только на прямую стену.',
  notchBesideArc:
    'Вырез впритык к углу, где начинается дуга, не поддерживается — отступите от угла.',
  alreadyArc: 'Эта стена уже дуга — сначала отмените её.',
  badArcOffset: 'Отступ дуги от угла должен быть неотрицательным целым числом миллиметров.',
  badChord: `Хорда дуги должна быть не короче ${MIN_EDGE_MM} мм.`,
  noRoomForArc: 'Дуга не помещается на этой стене — проверьте отступ и хорду.',
  badSagitta: `Стрела дуги должна быть не меньше ${MIN_ARC_SAGITTA_MM} мм, направление — наружу или внутрь.`,
  badInsertEdge: 'edgeIndex должен быть целым индексом стороны контура.',
  badPoint: 'Координаты новой точки должны быть целыми миллиметрами.',
  pointOnArc: 'Эта сторона — дуга: точку на неё так не вставить.',
  badVertex: 'index должен быть целым индексом вершины контура.',
  tooFewLeft: `В контуре должно остаться минимум ${MIN_VERTICES} точки.`,
  vertexAtArc: 'К этой точке примыкает дуга — удалить её так нельзя.',
}

type Contour = readonly ContourVertex[]

/** Replaces a corner by a step into the room: the usual L-shape. */
export function applyCornerNotch(
  vertices: Contour,
  cornerIndex: number,
  notch: { alongPrevMm: number; alongNextMm: number; idPrefix?: string },
): ContourVertex[] {
  const { alongPrevMm, alongNextMm, idPrefix = 'n' } = notch
  ensure(isIndex(vertices, cornerIndex), TEXT.badCorner)
  ensure(isPositiveInt(alongPrevMm), TEXT.badLength('alongPrevMm'))
  ensure(isPositiveInt(alongNextMm), TEXT.badLength('alongNextMm'))
  const corner = vertexAt(vertices, cornerIndex)
  const previous = vertexAt(vertices, cornerIndex - 1)
  const next = vertexAt(vertices, cornerIndex + 1)
  ensure(!hasArc(previous) && !hasArc(corner), TEXT.notchAtArc)
  ensure(alongPrevMm < distanceMm(corner, previous), TEXT.notchPastPrevious)
  ensure(alongNextMm < distanceMm(corner, next), TEXT.notchPastNext)

  const towardPrevious: Step = [direction(corner, previous), alongPrevMm]
  const towardNext: Step = [direction(corner, next), alongNextMm]
  return vertices.toSpliced(
    cornerIndex,
    1,
    { id: `${idPrefix}1`, ...pointFrom(corner, towardPrevious) },
    { id: `${idPrefix}3`, ...pointFrom(corner, towardPrevious, towardNext) },
    { id: `${idPrefix}2`, ...pointFrom(corner, towardNext) },
  )
}

interface EdgeFeature {
  offsetFromStartMm: number
  widthMm: number
  depthMm: number
  /** Into the room or out of it. */
  kind: 'notch' | 'bump'
  idPrefix?: string
}

/** Cuts a niche into a straight side or pushes a bump out of it. */
export function applyEdgeFeature(
  vertices: Contour,
  edgeIndex: number,
  feature: EdgeFeature,
): ContourVertex[] {
  checkFeature(vertices, edgeIndex, feature)
  const from = vertexAt(vertices, edgeIndex)
  const to = vertexAt(vertices, edgeIndex + 1)
  const { offsetFromStartMm, widthMm, kind } = feature
  const atStart = offsetFromStartMm === 0
  const atEnd = reachesEnd(offsetFromStartMm + widthMm, from, to)
  const [p1, p2, p3, p4] = featurePoints(vertices, edgeIndex, feature)
  const isNotch = kind === 'notch'
  const beforeStart = vertexAt(vertices, edgeIndex - 1)
  const afterEnd = vertexAt(vertices, edgeIndex + 2)
  const backStart = isNotch && atStart ? backAtCorner(p2, [beforeStart, from, to], feature) : null
  const backEnd = isNotch && atEnd ? backAtCorner(p3, [afterEnd, to, from], feature) : null
  const back = [backStart ?? p2, backEnd ?? p3]
  const added = [...(atStart ? [] : [p1]), ...back, ...(atEnd ? [] : [p4])]
  const endIndex = (edgeIndex + 1) % vertices.length
  return vertices.flatMap((vertex, index) => {
    if (index === edgeIndex) return backStart ? added : [vertex, ...added]
    return backEnd && index === endIndex ? [] : [vertex]
  })
}

interface EdgeArc {
  offsetFromStartMm?: number
  /** Without it the arc runs to the end of the side. */
  chordMm?: number | null
  sagittaMm: number
  side: Arc['side']
  idPrefix?: string
}

/** Bends a whole straight side, or a stretch of it, into an arc. */
export function applyEdgeArc(vertices: Contour, edgeIndex: number, bend: EdgeArc): ContourVertex[] {
  const { offsetFromStartMm = 0, chordMm = null, sagittaMm, side, idPrefix = 'r' } = bend
  ensure(isIndex(vertices, edgeIndex), TEXT.badEdge)
  const from = vertexAt(vertices, edgeIndex)
  const to = vertexAt(vertices, edgeIndex + 1)
  ensure(!hasArc(from), TEXT.alreadyArc)
  ensure(isFiniteInt(offsetFromStartMm) && offsetFromStartMm >= 0, TEXT.badArcOffset)
  const lengthMm = distanceMm(from, to)
  const chord = chordMm ?? Math.round(lengthMm) - offsetFromStartMm
  ensure(isFiniteInt(chord) && chord >= MIN_EDGE_MM, TEXT.badChord)
  const endMm = offsetFromStartMm + chord
  ensure(endMm <= lengthMm + LENGTH_TOLERANCE_MM, TEXT.noRoomForArc)
  const arc: Arc = { sagittaMm, side }
  ensure(isValidArc(arc), TEXT.badSagitta)

  const along = direction(from, to)
  const start = { id: `${idPrefix}1`, ...pointFrom(from, [along, offsetFromStartMm]), arc }
  const end = { id: `${idPrefix}2`, ...pointFrom(from, [along, endMm]) }
  return vertices.toSpliced(
    edgeIndex,
    1,
    ...(offsetFromStartMm === 0 ? [{ ...from, arc }] : [from, start]),
    ...(reachesEnd(endMm, from, to) ? [] : [end]),
  )
}

export function insertVertexAfter(
  vertices: Contour,
  edgeIndex: number,
  { xMm, yMm, idPrefix = 'v' }: Point & { idPrefix?: string },
): ContourVertex[] {
  ensure(isIndex(vertices, edgeIndex), TEXT.badInsertEdge)
  ensure(isFiniteInt(xMm) && isFiniteInt(yMm), TEXT.badPoint)
  ensure(!hasArc(vertices[edgeIndex]), TEXT.pointOnArc)
  return vertices.toSpliced(edgeIndex + 1, 0, { id: newVertexId(vertices, idPrefix), xMm, yMm })
}

export function removeVertex(vertices: Contour, index: number): ContourVertex[] {
  ensure(isIndex(vertices, index), TEXT.badVertex)
  ensure(vertices.length > MIN_VERTICES, TEXT.tooFewLeft)
  const touchesArc = hasArc(vertices[index]) || hasArc(vertexAt(vertices, index - 1))
  ensure(!touchesArc, TEXT.vertexAtArc)
  return vertices.toSpliced(index, 1)
}

// --- Shared inside this module's folder only

/** Throws the sentence for the employee unless the condition holds. */
export function ensure(condition: boolean, sentence: string): asserts condition {
  if (!condition) throw new Error(sentence)
}

export function isIndex(vertices: Contour, index: unknown): index is number {
  return isFiniteInt(index) && Array.isArray(vertices) && Boolean(vertices[index])
}

export function isPositiveInt(value: unknown): value is number {
  return isFiniteInt(value) && value > 0
}

export type Step = [direction: Direction, lengthMm: number]

/** The end of the steps in whole millimetres; a half goes up, as on the service. */
export function pointFrom(from: Point, ...steps: Step[]): Point {
  let { xMm, yMm } = from
  for (const [{ x, y }, lengthMm] of steps) {
    xMm += x * lengthMm
    yMm += y * lengthMm
  }
  // Adding 0 turns a rounded −0 into 0.
  return { xMm: Math.round(xMm) + 0, yMm: Math.round(yMm) + 0 }
}

// --- Helpers

function checkFeature(vertices: Contour, edgeIndex: number, feature: EdgeFeature): void {
  const { offsetFromStartMm, widthMm, depthMm, kind } = feature
  ensure(isIndex(vertices, edgeIndex), TEXT.badEdge)
  ensure(kind === 'notch' || kind === 'bump', TEXT.badKind)
  ensure(isFiniteInt(offsetFromStartMm) && offsetFromStartMm >= 0, TEXT.badOffset)
  ensure(isPositiveInt(widthMm), TEXT.badLength('widthMm'))
  ensure(isPositiveInt(depthMm), TEXT.badLength('depthMm'))
  const from = vertexAt(vertices, edgeIndex)
  const to = vertexAt(vertices, edgeIndex + 1)
  ensure(!hasArc(from), TEXT.featureOnArc)
  const endMm = offsetFromStartMm + widthMm
  ensure(endMm <= distanceMm(from, to) + LENGTH_TOLERANCE_MM, NO_ROOM_ON_SIDE)
  const besideArc =
    (offsetFromStartMm === 0 && hasArc(vertexAt(vertices, edgeIndex - 1))) ||
    (reachesEnd(endMm, from, to) && hasArc(to))
  ensure(kind === 'bump' || !besideArc, TEXT.notchBesideArc)
}

/** Each point is measured from the rounded one before it, so that the niche keeps its own width and depth. */
function featurePoints(
  vertices: Contour,
  edgeIndex: number,
  { offsetFromStartMm, widthMm, depthMm, kind, idPrefix = 'e' }: EdgeFeature,
): [ContourVertex, ContourVertex, ContourVertex, ContourVertex] {
  const from = vertexAt(vertices, edgeIndex)
  const along = direction(from, vertexAt(vertices, edgeIndex + 1))
  const p1 = pointFrom(from, [along, offsetFromStartMm])
  const p2 = pointFrom(p1, [acrossSide(vertices, along, kind), depthMm])
  const p3 = pointFrom(p2, [along, widthMm])
  const p4 = pointFrom(from, [along, offsetFromStartMm + widthMm])
  return [
    { id: `${idPrefix}1`, ...p1 },
    { id: `${idPrefix}2`, ...p2 },
    { id: `${idPrefix}3`, ...p3 },
    { id: `${idPrefix}4`, ...p4 },
  ]
}

function reachesEnd(endMm: number, from: Point, to: Point): boolean {
  return Math.abs(endMm - distanceMm(from, to)) < LENGTH_TOLERANCE_MM
}

/**
 * Where the back of a flush notch begins when it takes the corner away; null when the corner stays.
 * In a square corner the notch runs along the neighbouring wall: kept, the corner would double that
 * wall back and bill it twice. A wall that leans over the notch cuts its back short. A wall that
 * leans away keeps its corner, or it would bend.
 */
function backAtCorner(
  near: ContourVertex,
  [neighbour, corner, opposite]: [neighbour: Point, corner: Point, opposite: Point],
  { widthMm, depthMm }: EdgeFeature,
): ContourVertex | null {
  const wall = direction(corner, neighbour)
  const lean = cosineBetween(wall, direction(corner, opposite))
  if (Math.abs(lean) <= MAX_SQUARE_COSINE) return near
  const isBesideNotch = cosineBetween(wall, direction(corner, near)) > 0
  const reachMm = depthMm / Math.sqrt(1 - lean ** 2)
  const meetsBack = reachMm < distanceMm(corner, neighbour) && reachMm * lean < widthMm
  if (lean < 0 || !isBesideNotch || !meetsBack) return null
  return { id: near.id, ...pointFrom(corner, [wall, reachMm]) }
}

function cosineBetween(one: Direction, other: Direction): number {
  return one.x * other.x + one.y * other.y
}

function acrossSide(vertices: Contour, { x, y }: Direction, kind: EdgeFeature['kind']): Direction {
  const isClockwise = signedAreaMm2(vertices) > 0
  return isClockwise === (kind === 'notch') ? { x: -y, y: x } : { x: y, y: -x }
}
