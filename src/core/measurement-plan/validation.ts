// Whether a contour is a correct polygon. It judges the shape alone, not whether such a room can
// exist; the pages, the phone and the service all apply this one rule.

import {
  contourHasArcs,
  contourOutline,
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
  vertexAt,
} from './contour.ts'
import { ringMeetsItself } from './crossings.ts'
import { contourAreaMm2 } from './figures.ts'
import type { ContourCheck, ContourVertex } from './types.ts'

/**
 * The area of a square with the shortest allowed side. Long enough sides alone do not ensure it,
 * as a flat triangle shows.
 */
const MIN_AREA_MM2 = MIN_EDGE_MM ** 2

/**
 * The limits are filled in from the constants, except ±500 м, which is typed out and must be
 * changed together with the coordinate bounds.
 */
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
}

/** Answers the first fault; the order of the checks decides which one the employee reads. */
export function validateContour(value: unknown): ContourCheck {
  // Anything but an array counts as an empty contour, so null is answered with `too_few_points`
  // and does not throw.
  const vertices: readonly ContourVertex[] = Array.isArray(value) ? value : []
  // Two vertices enclose an area only when both sides are bent; with one arc the contour still has
  // too few points.
  const isArcLoop = vertices.length === 2 && vertices.every(hasArc)
  if (vertices.length < MIN_VERTICES && !isArcLoop)
    return fault('too_few_points', TEXT.tooFewPoints)
  if (vertices.length > MAX_VERTICES) return fault('too_many_points', TEXT.tooManyPoints)
  for (const vertex of vertices) {
    const check = validateVertex(vertex)
    if (!check.ok) return check
  }
  // Runs after the loop, so a malformed arc has already been answered with the general arc
  // sentence.
  if (isArcLoop && vertices.some((vertex) => vertex.arc?.side !== 'out'))
    return fault('invalid_arc', TEXT.arcLoopInward)
  return validateShape(vertices)
}

function validateVertex(vertex: ContourVertex | null | undefined): ContourCheck {
  // A null entry yields undefined coordinates, which fail the integer check below.
  const coordinates = [vertex?.xMm, vertex?.yMm]
  if (!coordinates.every(isFiniteInt)) return fault('non_integer_coordinates', TEXT.nonInteger)
  if (coordinates.some((mm) => mm < MIN_COORD_MM || mm > MAX_COORD_MM))
    return fault('out_of_range', TEXT.outOfRange)
  // A missing arc and a null one both mean a straight side.
  const arc: unknown = vertex?.arc ?? null
  return arc === null || isValidArc(arc) ? { ok: true } : fault('invalid_arc', TEXT.badArc)
}

function validateShape(vertices: readonly ContourVertex[]): ContourCheck {
  // Measures the chord, even under an arc, and includes the closing side from the last vertex to
  // the first.
  const isShort = (vertex: ContourVertex, index: number) =>
    distanceMm(vertex, vertexAt(vertices, index + 1)) < MIN_EDGE_MM
  if (vertices.some(isShort)) return fault('zero_length_edge', TEXT.shortSide)
  const hasArcs = contourHasArcs(vertices)
  // The polyline also finds an arc that runs into the opposite wall or a neighbouring bump.
  if (ringMeetsItself(hasArcs ? contourOutline(vertices) : vertices))
    return fault('self_intersecting', hasArcs ? TEXT.crossesWithArcs : TEXT.crosses)
  // Comes after the crossing check: the lobes of a crossed contour can cancel out in a signed
  // area, and the employee would read about size where the sides cross.
  if (contourAreaMm2(vertices) < MIN_AREA_MM2) return fault('degenerate_area', TEXT.tooSmall)
  return { ok: true }
}

function fault(code: string, error: string): ContourCheck {
  return { ok: false, code, error }
}
