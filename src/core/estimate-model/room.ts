// One room of a saved estimate. A confirmed sketch is solved again here and becomes the billable
// contour: a client's word that its measurements agree is never taken on trust.

import { isKeptContour } from '../contour-measurement/index.ts'
import type { ContourMeasurement } from '../contour-measurement/types.ts'
import type { ContourSketch } from '../contour-sketch/types.ts'
import { type Checked, type Fields, isPlainRecord } from '../unknown-values.ts'
import { entityIdOf, isMissing, textOf } from './conversions.ts'
import { normaliseDiscount, normaliseItems } from './items.ts'
import { type MeasurementForm, readMeasurementForm, withGeometry } from './measurement.ts'
import { carrySeamOver, normaliseRoomProduction } from './production.ts'
import { normaliseContourMeasurement, normaliseContourSketch } from './sketch.ts'
import type {
  ContourSolver,
  EstimateCalculation,
  EstimateRoom,
  MeasurementPlan,
  RoomMeasurement,
  RoomSpec,
} from './types.ts'

/**
 * The first two texts stand alone; the rest begin in lower case because the room's name and a
 * colon are put before them.
 */
const TEXT = {
  notARoom: 'Нужны данные помещения.',
  noName: 'Укажите название помещения.',
  badSource: 'неверный источник размеров.',
  sketchOpen: 'замер контура подтверждён, но набросок не замкнут.',
  notSolved: (message: string) =>
    `сервер не смог самостоятельно подтвердить замер контура (${message})`,
  tooManyItems: 'слишком много строк сметы в одном помещении.',
  featuresUnchecked:
    'уровни потолка, проёмы и препятствия нельзя сохранить: не подключён модуль проверки (room-spec).',
}

const FEATURE_LISTS = ['ceilingZones', 'openings', 'obstacles'] as const

type RoomShape = Pick<
  EstimateRoom,
  | 'measurement'
  | 'activeMeasurementSource'
  | 'dimensionsConfirmed'
  | 'contourSketch'
  | 'contourMeasurement'
  | 'production'
>
type RoomFeatureFields = Pick<EstimateRoom, (typeof FEATURE_LISTS)[number] | 'featuresValidation'>

/**
 * The name is read first because later errors carry it. The shape comes before features and items,
 * as both are judged against the billable measurement and not the sent one.
 */
export function normaliseRoom(
  payload: unknown,
  measurementPlan: MeasurementPlan,
  estimateCalculation: EstimateCalculation,
  contourMeasurementModule: ContourSolver,
  roomSpecModule?: RoomSpec | null,
): Checked<EstimateRoom> {
  if (!isPlainRecord(payload)) return { error: TEXT.notARoom }
  const texts = roomTextsOf(payload)
  const { name } = texts
  if (name === '') return { error: TEXT.noName }
  const ofThisRoom = (error: string) => ({ error: `${name}: ${error}` })

  const shape = readShape(payload, measurementPlan, contourMeasurementModule)
  if (shape.error !== undefined) return ofThisRoom(shape.error)
  const { measurement, ...otherShape } = shape.value
  const features = normaliseRoomFeatures(payload, measurement, roomSpecModule)
  if (features.error !== undefined) return ofThisRoom(features.error)
  const discount = normaliseDiscount(payload.discount)
  if (discount.error !== undefined) return ofThisRoom(discount.error)
  const owner = { ownerLabel: name, calculated: measurement.calculated, estimateCalculation }
  // The item reader is given the room's name and a finished text for too many lines, so its error
  // is returned as it is; `ofThisRoom` would put the name in twice.
  const items = normaliseItems(payload.items, owner, ofThisRoom(TEXT.tooManyItems).error)
  if (items.error !== undefined) return items
  return {
    value: {
      id: entityIdOf(payload.id),
      ...texts,
      measurement,
      ...otherShape,
      includeInEstimate: payload.includeInEstimate !== false,
      discount: discount.value,
      items: items.value,
      ...features.value,
    },
  }
}

export const roomTextsOf = ({ name, ceilingSelection, notes }: Fields) => ({
  name: textOf(name, 100),
  ceilingSelection: textOf(ceilingSelection, 200),
  notes: textOf(notes, 1000),
})

/**
 * Settles which contour is billable, then derives the geometry and the seam from that one. The
 * sent measurement must be sound even when a sketch replaces it: its height and cut-outs are
 * carried over, and its corners are needed to find the seam's wall.
 */
function readShape(
  payload: Fields,
  measurementPlan: MeasurementPlan,
  solver: ContourSolver,
): Checked<RoomShape> {
  const sent = readMeasurementForm(payload.measurement, measurementPlan)
  if (sent.error !== undefined) return sent
  const sketch = normaliseContourSketch(payload.contourSketch)
  if (sketch.error !== undefined) return sketch
  const typed = normaliseContourMeasurement(payload.contourMeasurement, sketch.value)
  if (typed.error !== undefined) return typed
  // The default covers only an absent field; an explicit null is refused as a bad source.
  const { activeMeasurementSource: source = 'sketch' } = payload
  if (source !== 'legacy' && source !== 'sketch') return { error: TEXT.badSource }

  // Null unless the sketch is the active source and its measurement is marked as confirmed.
  // Everything below that replaces the sent contour depends on this.
  const confirmed = source === 'sketch' && typed.value?.confirmed ? typed.value : null
  const billable = confirmed
    ? solveAgain(sketch.value, confirmed, sent.value, measurementPlan, solver)
    : sent
  if (billable.error !== undefined) return billable
  const { vertices } = billable.value
  // The seam must be moved before `normaliseRoomProduction` runs: that looks the id up among the
  // new corners and would drop a seam still named after an old one.
  const production = confirmed
    ? carrySeamOver(payload.production, sent.value.vertices, vertices, measurementPlan)
    : payload.production
  return {
    value: {
      measurement: withGeometry(billable.value, measurementPlan),
      activeMeasurementSource: source,
      // Rooms stored before this field existed count as confirmed.
      dimensionsConfirmed: confirmed !== null || payload.dimensionsConfirmed !== false,
      contourSketch: sketch.value,
      contourMeasurement: typed.value,
      production: normaliseRoomProduction(production, vertices),
    },
  }
}

/**
 * The solved contour in place of the sent one, whose height and cut-outs stay. A sent contour that
 * meets the same numbers was solved from them earlier: it stays until somebody measures anew.
 */
function solveAgain(
  sketch: ContourSketch | null,
  typed: ContourMeasurement,
  sent: MeasurementForm,
  measurementPlan: MeasurementPlan,
  { evaluateMeasurement }: ContourSolver,
): Checked<MeasurementForm> {
  // A missing sketch is refused with the same text as an open one.
  if (!sketch?.closed) return { error: TEXT.sketchOpen }
  // Needed where the same lengths allow two contours: solving again could flip a corner and change
  // the area of a room nobody has touched.
  if (isKeptContour(sent.vertices, sketch, typed)) return { value: { ...sent, mode: 'contour' } }
  const { status, message, solved } = evaluateMeasurement(sketch.points, sketch.closed, typed)
  if (status !== 'solved' || !solved) return { error: TEXT.notSolved(message) }
  const { heightMm, cutouts } = sent
  // The solved points go through the same reader as sent ones, so they get the same ids, rounding
  // and checks. Height and cut-outs have been read once already and come through unchanged,
  // cut-out ids included.
  return readMeasurementForm(
    { mode: 'contour', vertices: solved.points, heightMm, cutouts },
    measurementPlan,
  )
}

/** Features that do not fit are only marked: else no edit of the contour could be saved meanwhile. */
function normaliseRoomFeatures(
  payload: Fields,
  measurement: RoomMeasurement,
  roomSpecModule: RoomSpec | null | undefined,
): Checked<RoomFeatureFields> {
  // Looked at before the module, so a room without features can be saved where no checker is
  // connected. With features and no checker the room is refused, since they could not be verified.
  if (!FEATURE_LISTS.some((list) => isFilled(payload[list]))) return { value: {} }
  if (!roomSpecModule) return { error: TEXT.featuresUnchecked }
  const canonical = roomSpecModule.canonicalRoomFeatures(payload)
  if (canonical.error !== undefined) return { error: canonical.error }
  const lists = canonical.value
  // Only lists with entries are stored, but the check below is given all of them, empty ones too.
  const filled = FEATURE_LISTS.filter((list) => lists[list].length > 0)
  return {
    value: {
      ...Object.fromEntries(filled.map((list) => [list, lists[list]])),
      featuresValidation: roomSpecModule.validateRoomFeatures({ measurement, ...lists }),
    },
  }
}

/**
 * A value that is not a list, such as 5, counts as filled: it then reaches the checker and is
 * reported, where otherwise it would vanish without a word.
 */
function isFilled(list: unknown): boolean {
  return !isMissing(list) && !(Array.isArray(list) && list.length === 0)
}
