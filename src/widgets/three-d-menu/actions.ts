// The menu behind "⋮" in the editor's header.

import { $, el } from '../dom.ts'
import { openCopying, openProjects, openSaving, showDialog } from './dialogs.ts'
import { byId, press, type Shell } from './shell.ts'

const TEXT = {
  menu: 'Действия с 3D',
  save: 'Сохранить проект',
  saveAs: 'Сохранить как…',
  open: 'Открыть вариант этой сметы',
  download: 'Скачать кадр',
  view: 'Настройки вида',
  general: 'Вернуть общий вид',
  wholeScreen: 'На весь экран',
  withPanel: 'Вернуть панель',
}

/**
 * Ties the button made in `buildActions` to `toggleWholeScreen`, which looks it up again to change
 * its words.
 */
const WHOLE_SCREEN_ITEM = 'editor-whole-screen'

/**
 * Returns the menu without attaching it; the caller places it in the header. An item closes the
 * menu first and acts afterwards, so a dialog never opens over an open menu.
 */
export function buildActions(shell: Shell, show: (name: string) => void) {
  const items: [text: string, act: () => void][] = [
    [TEXT.save, () => openSaving(shell)],
    [TEXT.saveAs, () => openCopying(shell)],
    [TEXT.open, () => openProjects(shell)],
    [TEXT.download, () => showDialog(shell, 'editor-download')],
    [TEXT.view, () => showViewSettings(shell, show)],
    [TEXT.general, () => press(shell, 'reset-camera')],
    [TEXT.wholeScreen, () => toggleWholeScreen(shell)],
  ]
  const list = el('div', { className: 'editor-actions-list' })
  const menu = el(
    'details',
    { id: 'editor-actions', className: 'editor-actions' },
    el('summary', { ariaLabel: TEXT.menu }, '⋮'),
    list,
  )
  for (const [text, act] of items) {
    const item = el('button', { type: 'button' }, text)
    if (text === TEXT.wholeScreen) item.id = WHOLE_SCREEN_ITEM
    item.addEventListener('click', () => {
      // The menu's button takes the focus: what opens now gives it back to an element that is still in sight then.
      $('summary', menu)?.focus()
      menu.open = false
      act()
    })
    list.append(item)
  }
  // An open `details` doesn't close by a press elsewhere. Presses inside are left alone: closing
  // on the summary's pointerdown would let its click open the menu again.
  shell.doc.addEventListener('pointerdown', ({ target }) => {
    if (!menu.contains(target as Node)) menu.open = false
  })
  menu.addEventListener('keydown', ({ key }) => {
    if (key !== 'Escape') return
    menu.open = false
    $('summary', menu)?.focus()
  })
  return menu
}

function showViewSettings(shell: Shell, show: (name: string) => void) {
  // The order matters: a field in a closed section can't take the focus, so `show` comes before
  // it.
  leaveWholeScreen(shell)
  show('controls-photo-render')
  const field = byId(shell, 'photo-camera-fov')
  field?.scrollIntoView({ block: 'center' })
  // Without `preventScroll` the focus could move the field from the centre again.
  field?.focus({ preventScroll: true })
}

/** Answers whether the scene had the whole screen. */
export function leaveWholeScreen(shell: Shell): boolean {
  // False means that nothing changed, so `back` can report that it had no step to take.
  if (!shell.doc.documentElement.classList.contains('editor-scene-expanded')) return false
  toggleWholeScreen(shell)
  return true
}

/**
 * The class on the root element is the only record of the state. `toggle` answers with the new
 * one: true after the first press, and the item then offers the panel back.
 */
function toggleWholeScreen(shell: Shell) {
  const isWhole = shell.doc.documentElement.classList.toggle('editor-scene-expanded')
  const item = byId(shell, WHOLE_SCREEN_ITEM)
  if (item) item.textContent = isWhole ? TEXT.withPanel : TEXT.wholeScreen
}
