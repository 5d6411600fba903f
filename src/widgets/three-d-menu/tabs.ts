// The three tabs of the drawer, each with some sections of the page.

import { el } from '../dom.ts'
import { byId, openedSections, type Shell } from './shell.ts'

const LIST_LABEL = 'Инструменты помещения'

const TABS = [
  { key: 'ceiling', label: 'Потолок и свет', sections: ['controls-ceiling', 'controls-lighting'] },
  {
    key: 'room',
    label: 'Комната и мебель',
    sections: ['three-d-summary', 'controls-room', 'controls-objects'],
  },
  { key: 'photos', label: 'Фото и ИИ', sections: ['controls-photos'] },
] as const
type TabKey = (typeof TABS)[number]['key']

/** Other names of the tabs: their sections, and what the page calls a step of its work. */
const NAMES: Record<TabKey, string[]> = {
  ceiling: [
    'home',
    'controls-ceiling',
    'controls-lighting',
    'controls-profile',
    'controls-light-lines',
  ],
  room: [
    'controls-room',
    'controls-contour',
    'controls-openings',
    'controls-finishes',
    'controls-objects',
  ],
  photos: [
    'analysis',
    'frames',
    'controls-photos',
    'controls-photo-render',
    'angle',
    'measured',
    'visualization',
    'controls-references',
    'controls-protection',
  ],
}

/**
 * A tab answers to its own key as well as to the names listed for it: 'photos' and 'frames' both
 * give 'photos', 'controls-profile' gives 'ceiling'. An unknown name gives undefined, which the
 * caller has to handle.
 */
export const tabOf = (name: string): TabKey | undefined =>
  TABS.find(({ key }) => key === name || NAMES[key].includes(name))?.key

export function buildTabs(shell: Shell, show: (name: string) => void) {
  const list = el('div', { className: 'editor-tabs', role: 'tablist', ariaLabel: LIST_LABEL })
  const content = el('div', { id: 'editor-panel-content', tabIndex: -1 })
  for (const { key, label, sections } of TABS) {
    const attrs = { 'aria-controls': `editor-tab-${key}` }
    const button = { id: `editor-tab-button-${key}`, type: 'button', role: 'tab', attrs } as const
    const tab = el('button', button, label)
    tab.addEventListener('click', () => show(key))
    list.append(tab)
    const panel = el('section', {
      id: `editor-tab-${key}`,
      role: 'tabpanel',
      attrs: { 'aria-labelledby': tab.id },
    })
    panel.append(...openedSections(shell, sections))
    content.append(panel)
  }
  // Key presses bubble up from the buttons, so one listener on the list serves them all.
  list.addEventListener('keydown', (event) => moveByKey(shell, event, show))
  return [list, content]
}

function moveByKey(shell: Shell, event: KeyboardEvent, show: (name: string) => void) {
  const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
  const place = TABS.findIndex(({ key }) => (event.target as Element).id.endsWith(`-${key}`))
  // Adding the length before the remainder keeps the index from going below zero: ArrowLeft on the
  // first of three tabs gives (0 - 1 + 3) % 3 = 2, the last one.
  const next = TABS[(place + (step ?? 0) + TABS.length) % TABS.length]
  // Other keys return before preventDefault, so Tab and Enter keep what the browser does with
  // them.
  if (!step || place < 0 || !next) return
  event.preventDefault()
  show(next.key)
  // The focus has to move along, since the next arrow key counts from the tab that has it.
  byId(shell, `editor-tab-button-${next.key}`)?.focus()
}

/**
 * Only the shown tab can be reached with the Tab key; the arrow keys lead to its neighbours.
 */
export function showTab(shell: Shell, shown: TabKey) {
  for (const { key } of TABS) {
    const isShown = key === shown
    const [tab, panel] = [`editor-tab-button-${key}`, `editor-tab-${key}`].map((id) =>
      byId(shell, id),
    )
    if (panel) panel.hidden = !isShown
    // The panel is dealt with before this, so it is hidden or shown even where its button is
    // missing.
    if (!tab) continue
    tab.ariaSelected = String(isShown)
    tab.tabIndex = isShown ? 0 : -1
  }
  byId(shell, 'editor-panel-content')?.scrollTo(0, 0)
}
