// Whether somebody is in the middle of a form. What stands there is not in the estimate yet, so it would
// go with a card that is built anew. A form ends when it is applied, emptied or left with its card.

import { circleDiameterMm } from '../../core/measurement-plan/index.ts'
import { hasLayers } from '../../widgets/back-step.ts'
import { $, byId } from '../../widgets/dom.ts'
import { hasStartSizes, isBlankLine, rectangleDimsFromRoom, roomById } from './facts.ts'
import { lenInput, parseLenMm } from './numbers/lengths.ts'
import { type RoomDom, SIZE_FIELDS } from './rooms/room-dom.ts'
import { openDraft, state } from './state.ts'

const LOOK_AGAIN_MS = 500

/** There are too many ways to end a form to hear of each: whoever waits for it looks again. */
export const lookAgain = () => new Promise<void>((resolve) => setTimeout(resolve, LOOK_AGAIN_MS))

export function isFormBegun(): boolean {
  if (hasLayers() || $('[data-half-typed]')) return true
  const isInWorks = byId('common-items-list').checkVisibility()
  return (isInWorks && openDraft().commonItems.some(isBlankLine)) || isOpenRoomBegun()
}

/** Empty on every screen but a room's. */
export const openRoomId = () => $('.mobile-room-selected')?.dataset.roomId ?? ''

const isOpenRoomBegun = () =>
  Boolean(roomById(openRoomId())?.items.some(isBlankLine)) || isShapeBegun()

/** The room that somebody is measuring: in the fields of its card, or in what lies over the page. */
export const roomBeingMeasured = (): string | null =>
  hasLayers() || $('[data-half-typed]') || isShapeBegun() ? openRoomId() : null

function isShapeBegun(): boolean {
  const [room, dom] = [roomById(openRoomId()), state.roomDom.get(openRoomId())]
  if (!room || !dom) return false
  return (
    typedSizes(dom).some(({ isHalfTyped }) => isHalfTyped) ||
    isOtherMethodChosen(dom, circleDiameterMm(room.measurement.vertices) !== null) ||
    hasShapeForm(dom)
  )
}

/** The texts of the size fields. One is half-typed when it says something else than the room of its card. */
export function typedSizes(dom: RoomDom) {
  const { room } = dom
  const size = hasStartSizes(room) ? null : rectangleDimsFromRoom(room)
  const diameterMm = circleDiameterMm(room.measurement.vertices)
  const stored = [size?.lengthM, size?.widthM, diameterMm && diameterMm / 1000]
  return SIZE_FIELDS.map((name, index) => ({
    name,
    text: dom[name].value,
    isHalfTyped: isHalfTyped(dom[name], stored[index]),
  }))
}

/** Compares lengths, not texts: the room may write the same length differently. */
function isHalfTyped({ disabled, value }: HTMLInputElement, meters: number | null | undefined) {
  const stored = lenInput(meters)
  if (disabled || value.trim() === stored) return false
  return parseLenMm(value) === null || parseLenMm(value) !== parseLenMm(stored)
}

const isShown = (field: HTMLElement) => field.closest('[hidden]') === null

const isOtherMethodChosen = ({ lengthInput, diameterInput }: RoomDom, isRound: boolean) =>
  isRound ? isShown(lengthInput) : isShown(diameterInput)

/** A text in any field is a begun form: each form empties its fields when it is applied. */
function hasShapeForm({ card }: RoomDom): boolean {
  const fields = card.querySelectorAll<HTMLInputElement>('.estimate-room-complex-shape input')
  return [...fields].some(({ value }) => value.trim() !== '')
}
