// A room comes into the estimate, is copied, and leaves it again. A new one can be taken back for some
// seconds; only a deletion on purpose asks first.

import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import { cloneRoomWithoutAttachments } from '../../../data/data-source/decisions.ts'
import { localId } from '../../../data/ids.ts'
import { scrollToElement } from '../../../widgets/dom.ts'
import { openRoomId } from '../begun-forms.ts'
import { edited, redraw } from '../edits.ts'
import { roomById } from '../facts.ts'
import { copyTyped } from '../numbers/typed.ts'
import { openDraft, state } from '../state.ts'
import { setSaveStatus } from '../status-lines.ts'
import { copyMeantZeros } from './lines/item-row.ts'
import { newRoom } from './new-room.ts'
import { offerUndo } from './undo-notice.ts'

const UNDO_MS = 5000

const TEXT = {
  added: (name: string) => `${name} добавлено`,
  undone: (name: string) => `${name}: добавление отменено.`,
  copied: (name: string) => `Добавлено: ${name}.`,
  askToRemove: (name: string) => `Удалить помещение «${name}» со всеми его позициями сметы?`,
}

// --- Adding

export function addRoom(): void {
  const { rooms } = openDraft()
  const room = newRoom(rooms.length + 1)
  for (const { id } of rooms) state.roomDom.get(id)?.setRoomCollapsed(true)
  rooms.push(room)
  followRooms()
  showCard(room, 'start')
  offerAddedRoomUndo(room)
}

export const offerAddedRoomUndo = ({ id, name }: EstimateRoom): void =>
  offerUndo(id, TEXT.added(name), () => takeBack(id), UNDO_MS)

function takeBack(id: string) {
  const room = roomById(id)
  if (!room) return
  discardRoom(room)
  setSaveStatus(TEXT.undone(room.name))
}

/** Goes through a copy: each notice takes itself out of the map. */
export function clearAddedRoomNotices(): void {
  for (const close of [...state.addedRoomNotices.values()]) close()
}

// --- Copying

export function duplicateRoom(sourceRoom: EstimateRoom): void {
  const { rooms } = openDraft()
  const copy = cloneRoomWithoutAttachments(sourceRoom, localId)
  const place = rooms.findIndex(({ id }) => id === sourceRoom.id)
  rooms.splice(place < 0 ? rooms.length : place + 1, 0, copy)
  copyTyped(sourceRoom, copy)
  copyMeantZeros(sourceRoom.items, copy.items)
  followRooms()
  // Whoever copies the room that he is in goes on with the next one: its name, its sizes, its photos.
  if (openRoomId() === sourceRoom.id) window.KORVANT_ESTIMATE_MENU?.openRoom(copy.id)
  else showCard(copy, 'nearest')
  setSaveStatus(TEXT.copied(copy.name))
}

// --- Removing

export function removeRoom(room: EstimateRoom): void {
  if (confirm(TEXT.askToRemove(room.name))) discardRoom(room)
}

/** Removes the room together with all that the page keeps for it. */
export function discardRoom({ id }: EstimateRoom): void {
  const { rooms } = openDraft()
  const place = rooms.findIndex((room) => room.id === id)
  if (place >= 0) rooms.splice(place, 1)
  state.roomUndo.delete(id)
  state.savedRoomIds.delete(id)
  state.addedRoomNotices.get(id)?.()
  followRooms()
}

/** No card is touched but those of the rooms that have come or gone. */
function followRooms() {
  redraw({})
  edited('text')
}

function showCard({ id }: EstimateRoom, block: ScrollLogicalPosition) {
  const card = state.roomDom.get(id)?.card
  if (card) scrollToElement(card, block)
}
