// What the measurer typed on a sketch: side lengths, diagonals and right angles by point id.
// Nothing computed is ever written here, so the record cannot drift away from the tape.
import type { SketchPoint } from '../contour-sketch/types.ts'
import type { Point } from '../measurement-plan/types.ts'
import type { ContourMeasurement, MeasuredLength } from './types.ts'

export const MIN_EDGE_INPUT_MM = 50
export const MAX_EDGE_INPUT_MM = 500_000

/** A corner this near to 90° may have been meant as a right angle: the measurer is asked. */
const SKETCH_RIGHT_ANGLE_TOLERANCE_DEG = 1
/** Perpendicular drawing is exact to a millionth of a degree; a free hand hardly ever comes this near. */
const DRAWN_SQUARE_TOLERANCE_DEG = 0.05

const LIMITS = `от ${MIN_EDGE_INPUT_MM} мм до ${MAX_EDGE_INPUT_MM / 1000} м`
const TEXT = {
  fractionalEdge: 'Длина стороны должна быть целым числом миллиметров.',
  edgeOutOfRange: `Длина стороны должна быть ${LIMITS}.`,
  badDiagonal: `Диагональ должна быть ${LIMITS}.`,
}

export function createMeasurement(): ContourMeasurement {
  return { edges: {}, angles: {}, diagonals: {}, confirmed: false }
}

/** The wall from A to B and the wall from B to A are one wall. Ids sort as text: "p10|p2". */
export function edgeKey(idA: string, idB: string): string {
  return idA < idB ? `${idA}|${idB}` : `${idB}|${idA}`
}

export function edgeKeyIds(key: string): [idA: string, idB: string] {
  const [idA = '', idB = ''] = key.split('|')
  return [idA, idB]
}

export function setEdgeLength(
  record: ContourMeasurement,
  idA: string,
  idB: string,
  lengthMm: number,
): ContourMeasurement {
  if (!Number.isInteger(lengthMm)) throw new Error(TEXT.fractionalEdge)
  if (!isWithinInputLimits(lengthMm)) throw new Error(TEXT.edgeOutOfRange)
  const edges = { ...record.edges, [edgeKey(idA, idB)]: measured(lengthMm) }
  return { ...record, edges, confirmed: false }
}

export function clearEdgeLength(
  record: ContourMeasurement,
  idA: string,
  idB: string,
): ContourMeasurement {
  const key = edgeKey(idA, idB)
  if (!Object.hasOwn(record.edges ?? {}, key)) return record
  return { ...record, edges: keepEntries(record.edges, (other) => other !== key), confirmed: false }
}

export function setDiagonalLength(
  record: ContourMeasurement,
  idA: string,
  idB: string,
  lengthMm: number,
): ContourMeasurement {
  if (!Number.isInteger(lengthMm) || !isWithinInputLimits(lengthMm))
    throw new Error(TEXT.badDiagonal)
  const diagonals = { ...record.diagonals, [edgeKey(idA, idB)]: measured(lengthMm) }
  return { ...record, diagonals, confirmed: false }
}

export function clearDiagonalLength(
  record: ContourMeasurement,
  idA: string,
  idB: string,
): ContourMeasurement {
  const key = edgeKey(idA, idB)
  const diagonals = keepEntries(record.diagonals, (other) => other !== key)
  return { ...record, diagonals, confirmed: false }
}

export function setRightAngleConfirmed(
  record: ContourMeasurement,
  pointId: string,
  isRightAngle: boolean,
): ContourMeasurement {
  const angles = isRightAngle
    ? { ...record.angles, ...rightAngles([pointId]) }
    : keepEntries(record.angles, (id) => id !== pointId)
  return { ...record, angles, confirmed: false }
}

export function confirmAllRightAngles(
  record: ContourMeasurement,
  points: readonly SketchPoint[],
): ContourMeasurement {
  const angles = { ...record.angles, ...rightAngles(points.map((point) => point.id)) }
  return { ...record, angles, confirmed: false }
}

/** An open sketch is judged as if it were closed: its first and last points count as neighbours. */
export function sketchRightAngleVertexIds(
  points: readonly SketchPoint[],
  toleranceDeg = SKETCH_RIGHT_ANGLE_TOLERANCE_DEG,
): string[] {
  if (points.length < 3) return []
  const corners = points.map(({ x, y }) => ({ xMm: x, yMm: y }))
  return points.flatMap(({ id }, index) => {
    const angleDeg = angleAtVertexDeg(...withNeighbours(corners, index))
    return angleDeg !== null && Math.abs(angleDeg - 90) <= toleranceDeg ? [id] : []
  })
}

/** Spares the measurer the marking of a room drawn square; never overrules what was chosen by hand. */
export function presumeRightAnglesFromSketch(
  record: ContourMeasurement,
  points: readonly SketchPoint[],
  closed: boolean,
): ContourMeasurement {
  if (!closed || record.confirmed || Object.keys(record.angles ?? {}).length > 0) return record
  const ids = sketchRightAngleVertexIds(points, DRAWN_SQUARE_TOLERANCE_DEG)
  return ids.length === 0 ? record : { ...record, angles: rightAngles(ids), confirmed: false }
}

export function confirmMeasurement(record: ContourMeasurement): ContourMeasurement {
  return { ...record, confirmed: true }
}

/** Drops what no longer names a side, a diagonal or a point of the sketch. Nothing is moved or split. */
export function syncMeasurementToSketch(
  record: ContourMeasurement,
  points: readonly SketchPoint[],
  closed: boolean,
): ContourMeasurement {
  const sideKeys = new Set(sketchEdgePairs(points, closed).map(([a, b]) => edgeKey(a, b)))
  const diagonalKeys = sketchDiagonalKeys(points, closed)
  const pointIds = new Set(points.map((point) => point.id))
  return withEntriesDropped(record, {
    edges: keepEntries(record.edges, (key) => sideKeys.has(key)),
    angles: keepEntries(record.angles, (id) => pointIds.has(id)),
    diagonals: keepEntries(record.diagonals, (key) => diagonalKeys.has(key)),
  })
}

/** A moved point keeps its neighbours, but the lengths measured from it were taken elsewhere. */
export function invalidateEdgesAtPoint(
  record: ContourMeasurement,
  points: readonly SketchPoint[],
  closed: boolean,
  pointId: string,
): ContourMeasurement {
  const staleKeys = new Set(
    sketchEdgePairs(points, closed)
      .filter((pair) => pair.includes(pointId))
      .map(([a, b]) => edgeKey(a, b)),
  )
  return withEntriesDropped(record, {
    edges: keepEntries(record.edges, (key) => !staleKeys.has(key)),
    angles: record.angles,
    diagonals: keepEntries(record.diagonals, (key) => !edgeKeyIds(key).includes(pointId)),
  })
}

/** Sides in walk order, each from its earlier point on; in a closed sketch the closing side is last. */
export function sketchEdgePairs(
  points: readonly SketchPoint[],
  closed: boolean,
): [fromId: string, toId: string][] {
  const pairs: [string, string][] = []
  points.forEach((point, index) => {
    const next = points[index + 1] ?? (closed ? points[0] : undefined)
    if (next) pairs.push([point.id, next.id])
  })
  return pairs
}

/** 0 to 180, whichever way the walk goes: an inward corner of 270 measures 90. */
export function angleAtVertexDeg(previous: Point, vertex: Point, next: Point): number | null {
  const ax = previous.xMm - vertex.xMm
  const ay = previous.yMm - vertex.yMm
  const bx = next.xMm - vertex.xMm
  const by = next.yMm - vertex.yMm
  const lengthA = Math.hypot(ax, ay)
  const lengthB = Math.hypot(bx, by)
  if (!(lengthA >= 1e-9 && lengthB >= 1e-9)) return null
  const cosine = (ax * bx + ay * by) / (lengthA * lengthB)
  return (Math.acos(Math.min(1, Math.max(-1, cosine))) * 180) / Math.PI
}

/** The same ring, begun at another item. */
export function startingAt<T>(ring: readonly T[], first: number): T[] {
  return [...ring.slice(first), ...ring.slice(0, first)]
}

/** The item with its neighbours round the ring: previous, itself, next. */
export function withNeighbours<T>(ring: readonly T[], index: number): [T, T, T] {
  const count = ring.length
  return [ring[(index + count - 1) % count] as T, ring[index] as T, ring[(index + 1) % count] as T]
}

export function isRightAngleConfirmed(record: ContourMeasurement, pointId: string): boolean {
  if (!Object.hasOwn(record.angles, pointId)) return false
  const angle = record.angles[pointId]
  return angle?.confirmed === true && angle.rightAngle === true
}

function isWithinInputLimits(lengthMm: number): boolean {
  return lengthMm >= MIN_EDGE_INPUT_MM && lengthMm <= MAX_EDGE_INPUT_MM
}

function measured(lengthMm: number): MeasuredLength {
  return { lengthMm, source: 'measured' }
}

// Point ids may read "__proto__". Object.fromEntries, spreads and computed keys write it as an own
// entry like any other; a plain assignment would change the map's prototype and lose the mark.
function rightAngles(ids: readonly string[]): ContourMeasurement['angles'] {
  return Object.fromEntries(ids.map((id) => [id, { rightAngle: true, confirmed: true }]))
}

function keepEntries<T>(
  map: Record<string, T> | undefined,
  isKept: (key: string) => boolean,
): Record<string, T> {
  return Object.fromEntries(Object.entries(map ?? {}).filter(([key]) => isKept(key)))
}

function sketchDiagonalKeys(points: readonly SketchPoint[], closed: boolean): Set<string> {
  const keys = new Set<string>()
  points.forEach((from, i) => {
    points.slice(i + 2).forEach((to, skipped) => {
      const isClosingSide = closed && i === 0 && i + 2 + skipped === points.length - 1
      if (!isClosingSide) keys.add(edgeKey(from.id, to.id))
    })
  })
  return keys
}

function withEntriesDropped(
  record: ContourMeasurement,
  kept: Required<Pick<ContourMeasurement, 'edges' | 'angles' | 'diagonals'>>,
): ContourMeasurement {
  const isUnchanged = (['edges', 'angles', 'diagonals'] as const).every(
    (map) => Object.keys(kept[map]).length === Object.keys(record[map] ?? {}).length,
  )
  return { ...record, ...kept, confirmed: record.confirmed && isUnchanged }
}
