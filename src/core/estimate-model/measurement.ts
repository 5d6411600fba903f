// The billable contour of a room with its height and cut-outs. A fault of form refuses the save; a
// fault of geometry is stored beside the contour, or a measurer would lose a room that needs a fix.

import {
  HEIGHT_LIMITS_MM,
  MAX_CUTOUT_LABEL_LENGTH,
  MAX_CUTOUTS,
  VERTEX_ID_PATTERN,
} from '../measurement-plan/index.ts'
import type { Arc, ContourVertex, Cutout, CutoutShape } from '../measurement-plan/types.ts'
import {
  type Checked,
  cutText,
  type Fields,
  fieldsOf,
  isObject,
  isPlainRecord,
  listOf,
} from '../unknown-values.ts'
import {
  isIntegerWithin,
  isMissing,
  newUuid,
  numberOf,
  roundedNumberOf,
  textOf,
} from './conversions.ts'
import type { MeasurementPlan, RoomMeasurement } from './types.ts'

/**
 * `badCutout` takes a number counted from 1, so the caller adds one to the array index.
 */
const TEXT = {
  notAMeasurement: 'Нужны данные замера помещения.',
  tooFewPoints: 'Контур замера должен содержать минимум 3 точки.',
  badCoordinates: 'Координаты точек контура должны быть числами.',
  badHeight: 'Высота потолка должна быть от 1.5 до 6 м.',
  cutoutsNotAList: 'Вырезы потолка должны быть списком.',
  tooManyCutouts: `В помещении не может быть больше ${MAX_CUTOUTS} вырезов.`,
  badCutout: (number: number) => `Вырез ${number}: неверный формат.`,
}

/** A round room has two vertices; any other contour of two is stored and flagged. */
const MIN_STORED_VERTICES = 2
/**
 * Ids made by `newCutoutId` fit this pattern too, so a cut-out read a second time keeps its id.
 */
const CUTOUT_ID_PATTERN = /^[A-Za-z0-9_-]{1,40}$/
const MAX_ANCHORS = 2
const ARC_SIDE_LENGTH = 10
const UNREADABLE_SIDE = '?'

/** What the measurer gave, before anything is computed from it. */
export type MeasurementForm = Pick<RoomMeasurement, 'mode' | 'vertices' | 'heightMm' | 'cutouts'>

export function normaliseMeasurement(
  payload: unknown,
  measurementPlan: MeasurementPlan,
): Checked<RoomMeasurement> {
  const form = readMeasurementForm(payload, measurementPlan)
  return form.error === undefined ? { value: withGeometry(form.value, measurementPlan) } : form
}

/**
 * Checks run in a fixed order (record, point count, coordinates, height, cut-outs) and the first
 * fault is the one returned. The vertices of a good form carry ids and finite coordinates; its
 * height is null or a whole number within the limits.
 */
export function readMeasurementForm(
  payload: unknown,
  measurementPlan: MeasurementPlan,
): Checked<MeasurementForm> {
  if (!isPlainRecord(payload)) return { error: TEXT.notAMeasurement }
  const entries = listOf(payload.vertices)
  if (entries.length < MIN_STORED_VERTICES) return { error: TEXT.tooFewPoints }
  const vertices = measurementPlan.ensureVertexIds(entries.map(readVertex))
  // One unreadable coordinate refuses the whole contour: leaving that point out would join its
  // neighbours by a wall nobody measured.
  if (!vertices.every(({ xMm, yMm }) => Number.isFinite(xMm) && Number.isFinite(yMm)))
    return { error: TEXT.badCoordinates }
  // Only an absent or blank height becomes null and is stored as not given. Anything else must
  // pass the limits below, so a mistyped height is reported and not silently lost.
  const heightMm =
    isMissing(payload.heightMm) || payload.heightMm === ''
      ? null
      : roundedNumberOf(payload.heightMm)
  if (heightMm !== null && !isIntegerWithin(heightMm, HEIGHT_LIMITS_MM.min, HEIGHT_LIMITS_MM.max))
    return { error: TEXT.badHeight }
  const cutouts = normaliseCutouts(payload.cutouts, measurementPlan)
  if (cutouts.error !== undefined) return cutouts
  // With no cut-outs the `cutouts` key is left out altogether, as spreading `false` adds nothing.
  // Readers therefore need a default, as `withGeometry` has.
  return {
    value: {
      mode: payload.mode === 'contour' ? 'contour' : 'rectangle',
      vertices,
      heightMm,
      ...(cutouts.value.length > 0 && { cutouts: cutouts.value }),
    },
  }
}

/** Statuses and figures are always computed here; what a payload says of them is ignored. */
export function withGeometry(
  form: MeasurementForm,
  measurementPlan: MeasurementPlan,
): RoomMeasurement {
  const { vertices, cutouts = [] } = form
  // The computed fields are spread last, so they win over any of the same name in the form.
  return { ...form, ...measurementPlan.evaluateMeasurementGeometry(vertices, cutouts) }
}

/**
 * A missing list means no cut-outs, while one bad entry refuses them all. The count is checked
 * before the loop, which keeps the work on an oversized list small.
 */
export function normaliseCutouts(
  payload: unknown,
  measurementPlan: MeasurementPlan,
): Checked<Cutout[]> {
  if (isMissing(payload)) return { value: [] }
  if (!Array.isArray(payload)) return { error: TEXT.cutoutsNotAList }
  const { cutoutName, validateCutoutShape } = measurementPlan
  if (payload.length > MAX_CUTOUTS) return { error: TEXT.tooManyCutouts }
  const cutouts: Cutout[] = []
  // Shared by all entries of one list, so that ids are unique within the room.
  const usedIds = new Set<string>()
  for (const [index, entry] of payload.entries()) {
    if (!isPlainRecord(entry)) return { error: TEXT.badCutout(index + 1) }
    const cutout = readCutout(entry, usedIds)
    // The check must see the cut-out as read, not the raw entry: `readCutout` casts the shape
    // without looking at it and lets unreadable numbers through.
    const check = validateCutoutShape(cutout)
    if (!check.ok) return { error: `${cutoutName(cutout, index)}: ${check.error}` }
    cutouts.push(cutout)
  }
  return { value: cutouts }
}

/**
 * Never refuses: an id that is not text becomes empty for `ensureVertexIds` to deal with, and bad
 * numbers are left to the caller's finite check. The `arc` key appears only when one was sent.
 */
function readVertex(payload: unknown): ContourVertex {
  const { id, xMm, yMm, arc } = fieldsOf(payload)
  return {
    id: typeof id === 'string' ? id : '',
    xMm: roundedNumberOf(xMm),
    yMm: roundedNumberOf(yMm),
    ...(!isMissing(arc) && { arc: readArc(arc) }),
  }
}

/** A malformed arc is kept for the contour check to flag: a dropped one would straighten the wall. */
function readArc(payload: unknown): Arc {
  // A bare value is taken for the side, with no sagitta: an arc sent as `'left'` is read as NaN
  // and `'left'`.
  const [sagittaMm, side] = isObject(payload)
    ? [numberOf(payload.sagittaMm), payload.side]
    : [Number.NaN, payload]
  // Objects are kept away from `String()`, which throws on one like `{"toString": 1}`, a value
  // that JSON can carry.
  const sideText = isObject(side) || side === undefined ? UNREADABLE_SIDE : String(side)
  return { sagittaMm, side: cutText(sideText, ARC_SIDE_LENGTH) as Arc['side'] }
}

function readCutout(payload: Fields, usedIds: Set<string>): Cutout {
  const shape = payload.shape as CutoutShape // judged by the shape check that follows
  // Read once because a circle uses it twice: one sent with a width of 200 and no height gets 200
  // for both, and a height sent with a circle is ignored.
  const widthMm = roundedNumberOf(payload.widthMm)
  // Filtering comes before the cut to two, so an unusable entry does not take the place of a good
  // anchor that follows it.
  const anchorEdgeIds = listOf(payload.anchorEdgeIds)
    .filter((id) => typeof id === 'string' && VERTEX_ID_PATTERN.test(id))
    .slice(0, MAX_ANCHORS) as string[]
  return {
    id: cutoutIdOf(payload.id, usedIds),
    shape,
    label: textOf(payload.label, MAX_CUTOUT_LABEL_LENGTH),
    xMm: roundedNumberOf(payload.xMm),
    yMm: roundedNumberOf(payload.yMm),
    widthMm,
    heightMm: shape === 'circle' ? widthMm : roundedNumberOf(payload.heightMm),
    rotationDeg: isMissing(payload.rotationDeg) ? 0 : numberOf(payload.rotationDeg),
    ...(anchorEdgeIds.length > 0 && { anchorEdgeIds }),
  }
}

/**
 * The first cut-out to claim an id keeps it; a later duplicate gets a new one. The chosen id is
 * recorded here, so entries must be read one after another with the same set.
 */
function cutoutIdOf(value: unknown, usedIds: Set<string>): string {
  let id = typeof value === 'string' && CUTOUT_ID_PATTERN.test(value) ? value : newCutoutId()
  while (usedIds.has(id)) id = newCutoutId()
  usedIds.add(id)
  return id
}

function newCutoutId(): string {
  // Eight characters of a UUID can repeat, which is why `cutoutIdOf` draws again until the id is
  // free.
  return `cut-${newUuid().slice(0, 8)}`
}
