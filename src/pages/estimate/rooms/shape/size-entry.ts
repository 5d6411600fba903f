// While somebody types the length, width or diameter of a room, each complete entry becomes its contour at
// once. On the way there and back lie shorter sizes that nobody means: the contour that stood when the field
// was entered is kept until the field is left.

import { contourSpan, isTinySpan } from '../../../../core/estimate-model/index.ts'
import type { EstimateRoom, RoomMeasurement } from '../../../../core/estimate-model/types.ts'
import {
  buildCircle,
  isLegacyLetterRename,
  MIN_EDGE_MM,
} from '../../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../../core/measurement-plan/types.ts'
import { roomById } from '../../facts.ts'
import { parseLenMm } from '../../numbers/lengths.ts'
import { sizeOf } from '../../numbers/places.ts'
import { faultAt, interruptTyping, noteLength } from '../../numbers/typed.ts'
import { operations } from '../../operations.ts'
import { type ContourSnapshot, state } from '../../state.ts'
import { type Act, type RoomDom, SIZE_FIELDS, type SizeField } from '../room-dom.ts'
import {
  afterGeometryChange,
  diameterText,
  rectangleTexts,
  refreshAfterContour,
  refreshSizeFields,
  renderConfirmBadge,
  reopenedShapes,
  replaceContour,
  writeSizeFields,
} from './changed-shape.ts'
import { bringThingsBack, passedSizes } from './contour-history.ts'
import { askToCheckPlaces, hasPlacesToCheck } from './places-to-check.ts'
import { markUnreadableLength } from './refusals.ts'
import { typedRectangle } from './typed-rectangle.ts'
import { revalidateMeasurement } from './verdicts.ts'

export function wireSizeField(input: HTMLInputElement, field: SizeField, act: Act) {
  const apply = field === 'diameterInput' ? applyCircleFromInput : applyRectangleFromInputs
  const enterField = act((room, dom) => enter(room, dom, field))
  const typed = act((room, dom) => {
    apply(room, dom)
    noteLength(sizeOf(room, field), input)
  })
  input.addEventListener('focus', enterField)
  input.addEventListener('input', () => {
    if (entry) entry.isShort = entry.isDoubtful = false
    typed()
  })
  input.addEventListener('blur', () => {
    // By then the page has given the focus back, should the card have been built anew.
    setTimeout(leaveField)
    // A finger presses a button before that.
    window.addEventListener('click', leaveField, { capture: true, once: true })
  })
}

// --- The field that somebody is in

interface Entry {
  roomId: string
  field: SizeField
  /** What stood in the field, and what the room had, when it was entered. */
  text: string
  contour: Pick<RoomMeasurement, 'vertices' | 'mode'>
  room: Pick<EstimateRoom, 'activeMeasurementSource' | 'dimensionsConfirmed' | 'production'>
  history: ContourSnapshot[]
  /** The undo step of the first contour that was typed since. */
  firstStep?: ContourSnapshot | undefined
  /** What the room had after the last complete text, and how long that was. */
  typed: { vertices: ContourVertex[]; textLength: number }
  /** A side as short as the start of a longer one was typed last. */
  isShort: boolean
  /** Half of it may have been typed when the page ended: who has seen it, and leaves it, vouches for it. */
  isDoubtful: boolean
  /** The other side, if an undo has left half a number there: whoever types here says nothing about it. */
  halfBeside: SizeField | undefined
}

let entry: Entry | null = null

function enter(room: EstimateRoom, dom: RoomDom, field: SizeField) {
  if (entry?.roomId === room.id && entry.field === field) return // The page has given the focus back.
  endEntry()
  const { measurement, activeMeasurementSource, dimensionsConfirmed, production } = room
  const { vertices, mode } = measurement
  const text = dom[field].value.trim()
  entry = {
    roomId: room.id,
    field,
    text,
    contour: { vertices, mode },
    room: { activeMeasurementSource, dimensionsConfirmed, production },
    history: state.roomUndo.get(room.id) ?? [],
    typed: { vertices, textLength: text.length },
    isShort: false,
    isDoubtful: faultAt(sizeOf(room, field)) !== undefined,
    halfBeside: findHalfBeside(room, field),
  }
}

function findHalfBeside({ measurement, dimensionsConfirmed }: EstimateRoom, field: SizeField) {
  if (dimensionsConfirmed !== false || field === 'diameterInput') return undefined
  const other = field === 'lengthInput' ? 'widthInput' : 'lengthInput'
  return passedSizes.get(measurement.vertices)?.find((half) => half === other)
}

/** An app that goes out of sight leaves no field: a call may come in the middle of a number. */
function leaveField() {
  if (!entry || document.hidden) return
  const dom = state.roomDom.get(entry.roomId)
  if (!dom || document.activeElement !== dom[entry.field]) leave(entry)
}

/**
 * Another window changes the unit of the length that is being typed: the next digits would mean something else.
 * What the room has taken of it stays, and what may be half a number is marked until somebody looks at it.
 */
export function interruptLength() {
  const field = document.activeElement as HTMLElement | null
  if (!field?.matches('.estimate-room-measurement *, [data-half-typed]')) return
  interruptTyping()
  field.dispatchEvent(new Event('drop-typed'))
  const room = entry && roomById(entry.roomId)
  // Only who leaves a size by himself vouches for it.
  if (entry && room && faultAt(sizeOf(room, entry.field))) entry.isShort = entry.isDoubtful = false
  if (entry) leave(entry)
  field.blur()
}

function leave({ roomId, field }: Entry) {
  const [room, dom] = [roomById(roomId), state.roomDom.get(roomId)]
  endEntry()
  if (room && dom && !dom[field].value.trim()) closeSizes(room, dom)
}

/** An emptied field that is left asks for no rectangle any more: the other shape stays as it was measured. */
function closeSizes(room: EstimateRoom, dom: RoomDom) {
  if (!reopenedShapes.delete(room.measurement.vertices)) return
  writeSizeFields(dom, room)
  refreshSizeFields(dom, room)
  confirmAgain(room, dom)
}

function endEntry() {
  if (!entry) return
  const { roomId, contour, isShort, isDoubtful, halfBeside } = entry
  entry = null
  const room = roomById(roomId)
  if (!room) return
  if (hasPlacesToCheck(room, contour.vertices)) askToCheckPlaces(room)
  const isDraft = room.dimensionsConfirmed === false && !halfBeside
  if (isDraft && (isDoubtful || (isShort && hasShortSide(room)))) afterGeometryChange(room)
  // Left standing, a typed size was meant, also one that was only passed before.
  if (room.dimensionsConfirmed !== false) passedSizes.delete(room.measurement.vertices)
}

/** Somebody else has measured the room anew meanwhile. */
export function forgetEnteredContour(roomId: string) {
  if (entry?.roomId === roomId) entry = null
}

const hasShortSide = ({ measurement }: EstimateRoom) =>
  (contourSpan(measurement) ?? []).some((sideMm) => isTinySpan([sideMm]))

// --- What is typed there

export function applyRectangleFromInputs(room: EstimateRoom, dom: RoomDom): void {
  const { lengthInput, widthInput } = dom
  markUnreadableLength(lengthInput)
  markUnreadableLength(widthInput)
  const lengthMm = parseLenMm(lengthInput.value)
  const widthMm = parseLenMm(widthInput.value)
  const isAsked = isAskedFor(room, dom) || isReopened(room)
  if (isAsked && lengthMm !== null && widthMm !== null)
    takeSize(room, dom, typedRectangle(room, { lengthMm, widthMm }), 'rectangle')
  else if (isAsEntered(room, dom)) putBack(room, dom)
  else followUnfinishedSize(room, dom, [lengthInput, widthInput], rectangleTexts)
}

export function applyCircleFromInput(room: EstimateRoom, dom: RoomDom): void {
  markUnreadableLength(dom.diameterInput)
  const diameterMm = parseLenMm(dom.diameterInput.value) ?? 0
  if (isAskedFor(room, dom) && diameterMm >= MIN_EDGE_MM)
    takeSize(room, dom, buildCircle({ diameterMm }))
  else if (isAsEntered(room, dom)) putBack(room, dom)
  else followUnfinishedSize(room, dom, [dom.diameterInput], (one) => [diameterText(one)])
}

function takeSize(
  room: EstimateRoom,
  dom: RoomDom,
  vertices: ContourVertex[],
  mode?: RoomMeasurement['mode'],
) {
  const former = formerContour(room, vertices)
  if (former) putBack(room, dom)
  const isReplaced = !former || room.dimensionsConfirmed === false
  const textLength = entry?.roomId === room.id ? dom[entry.field].value.trim().length : 0
  if (entry && textLength > entry.typed.textLength) notePassed(entry)
  if (isReplaced) replaceContour(room, former ?? vertices, mode)
  if (entry?.roomId !== room.id) return
  if (isReplaced) entry.firstStep ??= state.roomUndo.get(room.id)?.at(-1)
  const isShortened = textLength < entry.typed.textLength
  entry.typed = { vertices: room.measurement.vertices, textLength }
  if (isShortened) notePassed(entry)
  if (entry.halfBeside) passedSizes.set(entry.typed.vertices, [entry.halfBeside])
  entry.isShort = hasShortSide(room)
  if (entry.isShort || entry.halfBeside) markDimensionsUnconfirmed(room, dom)
}

/** The next key press has made the size longer, or it came by deleting. What the field was entered with was meant. */
function notePassed({ field, typed: { vertices }, contour }: Entry) {
  if (vertices === contour.vertices) return
  passedSizes.set(vertices, [field, ...(passedSizes.get(vertices) ?? [])])
}

/** What stood there, if it has the very size that is typed: seams and doors hang on the names of its corners. */
function formerContour(room: EstimateRoom, typed: ContourVertex[]): ContourVertex[] | null {
  if (entry?.roomId !== room.id || isReopened(room)) return null
  const { vertices } = entry.contour
  return isLegacyLetterRename(typed, vertices) ? vertices : null
}

const isAsEntered = ({ id }: EstimateRoom, dom: RoomDom) =>
  entry?.roomId === id && dom[entry.field].value.trim() === entry.text

/** The size that stood there already asks for nothing, unless nobody vouched for it. */
const isAskedFor = (room: EstimateRoom, dom: RoomDom) =>
  !isAsEntered(room, dom) || entry?.room.dimensionsConfirmed === false

/** What stood there was another shape: the same sizes ask for a rectangle in its place. */
const isReopened = ({ id }: EstimateRoom) =>
  entry?.roomId === id && reopenedShapes.has(entry.contour.vertices)

/** The room has again what it had when the field was entered; the fields keep what was typed. */
function putBack(room: EstimateRoom, dom: RoomDom) {
  if (entry?.roomId !== room.id) return
  const { contour, room: before, history, firstStep } = entry
  const isThere = room.measurement.vertices === contour.vertices
  if (isThere && room.dimensionsConfirmed === before.dimensionsConfirmed) return
  if (firstStep) bringThingsBack(room, firstStep)
  entry.firstStep = undefined
  Object.assign(room.measurement, contour)
  Object.assign(room, before)
  state.roomUndo.set(room.id, history)
  revalidateMeasurement(room)
  const texts = SIZE_FIELDS.map((field) => dom[field].value)
  refreshAfterContour(room)
  for (const [index, field] of SIZE_FIELDS.entries()) dom[field].value = texts[index] ?? ''
}

/** Fields that read as the card writes them ask for nothing: a slip has been deleted again. */
function followUnfinishedSize(
  room: EstimateRoom,
  dom: RoomDom,
  fields: HTMLInputElement[],
  written: (room: EstimateRoom) => string[],
) {
  if (entry?.roomId === room.id && !dom[entry.field].value.trim()) putBack(room, dom)
  const texts = written(room)
  const others = fields.filter(({ value }, index) => value.trim() !== texts[index])
  if (others.length === 0) confirmAgain(room, dom)
  else markDimensionsUnconfirmed(room, dom)
  const doubt = doubted.get(room.measurement.vertices)
  if (doubt) doubt.isOnlyEmptied = others.every(({ value }) => !value.trim())
}

// --- Whether the room's contour is vouched for

interface Doubt {
  /** What has vouched for the contour until then. */
  source: EstimateRoom['activeMeasurementSource']
  /** It only lacks a size in its field. */
  isOnlyEmptied: boolean
}

/** Contours that were vouched for until somebody began to type another size. */
const doubted = new WeakMap<ContourVertex[], Doubt>()

/** The fields will show the room's own sizes again. Where only those are missing, nothing is in doubt any more. */
export function settleEmptiedSizes() {
  for (const [id, dom] of state.roomDom) {
    const room = roomById(id)
    if (!room) continue
    if (doubted.get(room.measurement.vertices)?.isOnlyEmptied) confirmAgain(room, dom)
    doubted.delete(room.measurement.vertices)
  }
}

/** An unfinished entry: the last contour stays on the plan, but is no longer vouched for. */
export function markDimensionsUnconfirmed(room: EstimateRoom, dom: RoomDom): void {
  if (room.dimensionsConfirmed === false) return
  const { measurement, activeMeasurementSource } = room
  doubted.set(measurement.vertices, { source: activeMeasurementSource, isOnlyEmptied: false })
  room.dimensionsConfirmed = false
  // The service vouches for a room by its confirmed drawing, and its answer would end the typing.
  room.activeMeasurementSource = 'legacy'
  afterConfirmation(room, dom)
}

function confirmAgain(room: EstimateRoom, dom: RoomDom) {
  const doubt = doubted.get(room.measurement.vertices)
  if (!doubt || room.dimensionsConfirmed !== false) return
  if (passedSizes.has(room.measurement.vertices)) return // Half a number is left.
  room.activeMeasurementSource = doubt.source
  room.dimensionsConfirmed = true
  afterConfirmation(room, dom)
}

function afterConfirmation(room: EstimateRoom, dom: RoomDom) {
  renderConfirmBadge(dom, room)
  dom.refreshShapeForms()
  operations.recomputeAndRender()
  operations.scheduleSave()
}
