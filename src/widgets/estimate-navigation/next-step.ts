// What the primary button says and does: always the next thing to fill in.

import { $ } from '../dom.ts'
import { ROOM_PARTS, roomCards, type Shell } from './shell.ts'

const TEXT = {
  pdf: 'PDF для клиента',
  discount: 'Далее: скидка и аванс',
  tab: (label: string) => `Далее: ${label}`,
  nextRoom: 'Следующее помещение',
  addRoom: '+ Добавить помещение',
  firstRoom: 'Далее: первое помещение',
  customer: 'Далее: клиент и адрес',
}

interface Step {
  label: string
  act(): void
}

/**
 * Only describes the step; nothing happens until act is called. An open room is checked first,
 * because current is "rooms" then too and would lead back to the first room.
 */
export function nextStep(shell: Shell): Step {
  const { current, activeRoom, moves, options } = shell
  if (activeRoom !== null) return nextInRoom(shell)
  if (current === 'discount' || current === 'client') return { label: TEXT.pdf, act: options.pdf }
  if (current === 'work') return { label: TEXT.discount, act: () => moves.show('discount') }
  if (current === 'orders' || current === 'home')
    return { label: TEXT.customer, act: () => moves.show('customer') }
  return openOrAddRoom(shell, roomCards(shell)[0], TEXT.firstRoom)
}

function nextInRoom(shell: Shell): Step {
  const { activeRoom, roomPart, moves } = shell
  // From the part at index 1 this takes index 2. After the last part it is undefined, and the step
  // leads to the next room. With no part set, -1 + 1 gives the first.
  const next = ROOM_PARTS[ROOM_PARTS.findIndex(({ key }) => key === roomPart?.key) + 1]
  if (next) return { label: TEXT.tab(next.label), act: () => moves.selectRoomPart(next) }
  const cards = roomCards(shell)
  const index = cards.findIndex(({ dataset }) => dataset.roomId === activeRoom)
  return openOrAddRoom(shell, cards[index + 1], TEXT.nextRoom)
}

/**
 * The label is used only if there is a card to open. Otherwise the page's own button is clicked,
 * and the document's click listener then opens the room it has added.
 */
function openOrAddRoom({ doc, moves }: Shell, card: HTMLElement | undefined, label: string): Step {
  const id = card?.dataset.roomId
  if (id) return { label, act: () => moves.openRoom(id) }
  return { label: TEXT.addRoom, act: () => $('#add-room', doc)?.click() }
}
