// The field for a room's name. Whoever empties it is about to type another one: until then the room keeps the
// name that stood there, since no order with a nameless room can be sent.

import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import { $, el } from '../../../widgets/dom.ts'
import { edited } from '../edits.ts'
import { roomById } from '../facts.ts'
import { state } from '../state.ts'

const TEXT = {
  name: 'Название помещения',
}

/** The room whose name field somebody has gone to, with the name that stood there. */
let entered: { roomId: string; name: string; isEmptied: boolean } | null = null

export function createNameField(room: EstimateRoom) {
  const isEmptied = entered?.roomId === room.id && entered.isEmptied
  const input = el('input', {
    type: 'text',
    className: 'estimate-room-name',
    autocomplete: 'off',
    maxLength: 100,
    value: isEmptied ? '' : room.name,
    placeholder: TEXT.name,
    ariaLabel: TEXT.name,
    attrs: { list: 'room-name-options' },
  })
  input.addEventListener('focus', () => enter(room))
  input.addEventListener('input', () => takeName(room, input.value))
  // Looked at a moment later: if the card was built anew, the page has given the focus back by then.
  input.addEventListener('blur', () => setTimeout(leave))
  return input
}

function enter({ id, name }: EstimateRoom) {
  if (entered?.roomId === id) return
  endEntry()
  entered = { roomId: id, name, isEmptied: false }
}

function takeName(room: EstimateRoom, typed: string) {
  const isEmptied = !typed.trim()
  if (entered?.roomId === room.id) entered.isEmptied = isEmptied
  room.name = isEmptied ? (entered?.name ?? room.name) : typed
  edited('text')
}

/** The field has not been left when the whole app goes out of sight. */
function leave() {
  if (entered && !document.hidden && document.activeElement !== fieldOf(entered.roomId)) endEntry()
}

function endEntry() {
  if (!entered) return
  const { roomId, isEmptied } = entered
  entered = null
  const [room, field] = [roomById(roomId), fieldOf(roomId)]
  if (!isEmptied || !room || !field) return
  field.value = room.name
  window.KORVANT_ESTIMATE_MENU?.refresh() // The navigation bar repeats the room's name.
}

function fieldOf(roomId: string) {
  const card = state.roomDom.get(roomId)?.card
  return card ? $<HTMLInputElement>('.estimate-room-name', card) : null
}
