// What the files of the navigation shell share: its screens and room tabs, what it reads of the
// estimate, and its state.

import type { EstimateDraft, EstimateSummary } from '../../core/estimate-model/types.ts'
import { $ } from '../dom.ts'

export type ScreenId = 'orders' | 'home' | 'customer' | 'rooms' | 'work' | 'discount' | 'client'

/** Screens that show a block of the page; `home` has none. Their order is that of the overview. */
export const ROOT_PAGES: { id: ScreenId; selector: string; title: string; card?: string }[] = [
  { id: 'orders', selector: '.estimate-document-block', title: 'Объекты' },
  {
    id: 'customer',
    selector: '#customer-block',
    title: 'Объект и клиент',
    card: 'Клиент и адрес',
  },
  { id: 'rooms', selector: '#rooms-block', title: 'Помещения', card: 'Помещения' },
  { id: 'work', selector: '#common-items-block', title: 'Общие работы', card: 'Общие работы' },
  { id: 'discount', selector: '#discount-block', title: 'Скидка и аванс', card: 'Скидка и аванс' },
  {
    id: 'client',
    selector: '#estimate-releases-block',
    title: 'Версии для клиента',
    card: 'Версии для клиента',
  },
]

export const ROOM_PARTS = [
  { key: 'measure', label: 'Замер' },
  { key: 'estimate', label: 'Смета' },
  { key: 'photos', label: 'Фото' },
  { key: 'visualization', label: '3D' },
] as const
export type RoomPart = (typeof ROOM_PARTS)[number]

/** What only an open room or a drawing needs may be a getter: it is read only while somebody sees it. */
export interface MenuRoom {
  id: string
  name: string
  preview: string
  canCapture: boolean
  scheme: string
  caption: string
  /** Something in it keeps the total a draft. */
  isUnfinished: boolean
  /** Some of what is unfinished stands on the tab "Смета". */
  hasUnfinishedWorks: boolean
}

export interface EstimateMenuSnapshot {
  draft?: Pick<EstimateDraft, 'customer' | 'rooms' | 'commonItems' | 'discount'> | null
  summary?: Pick<EstimateSummary, 'isComplete'> | null
  /** Null until the estimate is stored. */
  id: string | null
  kind?: string
  voiceEnabled?: boolean
  companyName?: string
  roomCards: MenuRoom[]
}

export interface EstimateMenuOptions {
  doc?: Document
  /** Called at every redraw; answers at once and changes nothing. */
  read?: () => EstimateMenuSnapshot
  pdf?: () => void
  share?: () => void
  duplicate?: () => void
  markSent?: () => void
}

export type EstimateMenu = NonNullable<Window['KORVANT_ESTIMATE_MENU']>

/** What the shell's own buttons do. */
export interface Moves extends EstimateMenu {
  selectRoomPart(part: RoomPart): void
}

export interface Shell {
  doc: Document
  options: Required<EstimateMenuOptions>
  moves: Moves
  current: ScreenId
  /** Set only on the screen `rooms`, and always together with the tab. */
  activeRoom: string | null
  roomPart: RoomPart | null
  /** An entry of the history waits to catch the next step back. */
  trapActive: boolean
  /** The shell itself steps back; the history has not got there yet. */
  isLeavingTrap: boolean
  /** The open room's menu stands in the bar, away from its card. */
  activeRoomMenu: HTMLDetailsElement | null
  activeRoomMenuOwner: HTMLElement | null
}

/** Looks through the list of rooms alone, at every key press: a thousand orders stand on the page as well. */
export const roomCards = ({ doc }: Shell) => [
  ...doc.querySelectorAll<HTMLElement>('#rooms-list > .estimate-room[data-room-id]'),
]

export const openCard = (shell: Shell): HTMLElement | null =>
  roomCards(shell).find(({ dataset }) => dataset.roomId === shell.activeRoom) ?? null

export const estimateShell = ({ doc }: Shell) => $('#estimate-shell', doc) as HTMLElement

/** Sets only what differs: a redraw follows every key press, and needless writes cost a new layout. */
export function update(target: Element | null, values: Partial<HTMLButtonElement>) {
  if (!target) return
  const shown = target as HTMLButtonElement
  for (const [name, value] of Object.entries(values))
    if (shown[name as keyof HTMLButtonElement] !== value) Object.assign(shown, { [name]: value })
}

export function updateAttribute(target: Element, name: string, value: string) {
  if (target.getAttribute(name) !== value) target.setAttribute(name, value)
}
