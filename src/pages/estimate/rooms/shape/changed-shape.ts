// Brings a room's card, the totals and the autosave in line with a changed contour, cut-out or height.
// Every action that changes a shape ends here, and knows nothing of what depends on it.

import {
  createMeasurement,
  evaluateMeasurement,
} from '../../../../core/contour-measurement/index.ts'
import type { EstimateRoom, RoomMeasurement } from '../../../../core/estimate-model/types.ts'
import {
  circleDiameterMm,
  contourHasArcs,
  metersToMm,
} from '../../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../../core/measurement-plan/types.ts'
import { setText } from '../../../../widgets/parts.ts'
import { edited } from '../../edits.ts'
import { hasStartSizes, isUnmeasuredRoom, rectangleDimsFromRoom } from '../../facts.ts'
import { lenInput, lenInputMm, parseLenMm } from '../../numbers/lengths.ts'
import { sizeOf } from '../../numbers/places.ts'
import { showDoubt } from '../../numbers/typed.ts'
import { state } from '../../state.ts'
import { applyLinkedQuantity } from '../lines/item-row.ts'
import { type RoomDom, SIZE_FIELDS } from '../room-dom.ts'
import { renderRoomSchemeInto, withdrawAnnouncedShape } from '../scheme.ts'
import { giveContour, pushUndo } from './contour-history.ts'
import { clearRefusal } from './refusals.ts'
import { giveRectangle } from './typed-rectangle.ts'
import { refreshFeaturesValidation, revalidateMeasurement } from './verdicts.ts'

const TEXT = {
  confirmed: 'Размеры подтверждены',
  unmeasured: 'Размеры не введены',
  draft: 'Черновик — размеры не подтверждены',
  notDrawn: 'Чертёж ещё не начат — нажмите «Нарисовать» выше.',
  open: 'контур не замкнут',
  closed: 'контур замкнут',
  noLengths: 'размеры не введены',
  conflict: 'размеры не сходятся — откройте чертёж',
  tooFewLengths: 'размеров пока не хватает — откройте чертёж',
}

// --- A changed contour

/** Gives the room a new contour, typed in numbers; the one before can be brought back. */
export function replaceContour(
  room: EstimateRoom,
  vertices: ContourVertex[],
  mode: RoomMeasurement['mode'] = 'contour',
): void {
  pushUndo(room)
  if (mode === 'rectangle') giveRectangle(room, vertices)
  else {
    giveContour(room, vertices, mode)
    room.activeMeasurementSource = 'legacy'
  }
  revalidateMeasurement(room)
  afterGeometryChange(room)
}

/** A deliberate change of the contour is the moment at which its sizes count as confirmed. */
export function afterGeometryChange(room: EstimateRoom): void {
  room.dimensionsConfirmed = true
  refreshAfterContour(room)
}

/** Redraws the card without confirming the sizes: an undo, or a drawing that was left, has settled that before. */
export function refreshAfterContour(room: EstimateRoom): void {
  const dom = state.roomDom.get(room.id)
  if (!dom) return
  withdrawAnnouncedShape()
  clearRefusal() // A refusal that is still shown spoke of the former contour.
  renderSketchStatus(dom, room)
  renderRoomSchemeInto(dom.schemeContainer, room)
  dom.refreshShapeForms()
  dom.renderSeamOptions()
  refreshSizeFields(dom, room)
  dom.refreshLocalAttachments?.()
  updateRoomLinkedQuantities(room, dom.itemsContainer)
  renderConfirmBadge(dom, room)
  edited()
}

/** Contours of other shapes that somebody measures anew as a rectangle: their fields for length and width are open. */
export const reopenedShapes = new WeakSet<ContourVertex[]>()

export const takesLengthAndWidth = (room: EstimateRoom) =>
  rectangleDimsFromRoom(room) !== null || reopenedShapes.has(room.measurement.vertices)

/**
 * Length and width keep the text that made this contour: it is still being typed. Left standing after
 * any other change, the next key press would bring the former size back.
 */
export function refreshSizeFields(dom: RoomDom, room: EstimateRoom): void {
  const { lengthInput, widthInput, diameterInput } = dom
  const size = rectangleDimsFromRoom(room)
  const isTyped = room.measurement.mode === 'rectangle' && !lengthInput.disabled
  if (size && !isTyped && !showsSize(dom, size)) writeRectangleFields(dom, room)
  const isOpen = takesLengthAndWidth(room)
  lengthInput.disabled = widthInput.disabled = !isOpen
  dom.rectDimsHint.hidden = isOpen
  if (diameterInput !== document.activeElement) writeDiameterField(dom, room)
  showDoubtfulSizes(dom, room)
}

/** Whether length and width read as this size: typed just now, it may have brought the drawing's contour back. */
const showsSize = (
  { lengthInput, widthInput }: RoomDom,
  size: { lengthM: number; widthM: number },
) =>
  parseLenMm(lengthInput.value) === metersToMm(size.lengthM) &&
  parseLenMm(widthInput.value) === metersToMm(size.widthM)

/** Marks the sizes that may be half typed. */
export function showDoubtfulSizes(dom: RoomDom, room: EstimateRoom): void {
  for (const field of SIZE_FIELDS) showDoubt(sizeOf(room, field), dom[field])
}

export function writeSizeFields(dom: RoomDom, room: EstimateRoom): void {
  writeRectangleFields(dom, room)
  writeDiameterField(dom, room)
}

function writeDiameterField({ diameterInput }: RoomDom, { measurement }: EstimateRoom) {
  diameterInput.value = lenInputMm(circleDiameterMm(measurement.vertices))
}

function writeRectangleFields(dom: RoomDom, room: EstimateRoom) {
  const [length = '', width = ''] = rectangleTexts(room)
  dom.lengthInput.value = length
  dom.widthInput.value = width
}

/** An unmeasured room shows no sizes, although it has a contour. */
export function rectangleTexts(room: EstimateRoom): string[] {
  const size = hasStartSizes(room) ? null : rectangleDimsFromRoom(room)
  return [lenInput(size?.lengthM), lenInput(size?.widthM)]
}

/** Quantities follow the geometry; with an invalid one the last quantities stay. */
export function updateRoomLinkedQuantities(room: EstimateRoom, container: HTMLElement): void {
  for (const item of room.items)
    if (item.quantitySource !== 'manual') applyLinkedQuantity(item, room.measurement.calculated)
  for (const row of container.children as Iterable<Element & { refreshDerived?(): void }>)
    row.refreshDerived?.()
}

// --- Other changes

export function afterCutoutsChange(room: EstimateRoom): void {
  revalidateMeasurement(room)
  withdrawAnnouncedShape()
  const dom = state.roomDom.get(room.id)
  if (dom) {
    renderRoomSchemeInto(dom.schemeContainer, room)
    dom.refreshShapeForms()
    updateRoomLinkedQuantities(room, dom.itemsContainer)
  }
  edited()
}

/** The height decides whether doors and ceiling levels fit; the contour does not depend on it. */
export function afterHeightChange(room: EstimateRoom): void {
  const verdict = () => JSON.stringify(room.featuresValidation ?? null)
  const before = verdict()
  refreshFeaturesValidation(room)
  const panel = state.roomDom.get(room.id)?.schemeContainer
  if (panel && verdict() !== before) renderRoomSchemeInto(panel, room)
}

// --- Status lines

export function renderConfirmBadge(dom: Pick<RoomDom, 'confirmBadge'>, room: EstimateRoom): void {
  const isDraft = room.dimensionsConfirmed === false
  const draftText = isUnmeasuredRoom(room) ? TEXT.unmeasured : TEXT.draft
  setText(dom.confirmBadge, isDraft ? draftText : TEXT.confirmed)
  dom.confirmBadge.className = `estimate-room-confirm-badge ${isDraft ? 'is-draft' : 'is-confirmed'}`
}

/** What the drawing draft is worth; the badge tells of the room's measurement itself. */
export function renderSketchStatus(
  { sketchStatus, sketchArcWarning }: RoomDom,
  room: EstimateRoom,
): void {
  sketchArcWarning.hidden = !contourHasArcs(room.measurement.vertices)
  const text = sketchStatusText(room)
  setText(sketchStatus, text)
  sketchStatus.hidden = text === ''
}

function sketchStatusText(room: EstimateRoom): string {
  const { contourSketch: sketch, contourMeasurement } = room
  if (!sketch?.points?.length) return isUnmeasuredRoom(room) ? TEXT.notDrawn : ''
  const points = `Черновой чертёж: ${sketch.points.length} точек`
  if (!sketch.closed) return `${points}, ${TEXT.open}.`
  const measurement = contourMeasurement ?? createMeasurement()
  const { status, solved } = evaluateMeasurement(sketch.points, sketch.closed, measurement)
  if (status === 'solved' && solved) {
    const { areaM2Display: area, perimeterMDisplay: perimeter } = solved
    const isAdjusted = Boolean(solved.adjustments?.length)
    return measurement.confirmed
      ? `Черновой замер подтверждён${isAdjusted ? ' (с принятыми поправками)' : ''}: ${area} м², периметр ${perimeter} м.`
      : `Черновой чертёж: ${TEXT.closed}, форма рассчитана${isAdjusted ? ' с поправками' : ''} (${area} м²) — не подтверждена, откройте чертёж.`
  }
  if (Object.keys(measurement.edges).length === 0)
    return `${points}, ${TEXT.closed}, ${TEXT.noLengths}.`
  return `${points}, ${TEXT.closed}, ${status === 'conflict' ? TEXT.conflict : TEXT.tooFewLengths}.`
}
