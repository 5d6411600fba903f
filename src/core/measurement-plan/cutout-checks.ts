// Whether the holes in a ceiling can be cut: each whole inside the room, none touching a wall or
// another. Curved lines are compared by polygons that err to the safe side, so that a touch between
// two samples never passes as correct.

import {
  ARC_OUTLINE_STEP_RAD,
  arcInteriorPoints,
  contourEdges,
  isFiniteInt,
  MAX_COORD_MM,
  MIN_COORD_MM,
  pointOnCircle,
} from './contour.ts'
import { pointInRing, ringSegments, ringsCross, type Segment, segmentsBeside } from './crossings.ts'
import {
  CUTOUT_OUTLINE_SEGMENTS,
  CUTOUT_SHAPES,
  cutoutName,
  cutoutOutline,
  MAX_CUTOUTS,
  MIN_CUTOUT_MM,
  pointOnAxes,
} from './cutouts.ts'
import type {
  ArcGeometry,
  ContourVertex,
  Cutout,
  CutoutShapeCheck,
  CutoutsCheck,
  Point,
} from './types.ts'

/**
 * Each hole is grown by this much, so a wall must be more than 1 mm away, and two holes more than
 * 2 mm apart.
 */
const CUTOUT_CLEARANCE_MM = 1
/** How far the room's polygon may fall short of a curved wall. */
const ARC_SLACK_MM = 0.5
/**
 * Keeps the point count of one inward arc bounded when its radius is large and the step tiny.
 */
const MAX_ARC_POINTS = 4000

const TEXT = {
  notARecord: 'Вырез задан неверно.',
  badShape: 'Вырез: форма — круг, прямоугольник или эллипс.',
  badCenter: 'Вырез: положение центра — целые миллиметры.',
  badSize: `Вырез: размер — целое число миллиметров, не меньше ${MIN_CUTOUT_MM} мм.`,
  badCircle: 'Вырез-круг: ширина и высота должны быть равны диаметру.',
  badRotation: 'Вырез: поворот — число градусов.',
  tooMany: `В помещении не может быть больше ${MAX_CUTOUTS} вырезов.`,
  outside: (name: string) => `«${name}» выходит за пределы помещения или касается стены.`,
  overlap: (first: string, second: string) =>
    `Вырезы «${first}» и «${second}» пересекаются или касаются.`,
}

/**
 * Checks one hole by itself, without a room, so the message carries no name.
 */
export function validateCutoutShape(cutout: unknown): CutoutShapeCheck {
  const error = cutoutShapeError(cutout)
  return error === null ? { ok: true } : { ok: false, error }
}

/** The contour must already be a valid one. */
export function validateCutouts(
  vertices: readonly ContourVertex[],
  cutouts: readonly Cutout[] | null | undefined,
): CutoutsCheck {
  if (!Array.isArray(cutouts) || cutouts.length === 0) return { ok: true }
  // Counted before any hole is looked at. The index is that of the first one too many: 20 when 21
  // are given.
  if (cutouts.length > MAX_CUTOUTS)
    return { ok: false, code: 'too_many_cutouts', error: TEXT.tooMany, index: MAX_CUTOUTS }
  const room = ringSegments(roomInnerRing(vertices))
  const rings: Segment[][] = []
  // Stops at the first bad hole. Overlaps are sought after the loop, when each hole has a valid
  // shape and lies inside the room.
  for (const [index, cutout] of cutouts.entries()) {
    const name = cutoutName(cutout, index)
    const shapeError = cutoutShapeError(cutout)
    // Must come before cutoutSafetyRing, which reads the sizes and the centre without checking
    // them.
    if (shapeError !== null)
      return { ok: false, code: 'invalid_cutout', error: `${name}: ${shapeError}`, index }
    const ring = ringSegments(cutoutSafetyRing(cutout))
    if (!isInsideRoom(ring, room))
      return { ok: false, code: 'cutout_outside', error: TEXT.outside(name), index }
    rings.push(ring)
  }
  return findOverlap(cutouts, rings) ?? { ok: true }
}

function cutoutShapeError(value: unknown): string | null {
  if (typeof value !== 'object' || value === null) return TEXT.notARecord
  // The cast proves nothing about the fields, so each one used for geometry is tested below.
  const cutout = value as Partial<Cutout>
  if (!CUTOUT_SHAPES.some((shape) => shape === cutout.shape)) return TEXT.badShape
  const { xMm, yMm, widthMm, heightMm } = cutout
  if (![xMm, yMm].every((mm) => isIntWithin(mm, MIN_COORD_MM))) return TEXT.badCenter
  if (![widthMm, heightMm].every((mm) => isIntWithin(mm, MIN_CUTOUT_MM))) return TEXT.badSize
  if (cutout.shape === 'circle' && widthMm !== heightMm) return TEXT.badCircle
  // A missing turn counts as 0. Number.isFinite converts nothing, so the text '45' is refused.
  const rotationDeg = cutout.rotationDeg ?? 0
  return Number.isFinite(rotationDeg) ? null : TEXT.badRotation
}

function isIntWithin(value: unknown, lowest: number): boolean {
  return isFiniteInt(value) && value >= lowest && value <= MAX_COORD_MM
}

/**
 * Both tests are needed. A wall may bulge through a side while the hole's corners stay inside, and
 * a hole around the whole room crosses no wall but has its corners outside.
 */
function isInsideRoom(ring: readonly Segment[], room: readonly Segment[]): boolean {
  const beside = segmentsBeside(ring, room)
  return ring.every(({ from }) => pointInRing(from, beside)) && !ringsCross(ring, beside)
}

function findOverlap(cutouts: readonly Cutout[], rings: readonly Segment[][]): CutoutsCheck | null {
  for (const [i, first] of rings.entries()) {
    // `j > i` compares each pair once and never a hole with itself. The index reported is that of
    // the later hole.
    const index = rings.findIndex((second, j) => j > i && ringsOverlap(first, second))
    if (index < 0) continue
    const error = TEXT.overlap(cutoutName(cutouts[i], i), cutoutName(cutouts[index], index))
    return { ok: false, code: 'cutouts_overlap', error, index }
  }
  return null
}

/**
 * Rings that do not cross are either apart or nested, so one point of each settles it. Both
 * directions are asked because either hole may be the larger.
 */
function ringsOverlap(first: readonly Segment[], second: readonly Segment[]): boolean {
  const isWithin = (inner: readonly Segment[], outer: readonly Segment[]) =>
    inner[0] !== undefined && pointInRing(inner[0].from, outer)
  return ringsCross(first, second) || isWithin(first, second) || isWithin(second, first)
}

/** A polygon around the hole that leaves a millimetre free on every side. */
function cutoutSafetyRing(cutout: Cutout): Point[] {
  const widthMm = cutout.widthMm + 2 * CUTOUT_CLEARANCE_MM
  const heightMm = cutout.heightMm + 2 * CUTOUT_CLEARANCE_MM
  if (cutout.shape === 'rect') return cutoutOutline({ ...cutout, widthMm, heightMm })
  // Drawn around the curve: its sides touch the curve, its corners stand between the samples.
  const halfStep = Math.PI / CUTOUT_OUTLINE_SEGMENTS
  // A circle of 200 mm grows to radius 101. With 72 sides the half step is 2.5°, which puts the
  // corners at 101 / cos 2.5°, about 101.1 mm, so the middles of the sides touch the grown circle.
  const a = widthMm / 2 / Math.cos(halfStep)
  const b = heightMm / 2 / Math.cos(halfStep)
  return Array.from({ length: CUTOUT_OUTLINE_SEGMENTS }, (_, index) => {
    const angle = halfStep * (2 * index + 1)
    return pointOnAxes(cutout, a * Math.cos(angle), b * Math.sin(angle))
  })
}

/** A polygon that lies wholly inside the room. */
function roomInnerRing(vertices: readonly ContourVertex[]): Point[] {
  return contourEdges(vertices).flatMap(({ from, arc }) => {
    if (!arc) return [from]
    // The angle at which a tangent polygon's corners stand ARC_SLACK_MM off the circle; chords at
    // that step fall short by slightly less. For a radius of 1500 mm it is about 0.052 rad, or 3°.
    const step = 2 * Math.acos(1 / (1 + ARC_SLACK_MM / arc.radiusMm))
    const stepRad = Math.min(ARC_OUTLINE_STEP_RAD, step)
    // Chords of an outward arc stay within the room. Chords of an inward one would cut behind the
    // wall, so tangents on the room's side replace them.
    const bulgesOut = from.arc?.side === 'out'
    return [from, ...(bulgesOut ? arcInteriorPoints(arc, stepRad) : arcTangents(arc, stepRad))]
  })
}

/** Corners of a polyline that touches the arc from outside its circle. */
function arcTangents(arc: ArcGeometry, stepRad: number): Point[] {
  // At least two, because one tangent corner over a half circle would have a half step of 90°,
  // whose cosine is zero, and the radius below would blow up.
  const count = Math.min(MAX_ARC_POINTS, Math.max(2, Math.ceil(arc.thetaRad / stepRad)))
  const halfStep = arc.thetaRad / count / 2
  const radiusMm = arc.radiusMm / Math.cos(halfStep)
  return Array.from({ length: count }, (_, k) =>
    pointOnCircle(arc.center, radiusMm, arc.startAngle + arc.direction * halfStep * (2 * k + 1)),
  )
}
