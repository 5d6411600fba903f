// The home screen: a card with its state for each section of the estimate, and a link to each room.

import { $, el, joinedParts } from '../dom.ts'
import { dotted } from '../parts.ts'
import {
  type EstimateMenuSnapshot,
  type MenuRoom,
  ROOT_PAGES,
  roomCards,
  type ScreenId,
  type Shell,
  update,
  updateAttribute,
} from './shell.ts'

const TEXT = {
  sections: 'Разделы сметы',
  newMeasurement: 'Новый замер',
  progress: (rooms: number) => `Смета · ${rooms} помещ.`,
  noCustomer: 'Добавить клиента и адрес',
  namedCustomer: 'Имя указано',
  noRooms: 'Добавить первое помещение',
  complete: 'Итог полный',
  incomplete: 'Проверьте замеры и позиции',
  rooms: (rooms: number, verdict: string) => `${rooms} помещ. · ${verdict}`,
  // Zero is falsy and gets words of its own: 4 gives "4 работ", 0 gives "Без общих работ".
  works: (count: number) => (count ? `${count} работ` : 'Без общих работ'),
  discount: 'Скидка задана · проверьте аванс',
  noDiscount: 'Без скидки · аванс по необходимости',
  sent: 'Отмечена отправленной клиенту',
  notSent: 'Версии и ссылки для клиента',
  openRoom: 'Открыть помещение',
}

type Status = 'done' | 'pending' | 'empty'

/**
 * Makes the empty frame once; refreshOverview fills in the texts and states later. A section gets
 * a card only if it has a title for one and its page exists. The holder for the room links comes
 * right after the card for rooms.
 */
export function buildOverview({ doc, moves }: Shell) {
  const overview = el('nav', { className: 'estimate-overview', ariaLabel: TEXT.sections })
  overview.append(el('p', { className: 'estimate-progress' }))
  for (const { id, selector, card } of ROOT_PAGES) {
    if (!card || !$(selector, doc)) continue
    const button = el(
      'button',
      { type: 'button', className: 'estimate-section-card', dataset: { section: id } },
      el('strong', {}, card),
      el('span'),
    )
    button.addEventListener('click', () => moves.show(id))
    overview.append(button)
    if (id === 'rooms') overview.append(el('div', { className: 'estimate-overview-rooms' }))
  }
  $('#estimate-workspace', doc)?.prepend(overview)
}

/**
 * Answers the line under a card's title and its status. It must also work before there is a draft:
 * missing fields then count as empty text, zero rooms or no discount.
 */
function stateOf(section: ScreenId, snapshot: EstimateMenuSnapshot): [string, Status] {
  const { draft, summary } = snapshot
  const { name = '', phone = '', address = '', sentToClient } = draft?.customer ?? {}
  const rooms = draft?.rooms.length ?? 0
  const discountType: string | undefined = draft?.discount?.type
  switch (section) {
    case 'customer': {
      const contacts = dotted(phone, address)
      // A name of spaces alone counts as missing, even when a phone is given. With a name, the
      // contacts are shown, or a note that the name is there if both are empty.
      return name.trim() ? [contacts || TEXT.namedCustomer, 'done'] : [TEXT.noCustomer, 'empty']
    }
    case 'rooms': {
      const verdict = summary?.isComplete ? TEXT.complete : TEXT.incomplete
      // Three rooms without a complete summary give "3 помещ. · Проверьте замеры и позиции" and
      // "pending"; no rooms and no complete summary give "empty".
      const unfinished = rooms ? 'pending' : 'empty'
      return [
        rooms ? TEXT.rooms(rooms, verdict) : TEXT.noRooms,
        summary?.isComplete ? 'done' : unfinished,
      ]
    }
    case 'work':
      return [TEXT.works(draft?.commonItems.length ?? 0), 'done']
    case 'discount':
      return [discountType && discountType !== 'none' ? TEXT.discount : TEXT.noDiscount, 'done']
    default:
      return sentToClient ? [TEXT.sent, 'done'] : [TEXT.notSent, 'empty']
  }
}

/**
 * While the overview is hidden its cards and links are left as they were, so whatever changes
 * meanwhile shows only after a call that finds it visible.
 */
export function refreshOverview(shell: Shell, snapshot: EstimateMenuSnapshot) {
  const overview = $('.estimate-overview', shell.doc)
  if (!overview) return
  const isHidden = shell.current === 'orders' || shell.activeRoom !== null
  update(overview, { hidden: isHidden })
  if (isHidden) return
  const { draft } = snapshot
  update($('.estimate-progress', overview), {
    textContent: draft?.customer.name ? TEXT.progress(draft.rooms.length) : TEXT.newMeasurement,
  })
  for (const card of overview.querySelectorAll<HTMLElement>('.estimate-section-card')) {
    const section = card.dataset.section as ScreenId
    const [text, status] = stateOf(section, snapshot)
    update($(':scope > span', card), { textContent: text })
    updateAttribute(card, 'data-status', status)
    update(card, { ariaCurrent: String(section === shell.current) })
  }
  refreshRoomLinks(shell, snapshot.roomCards)
  // The small plans are seen in the list of rooms only, so other screens are spared the work.
  if (shell.current === 'rooms') refreshMinis(shell, snapshot.roomCards)
}

/**
 * What was last drawn into an element, for the list of links and for the room buttons alike. The
 * weak keys let a removed element go together with its entry.
 */
const shownRooms = new WeakMap<Element, string>()

/** On a wide screen the links stand beside every section, so they follow there as well. */
function refreshRoomLinks({ doc, moves }: Shell, rooms: MenuRoom[]) {
  // JSON keeps the fields apart, so text moving from a name to a caption still counts as a change.
  // Without a change the links stay, and with them the keyboard's focus. A changed plan alone
  // redraws nothing here, as the links don't show it.
  const list = $('.estimate-overview-rooms', doc)
  const shown = JSON.stringify(
    rooms.map(({ id, name, caption, isUnfinished }) => [id, name, caption, isUnfinished]),
  )
  if (!list || shownRooms.get(list) === shown) return
  shownRooms.set(list, shown)
  list.replaceChildren(
    ...rooms.map(({ id, name, caption, isUnfinished }) => {
      const link = el('button', { type: 'button', className: 'estimate-overview-room' })
      link.classList.toggle('is-unfinished', isUnfinished)
      // The no-break space ties the dot to the fact before it, so a wrapped line does not begin
      // with a dot.
      const facts = joinedParts(caption.split(' · '), '\u00a0· ')
      link.append(el('strong', {}, name), el('small', {}, ...facts))
      link.addEventListener('click', () => moves.openRoom(id))
      return link
    }),
  )
}

/** In the list of rooms each card shows a small plan and one line about the room. */
function refreshMinis(shell: Shell, rooms: MenuRoom[]) {
  // Cards and rooms are matched by id, not by position. A card without a room in the snapshot, or
  // without its open button, is left as it is.
  const byId = new Map(rooms.map((room) => [room.id, room]))
  for (const card of roomCards(shell)) {
    const room = byId.get(card.dataset.roomId as string)
    const openButton = $('.mobile-room-open', card)
    if (!room || !openButton) continue
    const { scheme, caption, isUnfinished } = room
    const shown = scheme + caption + isUnfinished
    if (shownRooms.get(openButton) === shown) continue
    shownRooms.set(openButton, shown)
    // The plan is markup and goes in first: setting innerHTML after the append would wipe out the
    // facts.
    const mini = el('span', { className: 'estimate-room-mini', innerHTML: scheme })
    const facts = joinedParts(caption.split(' · '), '\u00a0· ')
    mini.append(el('span', {}, ...facts, el('i', {}, ' · '), el('b', {}, TEXT.openRoom)))
    mini.classList.toggle('is-unfinished', isUnfinished)
    // Only the content is replaced, so the button keeps its listeners and its focus.
    openButton.replaceChildren(mini)
  }
}
