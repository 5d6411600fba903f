// The fixed controls around the screens: the bar at the top with its actions, the room's tabs below
// it, and the button that always leads on.

import { UNIT_FACTS } from '../../core/measurement-plan/index.ts'
import type { LengthUnit } from '../../core/measurement-plan/types.ts'
import { $, el, icon } from '../dom.ts'
import { estimateShell, ROOM_PARTS, roomCards, type Shell } from './shell.ts'

const TEXT = {
  bar: 'Навигация Корванта',
  tabs: 'Разделы помещения',
  dictate: 'Надиктовать смету',
  account: 'Аккаунт',
  pdf: 'PDF для клиента',
  share: 'Поделиться',
  duplicate: 'Дублировать без фото и 3D',
  units: 'Единицы',
}

const iconButton = (id: string, ariaLabel: string, action: string) =>
  el(
    'button',
    { type: 'button', className: 'ui-btn ui-btn--icon', ariaLabel, dataset: { action } },
    icon(id),
  )

/**
 * Puts the bar first in the estimate's shell and returns it: the room's tabs are later placed
 * right after it, and its height is measured for the layout. The back button and the strong title
 * get no text here.
 */
export function buildBar(shell: Shell) {
  const { doc, moves } = shell
  const backButton = el('button', { type: 'button', className: 'estimate-back text-button' })
  backButton.addEventListener('click', () => moves.back())
  const dictateButton = iconButton('mic', TEXT.dictate, 'dictate')
  dictateButton.addEventListener('click', () => dictate(shell))
  const accountButton = iconButton('user', TEXT.account, 'account')
  // The company menu is looked up at each click, so the button does nothing as long as no such
  // menu is on the window.
  accountButton.addEventListener('click', () => window.KORVANT_COMPANY_NAV?.open())
  // Only screen readers tell the page's own title: the heading above that of each screen.
  const pageTitle = $('.estimate-header h1', doc) ?? ''
  // A tabIndex of -1 keeps the title out of the Tab order but lets a script focus it, which is how
  // a keyboard lands here after a change of screen.
  const title = el('strong', { role: 'heading', ariaLevel: '2', tabIndex: -1 })
  const bar = el(
    'nav',
    { className: 'mobile-estimate-navigation', ariaLabel: TEXT.bar },
    backButton,
    el('div', { className: 'estimate-app-heading' }, pageTitle, title, el('small')),
    dictateButton,
    accountButton,
  )
  // These elements are moved, not copied, so they keep their listeners and state. They follow the
  // account button in the order of the list, and one that the page lacks is skipped.
  for (const id of ['estimate-sync-menu', 'estimate-actions-menu', 'back-to-visualizer']) {
    const element = doc.getElementById(id)
    if (element) bar.append(element)
  }
  estimateShell(shell).prepend(bar)
  return bar
}

/**
 * Without an open room the first one is taken, and with no rooms at all nothing happens. The room
 * is opened before its own button is pressed, so the dictation starts on that room's screen. The
 * button is found by its caption: renaming it in the page would break this.
 */
function dictate(shell: Shell) {
  const id = shell.activeRoom ?? roomCards(shell)[0]?.dataset.roomId
  if (!id) return
  shell.moves.openRoom(id)
  const card = roomCards(shell).find(({ dataset }) => dataset.roomId === id)
  const buttons = card?.querySelectorAll<HTMLElement>('.estimate-room-heading button') ?? []
  for (const button of buttons)
    if (button.textContent?.includes('Надиктовать')) return button.click()
}

/**
 * Builds one tab for each room part, in the order of ROOM_PARTS, so an index means the same in
 * both arrays. The list starts hidden.
 */
export function buildRoomTabs(bar: HTMLElement, { moves }: Shell) {
  const tabs = ROOM_PARTS.map((part, index) => {
    const tab = el(
      'button',
      { type: 'button', id: `room-tab-${part.key}`, role: 'tab' },
      part.label,
    )
    tab.addEventListener('click', () => moves.selectRoomPart(part))
    tab.addEventListener('keydown', (event) => {
      // For a foreign key this is -1, and ROOM_PARTS[-1] is undefined, so the handler returns
      // before preventDefault and Tab or Enter work as usual. For the tabs' own keys the browser's
      // scrolling is stopped.
      const reached = tabAfterKey(event.key, index)
      const next = ROOM_PARTS[reached]
      if (!next) return
      event.preventDefault()
      moves.selectRoomPart(next)
      // Selecting a part does not move the focus by itself, so it is carried over here. Without
      // that the next arrow would be counted from the old tab again.
      tabs[reached]?.focus()
    })
    return tab
  })
  bar.after(
    el(
      'div',
      { className: 'estimate-room-tabs', role: 'tablist', ariaLabel: TEXT.tabs, hidden: true },
      ...tabs,
    ),
  )
}

/** -1 for a key that is none of the tabs' own. */
function tabAfterKey(key: string, index: number): number {
  // The arrows go round in a ring. With three parts last is 2: ArrowRight on 2 gives 0, and
  // ArrowLeft on 0 gives 2.
  const last = ROOM_PARTS.length - 1
  if (key === 'ArrowRight') return index === last ? 0 : index + 1
  if (key === 'ArrowLeft') return index === 0 ? last : index - 1
  if (key === 'Home') return 0
  return key === 'End' ? last : -1
}

/** The four actions stand before the page's own entries. */
export function buildActions({ doc, options }: Shell) {
  // The handler is looked up in options at the time of the click. The text is optional, and
  // "markSent" is created without one.
  const entry = (action: 'pdf' | 'share' | 'duplicate' | 'markSent', text = '') => {
    const button = el(
      'button',
      { type: 'button', className: 'text-button', dataset: { action } },
      text,
    )
    button.addEventListener('click', () => options[action]())
    return button
  }
  $('.estimate-actions-popover', doc)?.prepend(
    entry('pdf', TEXT.pdf),
    entry('share', TEXT.share),
    entry('duplicate', TEXT.duplicate),
    entry('markSent'),
  )
  // The click reaches the menu after the pressed entry's own listener has run, so closing it here
  // cannot cancel the action. A click on the summary matches neither a button nor a link and is
  // left to the browser, which toggles the menu.
  const actionsMenu = $<HTMLDetailsElement>('#estimate-actions-menu', doc)
  actionsMenu?.addEventListener('click', ({ target }) => {
    if ((target as Element).closest('button, a')) actionsMenu.open = false
  })
}

/**
 * The button is created without a caption, which comes from nextStep. What it does is worked out
 * anew at each click from the current screen and room.
 */
export function buildNextButton({ doc, moves }: Shell) {
  const button = el('button', {
    type: 'button',
    id: 'estimate-next',
    className: 'ui-btn ui-btn--primary',
  })
  button.addEventListener('click', () => moves.next())
  $('#summary-bar', doc)?.append(button)
}

/** The unit of lengths is a setting of this device, so it stands with the others. */
export function moveUnitSwitch({ doc }: Shell) {
  // The page's own switch is moved rather than rebuilt, so its listeners go on working. Each
  // data-unit in it must be a key of UNIT_FACTS, or reading the name throws.
  const unitSwitch = $('#length-unit-switch', doc)
  if (!unitSwitch) return
  unitSwitch.classList.add('ui-segmented')
  // Only a span directly inside the switch is its caption; those deeper down are left alone. The
  // new row brings a caption of its own.
  const caption = $(':scope > span', unitSwitch)
  if (caption) caption.hidden = true
  for (const button of unitSwitch.querySelectorAll<HTMLElement>('[data-unit]'))
    button.textContent = UNIT_FACTS[button.dataset.unit as LengthUnit].name
  $('[data-account-settings]', doc)?.prepend(
    el('div', { className: 'company-setting-row' }, el('span', {}, TEXT.units), unitSwitch),
  )
}
