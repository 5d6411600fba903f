// Dictating a room: opens the dialog from its card, and puts what was ticked there into the estimate. One
// shape that the geometry refuses keeps nothing else back.

import { catalogPriceForCurrency } from '../../../core/estimate-calculation/index.ts'
import type { EstimateItem, EstimateRoom } from '../../../core/estimate-model/types.ts'
import {
  applyCornerNotch,
  applyEdgeFeature,
  buildWalkedContour,
  uniqueIdPrefix,
} from '../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../core/measurement-plan/types.ts'
import { localId } from '../../../data/ids.ts'
import type { VoiceItem } from '../../../data/voice-proposal.ts'
import { $ } from '../../../widgets/dom.ts'
import { openEstimateVoice } from '../../../widgets/estimate-voice/dialog.ts'
import type { VoiceChange } from '../../../widgets/estimate-voice/types.ts'
import { sentenceOf } from '../../../widgets/failures.ts'
import { actionButton } from '../../../widgets/parts.ts'
import { edited, redraw } from '../edits.ts'
import { estimateCurrency, roomById } from '../facts.ts'
import { authHeaders, networkFeaturesAvailable } from '../session.ts'
import { state } from '../state.ts'
import { setSaveStatus } from '../status-lines.ts'
import { applyLinkedQuantity, DEFAULT_UNIT } from './lines/item-row.ts'
import { endVoiceNotes } from './media/voice-notes.ts'
import { writeSizeFields } from './shape/changed-shape.ts'
import { giveContour, pushUndo } from './shape/contour-history.ts'
import { checkPlaces } from './shape/places-to-check.ts'
import { giveRectangle, typedRectangle } from './shape/typed-rectangle.ts'
import { revalidateMeasurement } from './shape/verdicts.ts'

const TEXT = {
  dictate: '🎙 Надиктовать',
  roomGone: 'Помещение больше не открыто.',
  cornerNotch: (reason: string) =>
    `Вырез из записи не применён: ${reason} Добавьте его вручную в редакторе контура.`,
  edgeFeature: (reason: string) =>
    `Ниша/выступ из записи не применены: ${reason} Добавьте их вручную в редакторе контура.`,
  walkContour: (reason: string) =>
    `Контур из записи не применён: ${reason} Продиктуйте обход заново или постройте контур вручную.`,
  badShape: 'Форма не построилась.',
}

// --- Where dictation is offered

export const voiceEstimateEnabled = () =>
  state.companyStatusSnapshot?.voiceEstimateEnabled === true && networkFeaturesAvailable('voice')

export function createDictateButton(room: EstimateRoom): HTMLButtonElement {
  const button = actionButton(TEXT.dictate, 'text-button estimate-room-dictate')
  button.hidden = !voiceEstimateEnabled()
  button.addEventListener('click', () => openDictation(room))
  return button
}

/** Call it when the company's record has come: cards may have been built before. */
export function refreshDictateButtons() {
  for (const { card } of state.roomDom.values()) {
    const button = $('.estimate-room-dictate', card)
    if (button) button.hidden = !voiceEstimateEnabled()
  }
}

function openDictation(room: EstimateRoom) {
  if (!networkFeaturesAvailable('voice')) return
  endVoiceNotes('dictation')
  openEstimateVoice({
    room,
    getRoom: () => roomById(room.id) ?? room,
    context: () => ({
      moduleKey: state.moduleKey,
      estimateId: state.id,
      authHeaders,
      currency: estimateCurrency(),
    }),
    onApply: (changes) => {
      applyDictation(room.id, changes)
      queueMicrotask(() => returnToCard(room.id))
    },
  })
}

/** Puts the focus on the card's new button: the one that opened the dialog went with the card's old elements. */
function returnToCard(roomId: string) {
  const card = state.roomDom.get(roomId)?.card
  if (card) $('.estimate-room-dictate', card)?.focus({ preventScroll: true })
}

// --- Applying

/** Looks the room up by its id: an autosave may have replaced its record while the dialog was open. */
export function applyDictation(roomId: string, changes: readonly VoiceChange[]): void {
  const room = roomById(roomId)
  if (!room) throw new Error(TEXT.roomGone)
  const { vertices } = room.measurement
  const history = state.roomUndo.get(roomId) ?? []
  pushUndo(room)
  const failures = changes.flatMap((change) => applyChange(room, change) ?? [])
  // One step back for the whole dictation, and none where the shape has stayed.
  if (room.measurement.vertices === vertices) state.roomUndo.set(roomId, history)
  else {
    // The size fields would else keep what was typed for the contour that is gone.
    const dom = state.roomDom.get(roomId)
    if (dom) writeSizeFields(dom, room)
  }
  revalidateMeasurement(room)
  for (const item of room.items) applyLinkedQuantity(item, room.measurement.calculated)
  redraw()
  edited('text')
  const failure = failures.at(-1)
  if (failure) setSaveStatus(failure)
  if (room.measurement.vertices !== vertices) checkPlaces(room)
}

/** Answers why a shape has not come into the room. */
function applyChange(room: EstimateRoom, { key, value }: VoiceChange): string | undefined {
  const { measurement } = room
  switch (key) {
    case 'roomName':
      room.name = value || room.name // No order with a nameless room can be sent.
      return
    case 'ceilingSelection':
    case 'notes':
      room[key] = value
      return
    case 'heightMm':
      measurement.heightMm = value
      return
    case 'rectangle':
      giveRectangle(room, typedRectangle(room, value))
      room.dimensionsConfirmed = true
      return
    case 'cornerNotch':
      return tryShape(room, TEXT.cornerNotch, ({ vertices }) =>
        applyCornerNotch(vertices, value.cornerIndex, { ...value, ...newIds(vertices) }),
      )
    case 'edgeFeature':
      return tryShape(room, TEXT.edgeFeature, ({ vertices }) =>
        applyEdgeFeature(vertices, value.edgeIndex, { ...value, ...newIds(vertices) }),
      )
    case 'walkContour':
      return tryShape(room, TEXT.walkContour, () => buildWalkedContour(value), true)
    case 'item':
      room.items.push(dictatedItem(value))
  }
}

const newIds = (vertices: readonly ContourVertex[]) => ({
  idPrefix: uniqueIdPrefix(vertices, 'vn'),
})

function tryShape(
  room: EstimateRoom,
  refusal: (reason: string) => string,
  build: (measurement: EstimateRoom['measurement']) => ContourVertex[],
  isMeasured = false,
): string | undefined {
  try {
    // A dictated walk along the walls names its corners by their order alone: nothing tells where it began.
    giveContour(room, build(room.measurement), 'contour', { isFromScratch: isMeasured })
  } catch (failure) {
    return refusal(sentenceOf(failure, TEXT.badShape))
  }
  room.activeMeasurementSource = 'legacy'
  // Whole sizes confirm a room; a notch in sizes that nobody has confirmed does not.
  if (isMeasured) room.dimensionsConfirmed = true
}

/** A price that was not named comes from the company's list. */
function dictatedItem({ label, unit, quantity, unitPriceKopecks }: VoiceItem): EstimateItem {
  const entry = state.itemCatalog.roomItems.find(
    (offered) => offered.label === label && offered.unit === unit,
  )
  const listPrice = catalogPriceForCurrency(entry, state.companyCurrency, estimateCurrency())
  return {
    id: localId('item'),
    priceItemId: entry?.id ?? null,
    label,
    unit: unit || DEFAULT_UNIT,
    quantity,
    notes: '',
    quantitySource: 'manual',
    unitPriceKopecks: unitPriceKopecks ?? listPrice,
  }
}
