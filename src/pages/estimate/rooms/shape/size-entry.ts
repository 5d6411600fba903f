// While somebody types the length, width or diameter of a room, each complete entry becomes its contour at
// once. On the way there and back lie shorter sizes that nobody means: each is worked out from the contour that
// stood when the field was entered, and one step leads back there.

import { contourSpan, isTinySpan } from '../../../../core/estimate-model/index.ts'
import type { EstimateRoom, RoomMeasurement } from '../../../../core/estimate-model/types.ts'
import {
  buildCircle,
  isLegacyLetterRename,
  MIN_EDGE_MM,
} from '../../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../../core/measurement-plan/types.ts'
import { contentText } from '../../../../data/data-source/fingerprint.ts'
import { typedSizes } from '../../begun-forms.ts'
import { roomById } from '../../facts.ts'
import { parseLenMm } from '../../numbers/lengths.ts'
import { sizeOf } from '../../numbers/places.ts'
import { faultAt, interruptTyping, noteLength, unreadNumbers } from '../../numbers/typed.ts'
import { operations } from '../../operations.ts'
import type { UnreadNumbers } from '../../saving/copies.ts'
import { type ContourSnapshot, state } from '../../state.ts'
import { applyLinkedQuantity } from '../lines/item-row.ts'
import type { Act, RoomDom, SizeField } from '../room-dom.ts'
import {
  afterGeometryChange,
  refreshAfterContour,
  refreshSizeFields,
  renderConfirmBadge,
  reopenedShapes,
  replaceContour,
  writeSizeFields,
} from './changed-shape.ts'
import { bringThingsBack, type SizeStep } from './contour-history.ts'
import { askToCheckPlaces, hasPlacesToCheck } from './places-to-check.ts'
import { markUnreadableLength } from './refusals.ts'
import { typedRectangle } from './typed-rectangle.ts'
import { revalidateMeasurement } from './verdicts.ts'

export function wireSizeField(input: HTMLInputElement, field: SizeField, act: Act) {
  const apply = field === 'diameterInput' ? applyCircleFromInput : applyRectangleFromInputs
  const enterField = act((room) => enter(room, field, input.value.trim()))
  const typed = act((room, dom) => {
    apply(room, dom)
    noteLength(sizeOf(room, field), input)
  })
  input.addEventListener('focus', enterField)
  input.addEventListener('input', () => {
    if (input.disabled) return // Ctrl+Z in another field comes here, too.
    enterField()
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
  contour: Pick<RoomMeasurement, 'vertices' | 'mode' | 'calculated'>
  room: Pick<EstimateRoom, 'activeMeasurementSource' | 'dimensionsConfirmed'>
  history: ContourSnapshot[]
  unread: UnreadNumbers
  /** The way back there from what has been typed since. */
  step?: SizeStep | undefined
  /** What the room has now, as long as only this field changes it. */
  present: ContourVertex[]
  /** A side as short as the start of a longer one was typed last. */
  isShort: boolean
  /** Half of it may have been typed when the page ended: who has seen it, and leaves it, vouches for it. */
  isDoubtful: boolean
}

let entry: Entry | null = null

function enter(room: EstimateRoom, field: SizeField, text: string) {
  const { vertices, mode, calculated } = room.measurement
  // The page has given the focus back. An undo that leaves it there ends the visit all the same.
  const isThere = entry?.roomId === room.id && entry.field === field
  if (isThere && contentText(entry?.present) === contentText(vertices)) return
  endEntry()
  const { activeMeasurementSource, dimensionsConfirmed } = room
  const place = sizeOf(room, field)
  const isDoubtful = faultAt(place) !== undefined
  entry = {
    roomId: room.id,
    field,
    text,
    contour: { vertices, mode, calculated },
    room: { activeMeasurementSource, dimensionsConfirmed },
    unread: isDoubtful ? unreadNumbers().filter(([name]) => name === place.name) : [],
    history: state.roomUndo.get(room.id) ?? [],
    present: vertices,
    isShort: false,
    isDoubtful,
  }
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
  const { roomId, contour, isShort, isDoubtful } = entry
  entry = null
  const room = roomById(roomId)
  if (!room) return
  if (hasPlacesToCheck(room, contour.vertices)) askToCheckPlaces(room)
  const isDraft = room.dimensionsConfirmed === false
  if (isDraft && (isDoubtful || (isShort && hasShortSide(room)))) afterGeometryChange(room)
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
  if (lengthMm !== null && widthMm !== null)
    takeSize(room, dom, () => typedRectangle(room, { lengthMm, widthMm }), 'rectangle')
  else followUnfinishedSize(room, dom)
}

export function applyCircleFromInput(room: EstimateRoom, dom: RoomDom): void {
  markUnreadableLength(dom.diameterInput)
  const diameterMm = parseLenMm(dom.diameterInput.value) ?? 0
  if (diameterMm >= MIN_EDGE_MM) takeSize(room, dom, () => buildCircle({ diameterMm }))
  else followUnfinishedSize(room, dom)
}

function takeSize(
  room: EstimateRoom,
  dom: RoomDom,
  build: () => ContourVertex[],
  mode?: RoomMeasurement['mode'],
) {
  const isBack = goBack(room)
  const { vertices } = room.measurement
  // Whole again, a size that was only emptied puts nothing in doubt.
  if (doubted.get(vertices)?.isOnlyEmptied) confirmAgain(room, dom)
  const typed = build()
  const isOtherShape = mode === 'rectangle' && reopenedShapes.has(vertices)
  // Seams and doors hang on the names of its corners.
  const isFormer = !isOtherShape && isLegacyLetterRename(typed, vertices)
  if (isFormer && room.dimensionsConfirmed !== false) {
    if (isBack) showFormer(room, dom)
    return
  }
  const isDraft = room.dimensionsConfirmed === false
  replaceContour(room, isFormer ? vertices : typed, mode)
  const step = state.roomUndo.get(room.id)?.at(-1)
  if (!entry || !step) return
  // Sizes that were only confirmed are no step.
  const isOnlyConfirmed = room.measurement.vertices === vertices && !step.isUnmeasured
  if (isOnlyConfirmed) state.roomUndo.set(room.id, entry.history)
  else entry.step = Object.assign(step, { isDraft, unread: entry.unread })
  entry.present = room.measurement.vertices
  entry.isShort = hasShortSide(room)
  if (entry.isShort) markDimensionsUnconfirmed(room, dom)
}

/** What was typed since the field was entered leaves nothing behind. */
function goBack(room: EstimateRoom): boolean {
  if (entry?.roomId !== room.id) return false
  const { contour, room: before, history, step } = entry
  if (!step && room.dimensionsConfirmed === before.dimensionsConfirmed) return false
  if (step) {
    bringThingsBack(room, step)
    for (const item of room.items) applyLinkedQuantity(item, contour.calculated)
  }
  Object.assign(room.measurement, contour)
  Object.assign(room, before)
  state.roomUndo.set(room.id, history)
  entry.step = undefined
  entry.present = contour.vertices
  return true
}

/** The fields keep what was typed. */
function showFormer(room: EstimateRoom, dom: RoomDom) {
  revalidateMeasurement(room)
  const typed = typedSizes(dom).filter(({ name }) => !dom[name].disabled)
  refreshAfterContour(room)
  for (const { name, text } of typed) dom[name].value = text
}

/** Fields that read as the card writes them ask for nothing: a slip has been deleted again. */
function followUnfinishedSize(room: EstimateRoom, dom: RoomDom) {
  const text = entry ? dom[entry.field].value.trim() : ''
  if ((!text || text === entry?.text) && goBack(room)) showFormer(room, dom)
  const others = typedSizes(dom).filter(({ isHalfTyped }) => isHalfTyped)
  if (others.length === 0) confirmAgain(room, dom)
  else markDimensionsUnconfirmed(room, dom)
  const doubt = doubted.get(room.measurement.vertices)
  if (doubt) doubt.isOnlyEmptied = others.every(({ text }) => !text.trim())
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
  if (!entry?.step)
    doubted.set(measurement.vertices, { source: activeMeasurementSource, isOnlyEmptied: false })
  room.dimensionsConfirmed = false
  // The service vouches for a room by its confirmed drawing, and its answer would end the typing.
  room.activeMeasurementSource = 'legacy'
  afterConfirmation(room, dom)
}

function confirmAgain(room: EstimateRoom, dom: RoomDom) {
  const doubt = doubted.get(room.measurement.vertices)
  if (!doubt || room.dimensionsConfirmed !== false) return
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
