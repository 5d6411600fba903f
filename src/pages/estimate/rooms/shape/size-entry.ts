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
import { typedSizes } from '../../begun-forms.ts'
import { edited } from '../../edits.ts'
import { roomById } from '../../facts.ts'
import { parseLenMm } from '../../numbers/lengths.ts'
import { sizeOf } from '../../numbers/places.ts'
import { faultAt, interruptTyping, noteLength } from '../../numbers/typed.ts'
import { type ContourSnapshot, state } from '../../state.ts'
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
import { bringThingsBack } from './contour-history.ts'
import { checkPlaces } from './places-to-check.ts'
import { markUnreadableLength } from './refusals.ts'
import { typedRectangle } from './typed-rectangle.ts'
import { revalidateMeasurement } from './verdicts.ts'

export function wireSizeField(input: HTMLInputElement, field: SizeField, act: Act) {
  const apply = field === 'diameterInput' ? applyCircleFromInput : applyRectangleFromInputs
  const enterField = act((room) => enter(room, field))
  const typed = act((room, dom) => {
    enter(room, field) // An undo may have left the focus here.
    apply(room, dom)
    noteLength(sizeOf(room, field), input)
  })
  input.addEventListener('focus', enterField)
  input.addEventListener('input', () => {
    if (!input.disabled) typed() // Ctrl+Z in another field comes here, too.
  })
  input.addEventListener('blur', () => {
    // Waits until the page has given the focus back to a card that was built anew.
    setTimeout(leaveField)
    // A finger's press on a button comes before that, and needs the number to be settled.
    window.addEventListener('click', leaveField, { capture: true, once: true })
  })
}

// --- The field that somebody is in

interface Entry {
  roomId: string
  field: SizeField
  /** What the room had when the field was entered. */
  contour: Pick<RoomMeasurement, 'vertices' | 'mode'>
  room: Pick<EstimateRoom, 'activeMeasurementSource' | 'dimensionsConfirmed'>
  history: ContourSnapshot[]
  fault: ContourSnapshot['fault']
  /** The way back there from what has been typed since. */
  step?: ContourSnapshot | undefined
  /** The number may be the start of a longer one: whoever leaves it so has meant it. */
  isInDoubt: boolean
}

let entry: Entry | null = null

function enter(room: EstimateRoom, field: SizeField) {
  const isThere = entry?.roomId === room.id && entry.field === field
  if (entry && isThere && isUntouched(entry)) return // The page has given the focus back.
  endEntry()
  const { measurement, activeMeasurementSource, dimensionsConfirmed } = room
  const reason = faultAt(sizeOf(room, field))
  entry = {
    roomId: room.id,
    field,
    contour: { vertices: measurement.vertices, mode: measurement.mode },
    room: { activeMeasurementSource, dimensionsConfirmed },
    history: state.roomUndo.get(room.id) ?? [],
    fault: reason ? { field, reason } : undefined,
    isInDoubt: reason !== undefined,
  }
}

/** Since the field was entered, nothing else has changed the contour, nor has an undo. */
const isUntouched = ({ roomId, history, step = history.at(-1) }: Entry) =>
  state.roomUndo.get(roomId)?.at(-1) === step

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
  if (entry && room && faultAt(sizeOf(room, entry.field))) entry.isInDoubt = false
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
  const { roomId, step, isInDoubt } = entry
  const isLast = isUntouched(entry)
  entry = null
  const room = roomById(roomId)
  if (!room || !isLast) return
  if (step) checkPlaces(room)
  if (isInDoubt && room.dimensionsConfirmed === false) afterGeometryChange(room)
}

/** Somebody else has measured the room anew: no step leads back to the contour from before. */
export function forgetEnteredContour(roomId: string) {
  if (entry?.roomId === roomId) entry = null
}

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
  goBack(room)
  const { vertices } = room.measurement
  const typed = build()
  // A typed contour that only names its corners otherwise changes nothing: seams and doors hang on the names.
  const isFormer = !reopenedShapes.has(vertices) && isLegacyLetterRename(typed, vertices)
  if (isFormer) {
    revalidateMeasurement(room)
    refreshAfterContour(room)
    confirmAgain(room, dom)
    if (room.dimensionsConfirmed !== false) return
  }
  // A contour that is in doubt for a half-typed size is no draft: an undo fills the fields again, which ends the doubt.
  const isDraft = room.dimensionsConfirmed === false && !doubted.has(vertices)
  replaceContour(room, isFormer ? vertices : typed, mode)
  const step = state.roomUndo.get(room.id)?.at(-1)
  if (!entry || !step) return
  entry.step = Object.assign(step, { isDraft, fault: entry.fault })
  entry.isInDoubt = (contourSpan(room.measurement) ?? []).some((sideMm) => isTinySpan([sideMm]))
  if (entry.isInDoubt) markDimensionsUnconfirmed(room, dom)
}

/** What was typed since the field was entered leaves nothing behind. */
function goBack(room: EstimateRoom) {
  if (entry?.roomId !== room.id) return
  if (entry.step) bringThingsBack(room, entry.step)
  Object.assign(room.measurement, entry.contour)
  Object.assign(room, entry.room)
  state.roomUndo.set(room.id, entry.history)
  entry.step = undefined
}

/** An unfinished size puts the contour in doubt, unless all fields read as before: a slip was deleted again. */
function followUnfinishedSize(room: EstimateRoom, dom: RoomDom) {
  if (entry) entry.isInDoubt = false
  if (entry?.step && !dom[entry.field].value.trim()) {
    goBack(room)
    revalidateMeasurement(room)
    const typed = typedSizes(dom).filter(({ name }) => !dom[name].disabled)
    refreshAfterContour(room)
    for (const { name, text } of typed) dom[name].value = text
  }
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
  /** Nothing but an emptied size field speaks against the contour. */
  isOnlyEmptied: boolean
}

/** Contours that were vouched for until somebody began to type another size. */
const doubted = new WeakMap<ContourVertex[], Doubt>()

/** Another unit fills the fields anew: a contour that only lacked a size there is no longer in doubt. */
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
  // What was typed just now may be half a number: no undo vouches for it.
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
  edited()
}
