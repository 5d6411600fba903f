// The room's contour: a closed list of vertices whose sides may be arcs, with its exact geometry and
// its drawing. Whether a contour is correct is asked elsewhere.

import { fieldsOf } from '../unknown-values.ts'
import type { Arc, ArcGeometry, ContourEdge, ContourVertex, Point } from './types.ts'

export const MIN_VERTICES = 3
export const MAX_VERTICES = 64
/** 5 cm is below what a tape measure tells apart. */
export const MIN_EDGE_MM = 50
export const MIN_COORD_MM = -500_000
export const MAX_COORD_MM = 500_000
/** A flatter arc cannot be told from a straight wall with a tape measure. */
export const MIN_ARC_SAGITTA_MM = 10
export const ARC_OUTLINE_STEP_RAD = Math.PI / 36

const TEXT = {
  badSide: (name: string) => `${name} должен быть положительным целым числом миллиметров.`,
  badDiameter: `Диаметр должен быть целым числом миллиметров, не меньше ${MIN_EDGE_MM} мм.`,
}

// --- Geometry

export function contourHasArcs(vertices: unknown): boolean {
  return Array.isArray(vertices) && vertices.some(hasArc)
}

export function isValidArc(arc: unknown): arc is Arc {
  const { sagittaMm, side } = fieldsOf(arc)
  return (
    isFiniteInt(sagittaMm) &&
    sagittaMm >= MIN_ARC_SAGITTA_MM &&
    sagittaMm <= MAX_COORD_MM &&
    (side === 'out' || side === 'in')
  )
}

/** +1 when the vertices run clockwise on the screen. */
export function contourOrientation(vertices: readonly Point[]): 1 | -1 {
  // The two semicircles of a round room enclose no chord area and count as clockwise.
  return signedAreaMm2(vertices) < 0 ? -1 : 1
}

export function arcGeometry(a: Point, b: Point, arc: Arc, orientation: number): ArcGeometry {
  const chordMm = distanceMm(a, b)
  const { sagittaMm } = arc
  const towardArc = (arc.side === 'in' ? 1 : -1) * (orientation > 0 ? 1 : -1)
  const normal = {
    x: (-towardArc * (b.yMm - a.yMm)) / chordMm,
    y: (towardArc * (b.xMm - a.xMm)) / chordMm,
  }
  const radiusMm = (chordMm ** 2 / 4 + sagittaMm ** 2) / (2 * sagittaMm)
  const thetaRad = 4 * Math.atan((2 * sagittaMm) / chordMm)
  const midpoint = {
    xMm: (a.xMm + b.xMm) / 2 + normal.x * sagittaMm,
    yMm: (a.yMm + b.yMm) / 2 + normal.y * sagittaMm,
  }
  const center = {
    xMm: midpoint.xMm - normal.x * radiusMm,
    yMm: midpoint.yMm - normal.y * radiusMm,
  }
  return {
    chordMm,
    sagittaMm,
    radiusMm,
    thetaRad,
    lengthMm: radiusMm * thetaRad,
    segmentAreaMm2: (radiusMm ** 2 / 2) * (thetaRad - Math.sin(thetaRad)),
    midpoint,
    center,
    normal,
    startAngle: Math.atan2(a.yMm - center.yMm, a.xMm - center.xMm),
    // From a to the arc's middle it is less than half a turn, so this sign settles the sense.
    direction: crossProduct(center, a, midpoint) >= 0 ? 1 : -1,
    largeArc: thetaRad > Math.PI,
  }
}

/** Points strictly between the ends of the arc; at least one. */
export function arcInteriorPoints(arc: ArcGeometry, stepRad: number): Point[] {
  const count = Math.max(2, Math.ceil(arc.thetaRad / stepRad))
  return Array.from({ length: count - 1 }, (_, k) =>
    pointOnCircle(
      arc.center,
      arc.radiusMm,
      arc.startAngle + (arc.direction * arc.thetaRad * (k + 1)) / count,
    ),
  )
}

export function contourEdges(vertices: readonly ContourVertex[]): ContourEdge[] {
  const orientation = contourOrientation(vertices)
  return vertices.map((from, index) => {
    const to = vertexAt(vertices, index + 1)
    const arc = from.arc ? arcGeometry(from, to, from.arc, orientation) : null
    return { index, from, to, arc, lengthMm: arc ? arc.lengthMm : distanceMm(from, to) }
  })
}

/** A closed polyline for crossing checks and the bounds of drawings, never for area or length. */
export function contourOutline(
  vertices: readonly ContourVertex[],
  { stepRad = ARC_OUTLINE_STEP_RAD }: { stepRad?: number } = {},
): Point[] {
  return contourEdges(vertices).flatMap(({ from, arc }) => [
    { xMm: from.xMm, yMm: from.yMm },
    ...(arc ? arcInteriorPoints(arc, stepRad) : []),
  ])
}

/** `toX` and `toY` may only shift: radii and the flags of arcs are written as they are. */
export function contourSvgPath(
  vertices: readonly ContourVertex[],
  toX = (xMm: number) => xMm,
  toY = (yMm: number) => yMm,
): string {
  const [first] = vertices
  if (!first) return ''
  const place = (point: Point) => `${svgNumber(toX(point.xMm))} ${svgNumber(toY(point.yMm))}`
  const sides = contourEdges(vertices).map(({ to, arc }) => {
    if (!arc) return `L${place(to)}`
    const radius = svgNumber(arc.radiusMm)
    const flags = `${arc.largeArc ? 1 : 0} ${arc.direction === 1 ? 1 : 0}`
    return `A${radius} ${radius} 0 ${flags} ${place(to)}`
  })
  return [`M${place(first)}`, ...sides, 'Z'].join(' ')
}

// --- Rooms given by their size

export function buildRectangle(size: { lengthMm: number; widthMm: number }): ContourVertex[] {
  const { lengthMm, widthMm } = size
  if (!isFiniteInt(lengthMm) || lengthMm <= 0) throw new Error(TEXT.badSide('lengthMm'))
  if (!isFiniteInt(widthMm) || widthMm <= 0) throw new Error(TEXT.badSide('widthMm'))
  return [
    { id: 'A', xMm: 0, yMm: 0 },
    { id: 'B', xMm: lengthMm, yMm: 0 },
    { id: 'C', xMm: lengthMm, yMm: widthMm },
    { id: 'D', xMm: 0, yMm: widthMm },
  ]
}

/** A round room is two semicircles on one diameter. */
export function buildCircle({ diameterMm }: { diameterMm: number }): ContourVertex[] {
  if (!isFiniteInt(diameterMm) || diameterMm < MIN_EDGE_MM) throw new Error(TEXT.badDiameter)
  const sagittaMm = Math.round(diameterMm / 2)
  return [
    { id: 'A', xMm: 0, yMm: 0, arc: { sagittaMm, side: 'out' } },
    { id: 'B', xMm: diameterMm, yMm: 0, arc: { sagittaMm, side: 'out' } },
  ]
}

export function circleDiameterMm(
  vertices: readonly ContourVertex[] | null | undefined,
): number | null {
  if (!Array.isArray(vertices) || vertices.length !== 2) return null
  const diameterMm = distanceMm(vertexAt(vertices, 0), vertexAt(vertices, 1))
  // An odd diameter has a sagitta rounded to the millimetre.
  const isRound = vertices.every(
    ({ arc }) =>
      isValidArc(arc) && arc.side === 'out' && Math.abs(2 * arc.sagittaMm - diameterMm) <= 1,
  )
  return isRound ? Math.round(diameterMm) : null
}

/** Degrees on the plan; 0 also for an arc. */
export function wallDirectionDeg(vertices: readonly ContourVertex[], edgeIndex: number): number {
  const start = vertices[edgeIndex]
  if (!start || hasArc(start)) return 0
  const end = vertexAt(vertices, edgeIndex + 1)
  if (!(distanceMm(start, end) > 0)) return 0
  const { x, y } = direction(start, end)
  return Math.round(((Math.atan2(y, x) * 180) / Math.PI) * 100) / 100
}

// --- Shared inside core only

export function isFiniteInt(value: unknown): value is number {
  return Number.isInteger(value)
}

export function hasArc(vertex: { arc?: unknown } | null | undefined): boolean {
  return Boolean(vertex?.arc)
}

/** The vertex at an index that may run one round past either end of the list. */
export function vertexAt<Vertex>(vertices: readonly Vertex[], index: number): Vertex {
  return vertices[(index + vertices.length) % vertices.length] as Vertex
}

/** Area of the polygon of chords; positive when it runs clockwise on the screen. */
export function signedAreaMm2(vertices: readonly Point[]): number {
  const doubled = vertices.reduce((sum, from, index) => {
    const to = vertexAt(vertices, index + 1)
    return sum + (from.xMm * to.yMm - to.xMm * from.yMm)
  }, 0)
  return doubled / 2
}

/** Not `Math.hypot`, which can make a side of exactly 50 mm a hair shorter. */
export function distanceMm(a: Point, b: Point): number {
  return Math.sqrt((b.xMm - a.xMm) ** 2 + (b.yMm - a.yMm) ** 2)
}

export interface Direction {
  x: number
  y: number
}

/** A unit vector. */
export function direction(from: Point, to: Point): Direction {
  const lengthMm = distanceMm(from, to)
  return { x: (to.xMm - from.xMm) / lengthMm, y: (to.yMm - from.yMm) / lengthMm }
}

/** (a − origin) × (b − origin); positive when b lies clockwise of a on the screen. */
export function crossProduct(origin: Point, a: Point, b: Point): number {
  return (a.xMm - origin.xMm) * (b.yMm - origin.yMm) - (a.yMm - origin.yMm) * (b.xMm - origin.xMm)
}

export function pointOnCircle(center: Point, radiusMm: number, angleRad: number): Point {
  return {
    xMm: center.xMm + radiusMm * Math.cos(angleRad),
    yMm: center.yMm + radiusMm * Math.sin(angleRad),
  }
}

export function svgNumber(value: number): string {
  return String(Number(value.toFixed(2)))
}
