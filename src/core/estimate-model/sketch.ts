// The two drafts of the contour editor: the drawn points, and the lengths and right angles typed on
// them. Neither feeds an area or a price; only what was really measured is kept.

import {
  edgeKeyIds,
  MAX_EDGE_INPUT_MM as MAX_MEASURED_EDGE_MM,
  MIN_EDGE_INPUT_MM as MIN_MEASURED_EDGE_MM,
} from '../contour-measurement/index.ts'
import type { ContourMeasurement, MeasuredLength } from '../contour-measurement/types.ts'
import { MAX_SKETCH_POINTS } from '../contour-sketch/points.ts'
import type { ContourSketch, SketchPoint } from '../contour-sketch/types.ts'
import { VERTEX_ID_PATTERN as POINT_ID_PATTERN } from '../measurement-plan/index.ts'
import { type Checked, isObject, isPlainRecord } from '../unknown-values.ts'
import { isIntegerWithin, isMissing, numberOf } from './conversions.ts'

/**
 * Two ids of 1 to 20 characters with one bar between them. The bar is not among the id characters,
 * so "a|b" passes while "a|b|c" and "a|" are refused. The fault checks test this before they split
 * a key with `edgeKeyIds`.
 */
const EDGE_KEY_PATTERN = /^[A-Za-z0-9_-]{1,20}\|[A-Za-z0-9_-]{1,20}$/
/** A well-formed key is shorter; a message need not repeat a malformed one at any length. */
const QUOTED_KEY_LENGTH = 60

/**
 * Built from the same two limits that `isMeasurableLength` checks, so the message and the check
 * cannot drift apart.
 */
const LENGTH_RANGE = `от ${MIN_MEASURED_EDGE_MM} до ${MAX_MEASURED_EDGE_MM} мм`
const SKETCH = 'Черновой набросок контура'
const MEASUREMENT = 'Черновой замер'
/**
 * A fault of the whole draft has a fixed text. A fault of one entry has a function, because
 * `checkedMap` puts in the key, already shortened.
 */
const TEXT = {
  notASketch: `${SKETCH} должен быть объектом.`,
  noPoints: `${SKETCH}: нужен список точек.`,
  tooManyPoints: `${SKETCH}: не может быть больше ${MAX_SKETCH_POINTS} точек.`,
  notAPoint: `${SKETCH}: точка должна быть объектом.`,
  badPointId: `${SKETCH}: у точки нет уникального id.`,
  badPointPlace: `${SKETCH}: координаты точки должны быть числами.`,
  closedTooSmall: `${SKETCH}: замкнутый контур должен содержать минимум 3 точки.`,
  notAMeasurement: `${MEASUREMENT} должен быть объектом.`,
  noEdges: `${MEASUREMENT}: нужен объект edges.`,
  noAngles: `${MEASUREMENT}: нужен объект angles.`,
  notDiagonals: `${MEASUREMENT}: диагонали должны быть объектом.`,
  badEdgeKey: (key: string) => `${MEASUREMENT}: некорректный ключ стороны «${key}».`,
  unknownEdge: (key: string) =>
    `${MEASUREMENT}: сторона «${key}» не соответствует текущему наброску.`,
  edgeNotAnObject: (key: string) => `${MEASUREMENT}: длина стороны «${key}» должна быть объектом.`,
  badEdgeLength: (key: string) =>
    `${MEASUREMENT}: длина стороны «${key}» должна быть целым числом ${LENGTH_RANGE}.`,
  edgeNotMeasured: (key: string) =>
    `${MEASUREMENT}: сторона «${key}» — источник длины может быть только «measured» (вычисленные значения не сохраняются).`,
  badDiagonalKey: (key: string) => `${MEASUREMENT}: некорректный ключ диагонали «${key}».`,
  unknownDiagonal: (key: string) =>
    `${MEASUREMENT}: диагональ «${key}» не соответствует текущему наброску.`,
  diagonalIsASide: (key: string) =>
    `${MEASUREMENT}: «${key}» соединяет соседние точки, это сторона.`,
  badDiagonal: (key: string) =>
    `${MEASUREMENT}: диагональ «${key}» должна быть измеренной длиной ${LENGTH_RANGE}.`,
  badAngleId: (id: string) => `${MEASUREMENT}: некорректный id точки «${id}».`,
  unknownAngle: (id: string) => `${MEASUREMENT}: точка «${id}» не соответствует текущему наброску.`,
  badAngle: (id: string) =>
    `${MEASUREMENT}: подтверждение угла в точке «${id}» указано некорректно.`,
}

/**
 * A missing sketch is a valid null, not an error. Otherwise the first fault ends the check, and
 * the result is rebuilt from known fields, so anything else in the payload is dropped.
 */
export function normaliseContourSketch(payload: unknown): Checked<ContourSketch | null> {
  if (isMissing(payload)) return { value: null }
  if (!isPlainRecord(payload)) return { error: TEXT.notASketch }
  if (!Array.isArray(payload.points)) return { error: TEXT.noPoints }
  if (payload.points.length > MAX_SKETCH_POINTS) return { error: TEXT.tooManyPoints }
  // The map refuses a repeated id and keeps the order of insertion, so the points come out in the
  // order in which they were drawn.
  const points = new Map<string, SketchPoint>()
  for (const entry of payload.points) {
    if (!isObject(entry)) return { error: TEXT.notAPoint }
    const { id } = entry
    if (typeof id !== 'string' || !POINT_ID_PATTERN.test(id) || points.has(id))
      return { error: TEXT.badPointId }
    const [x, y] = [numberOf(entry.x), numberOf(entry.y)]
    // NaN and both infinities are refused here, after the conversion by `numberOf`.
    if (!Number.isFinite(x) || !Number.isFinite(y)) return { error: TEXT.badPointPlace }
    points.set(id, { id, x, y })
  }
  // Whatever is truthy counts as closed; an open sketch may have fewer than three points, or none.
  const closed = Boolean(payload.closed)
  if (closed && points.size < 3) return { error: TEXT.closedTooSmall }
  const { nextSeq } = payload
  // Only a positive whole number is kept. Anything else gives way to the number of points plus
  // one: four points without a usable value give 5.
  const keepsSeq = typeof nextSeq === 'number' && Number.isInteger(nextSeq) && nextSeq > 0
  return {
    value: { points: [...points.values()], closed, nextSeq: keepsSeq ? nextSeq : points.size + 1 },
  }
}

/**
 * Checks the sides, then the diagonals, then the angles, and returns the first fault. The sketch
 * should be the normalised one, as its ids and their order decide which keys are accepted. With a
 * null sketch the keys are checked for their form alone.
 */
export function normaliseContourMeasurement(
  payload: unknown,
  sketch: ContourSketch | null,
): Checked<ContourMeasurement | null> {
  if (isMissing(payload)) return { value: null }
  if (!isPlainRecord(payload)) return { error: TEXT.notAMeasurement }
  if (!isPlainRecord(payload.edges)) return { error: TEXT.noEdges }
  if (!isPlainRecord(payload.angles)) return { error: TEXT.noAngles }
  // The index matters as well as the id: `diagonalFault` tells neighbours by the distance between
  // two positions.
  const places = sketch && new Map(sketch.points.map(({ id }, index) => [id, index]))

  const edges = checkedMap(payload.edges, measuredLength, (key, entry) =>
    edgeFault(key, entry, places),
  )
  if (edges.error !== undefined) return edges
  // An absent field stays absent in the result, while an empty object is kept as an empty object.
  const hasDiagonals = payload.diagonals !== undefined
  if (hasDiagonals && !isPlainRecord(payload.diagonals)) return { error: TEXT.notDiagonals }
  // Absent diagonals go through the same check as an empty map, which has nothing to refuse.
  const diagonals = checkedMap(payload.diagonals ?? {}, measuredLength, (key, entry) =>
    diagonalFault(key, entry, places, sketch?.closed ?? false),
  )
  if (diagonals.error !== undefined) return diagonals
  const angles = checkedMap(payload.angles, rightAngle, (id, entry) =>
    angleFault(id, entry, places),
  )
  if (angles.error !== undefined) return angles
  return {
    value: {
      edges: edges.value,
      angles: angles.value,
      ...(hasDiagonals && { diagonals: diagonals.value }),
      confirmed: Boolean(payload.confirmed),
    },
  }
}

/** Positions of the sketch's points by id, or null when there is no sketch to compare with. */
type Places = ReadonlyMap<string, number> | null

/**
 * A fault is the function that writes its message, not the finished text; null means that the
 * entry is accepted.
 */
type Fault = ((quotedKey: string) => string) | null

/**
 * The first fault in the map's own order, or the map rebuilt. `fromEntries` makes own fields, so
 * that an id such as "__proto__" stays an ordinary key.
 */
function checkedMap<Entry>(
  payload: object,
  stored: (entry: unknown) => Entry,
  faultOf: (key: string, entry: unknown) => Fault,
): Checked<Record<string, Entry>> {
  const entries: [string, Entry][] = []
  for (const [key, entry] of Object.entries(payload)) {
    // The check has to come before `stored`, because `measuredLength` casts the entry without
    // looking at it.
    const fault = faultOf(key, entry)
    if (fault) return { error: fault(quoted(key)) }
    entries.push([key, stored(entry)])
  }
  return { value: Object.fromEntries(entries) }
}

/**
 * The form of the key comes first, then its two points, then the length and its source, so the
 * message names the earliest of these faults.
 */
function edgeFault(key: string, entry: unknown, places: Places): Fault {
  if (!EDGE_KEY_PATTERN.test(key)) return TEXT.badEdgeKey
  if (places && !edgeKeyIds(key).every((id) => places.has(id))) return TEXT.unknownEdge
  if (!isObject(entry)) return TEXT.edgeNotAnObject
  if (!isMeasurableLength(entry.lengthMm)) return TEXT.badEdgeLength
  return entry.source === 'measured' ? null : TEXT.edgeNotMeasured
}

/**
 * A diagonal joins two points of the sketch that are not neighbours. In a closed contour the last
 * point is also next to the first: with five points, positions 0 and 4 are 4 steps apart, which is
 * 5 - 1, so the key is a side. In an open one the same pair is a diagonal.
 */
function diagonalFault(key: string, entry: unknown, places: Places, closed: boolean): Fault {
  if (!EDGE_KEY_PATTERN.test(key)) return TEXT.badDiagonalKey
  if (places) {
    const [from, to] = edgeKeyIds(key).map((id) => places.get(id))
    if (from === undefined || to === undefined) return TEXT.unknownDiagonal
    // The sign is dropped because the first id of a key may stand later in the sketch. Zero steps,
    // one point named twice, is refused together with the neighbours.
    const steps = Math.abs(from - to)
    if (steps <= 1 || (closed && steps === places.size - 1)) return TEXT.diagonalIsASide
  }
  const isMeasured =
    isObject(entry) && isMeasurableLength(entry.lengthMm) && entry.source === 'measured'
  return isMeasured ? null : TEXT.badDiagonal
}

/**
 * An entry is accepted only with both flags strictly true; an unconfirmed angle is refused and not
 * stored as false.
 */
function angleFault(id: string, entry: unknown, places: Places): Fault {
  if (!POINT_ID_PATTERN.test(id)) return TEXT.badAngleId
  if (places && !places.has(id)) return TEXT.unknownAngle
  const isConfirmed = isObject(entry) && entry.rightAngle === true && entry.confirmed === true
  return isConfirmed ? null : TEXT.badAngle
}

/**
 * Converts with `numberOf`, just as `measuredLength` does, so the number that was checked is the
 * number that is stored.
 */
function isMeasurableLength(lengthMm: unknown): boolean {
  return isIntegerWithin(numberOf(lengthMm), MIN_MEASURED_EDGE_MM, MAX_MEASURED_EDGE_MM)
}

/**
 * Relies on `edgeFault` or `diagonalFault` having accepted the entry. The source can be written as
 * a constant, since both refuse any other.
 */
function measuredLength(entry: unknown): MeasuredLength {
  return { lengthMm: numberOf((entry as MeasuredLength).lengthMm), source: 'measured' }
}

/**
 * Needs nothing from the entry: `angleFault` lets through no other values than these two.
 */
function rightAngle(): { rightAngle: true; confirmed: true } {
  return { rightAngle: true, confirmed: true }
}

/**
 * A key of 60 characters is shown whole; one of 61 loses its last character to the ellipsis.
 */
function quoted(key: string): string {
  return key.length <= QUOTED_KEY_LENGTH ? key : `${key.slice(0, QUOTED_KEY_LENGTH)}…`
}
