// The panel beside the room: its pages, the main button, and the way back. What stands on the pages has files
// of its own.

import { describeDesign } from '../../core/design-commands/index.ts'
import { byId } from '../../widgets/dom.ts'
import { keepFocusInSight } from '../../widgets/focus-in-sight.ts'
import { markChosen } from '../../widgets/parts.ts'
import { showCatalogue, wireCatalogue } from './catalogue.ts'
import { undo } from './commands.ts'
import { wirePaper } from './paper.ts'
import { wireExports } from './passes.ts'
import { save } from './selection.ts'
import { showSettings, wireSettings } from './settings.ts'
import { showSolutions, wireSolutions } from './solutions.ts'
import { openedRoom, type PanelPage, state } from './state.ts'
import { showTour, wireTour } from './tour.ts'

const TEXT = {
  expand: { sign: '⛶', label: 'На весь экран' },
  shrink: { sign: '↙', label: 'Вернуть меню' },
}

export function wirePanel() {
  for (const button of document.querySelectorAll<HTMLElement>('[data-open]'))
    button.addEventListener('click', () => {
      byId('viewport').classList.add('is-touched') // Whoever has found the pages needs no sign for turning.
      openPage(button.dataset.open as PanelPage)
    })
  byId('fullscreen').addEventListener('click', toggleFullscreen)
  byId('undo').addEventListener('click', takeBack)
  byId('save').addEventListener('click', () => void choose())
  keepFocusInSight('.viewer-panel')
  wireSolutions()
  wireSettings()
  wireCatalogue()
  wireTour()
  wireExports()
  wirePaper()
  openPage('solutions')
}

function openPage(page: PanelPage) {
  state.panelPage = page
  // On this page the buttons for steps stand on the picture, where the sign was.
  if (page === 'selection') byId('viewport').classList.add('is-touched')
  for (const section of document.querySelectorAll<HTMLElement>('[data-panel]'))
    section.hidden = section.dataset.panel !== page
  for (const tab of document.querySelectorAll<HTMLElement>('[data-tab]'))
    markChosen(tab, tab.dataset.tab === page, 'active')
  // On a phone the whole panel scrolls, elsewhere only its pages.
  for (const part of document.querySelectorAll('.viewer-pages, .viewer-panel')) part.scrollTo(0, 0)
  showTour()
}

/** With nothing left to undo the button is disabled, and the focus goes to the description of the ceiling. */
function takeBack() {
  undo()
  if (!openedRoom().session.canUndo) byId('current-design').focus({ preventScroll: true })
}

async function choose() {
  await save()
  const line = byId('status')
  // Scrolled needlessly, the panel would jump, and another ceiling stand where the chosen one was.
  if (line.getBoundingClientRect().bottom > innerHeight) line.scrollIntoView({ block: 'nearest' })
}

/** Lets the 3D area take the panel's place, or gives it back. */
function toggleFullscreen() {
  const isExpanded = document.body.classList.toggle('room-expanded')
  const { sign, label } = isExpanded ? TEXT.shrink : TEXT.expand
  const button = byId('fullscreen')
  button.textContent = sign
  button.ariaLabel = label
  button.title = label
  button.ariaPressed = String(isExpanded)
  state.scene?.frame()
}

export function showPanel() {
  const { session } = openedRoom()
  showCatalogue()
  showSolutions()
  showSettings()
  byId('current-design').textContent = describeDesign(session.design)
  byId<HTMLButtonElement>('undo').disabled = !session.canUndo
}
