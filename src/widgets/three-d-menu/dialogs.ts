// The menu's four dialogs. Their contents are the page's own and stay in it while they are closed.

import { el } from '../dom.ts'
import { isOnBackdrop, openDialog } from '../layer.ts'
import { byId, openedSections, press, type Shell } from './shell.ts'

const TEXT = {
  close: 'Закрыть',
  copyName: 'Название варианта',
  copyNote:
    'Копируются дизайн и фото с совмещением и защитой. Результаты ИИ, проверочные кадры и клиентские ссылки остаются в исходном проекте.',
  saveCopy: 'Сохранить вариант',
  copySuffix: ' — вариант',
}
const MAX_NAME_LETTERS = 100
const NEWS = 'editor-dialog-status'

const HEADINGS = {
  'editor-presentation': 'Презентация для клиента',
  'editor-project': 'Варианты этой сметы',
  'editor-download': 'Скачать кадр',
  'editor-copy': 'Сохранить как…',
}
type DialogId = keyof typeof HEADINGS

export function buildDialogs(shell: Shell) {
  const contents: Record<DialogId, HTMLElement[]> = {
    'editor-presentation': [...openedSections(shell, ['controls-presentation']), newsLine()],
    'editor-project': openedSections(shell, ['controls-project']),
    'editor-download': [...downloadButtons(shell), newsLine()],
    'editor-copy': copyForm(),
  }
  for (const id of Object.keys(HEADINGS) as DialogId[])
    shell.doc.body.append(dialogOf(id, contents[id]))
}

/** Repeats what the page says: the drawer, where it stands too, lies under the dialog. */
const newsLine = () => el('p', { className: `three-d-status ${NEWS}`, role: 'status' })

function dialogOf(id: DialogId, content: HTMLElement[]) {
  // The first control would otherwise have the focus, and a phone would show its keyboard.
  const heading = el('h2', { id: `${id}-heading`, tabIndex: -1, autofocus: true }, HEADINGS[id])
  const closeButton = el('button', { type: 'button', className: 'text-button' }, TEXT.close)
  const attrs = { 'aria-labelledby': heading.id }
  const dialog = el('dialog', { id, className: 'editor-dialog', attrs })
  dialog.append(el('header', {}, heading, closeButton), ...content)
  return dialog
}

export function showDialog(shell: Shell, id: DialogId) {
  const dialog = byId<HTMLDialogElement>(shell, id)
  if (!dialog || dialog.open) return
  for (const line of dialog.querySelectorAll(`.${NEWS}`)) line.textContent = ''
  const closeByPress = (event: MouseEvent) => {
    const isCloseButton = event.target === dialog.querySelector('header > button')
    if (isCloseButton || isOnBackdrop(dialog, event)) leave()
  }
  const closeLayer = openDialog(dialog, () => leave(), shell.doc)
  const leave = () => {
    dialog.removeEventListener('click', closeByPress)
    closeLayer()
  }
  dialog.addEventListener('click', closeByPress)
}

function downloadButtons(shell: Shell) {
  const ids = ['scene', 'general-render', 'ceiling-render', 'detail-render']
  const buttons = ids.map((id) => byId(shell, `download-${id}`)).filter((button) => button !== null)
  for (const button of buttons) {
    button.hidden = false
    button.classList.remove('is-hidden')
    button.classList.add('secondary-button') // One of them stood in the scene's bar, with another look.
  }
  return [el('div', { className: 'editor-downloads' }, ...buttons)]
}

/** The event makes the page ask what the client has chosen meanwhile. */
export function openPresentation(shell: Shell) {
  showDialog(shell, 'editor-presentation')
  shell.doc.dispatchEvent(new CustomEvent('presentation-opened'))
}

// ---- The projects of this estimate ----

export function openProjects(shell: Shell) {
  const dialog = byId(shell, 'editor-project')
  if (dialog) dialog.dataset.mode = 'open'
  showDialog(shell, 'editor-project')
  press(shell, 'load-projects')
}

/** The dialog still shows the page's last message, which must not read like the answer to a save. */
export function openSaving(shell: Shell) {
  showDialog(shell, 'editor-project')
  shell.doc.dispatchEvent(new CustomEvent('saving-opened'))
  const button = byId(shell, 'save-project')
  button?.focus({ preventScroll: true })
  button?.scrollIntoView({ block: 'center' }) // What comes of it is said right below.
}

// ---- A copy under another name ----

function copyForm() {
  const name = el('input', { id: 'editor-copy-name', maxLength: MAX_NAME_LETTERS })
  const saveButton = el(
    'button',
    { type: 'button', id: 'editor-copy-save', className: 'ui-btn ui-btn--primary' },
    TEXT.saveCopy,
  )
  name.addEventListener('keydown', ({ key, isComposing }) => {
    if (key === 'Enter' && !isComposing) saveButton.click()
  })
  saveButton.addEventListener('click', () => {
    const detail = { name: name.value }
    saveButton.dispatchEvent(new CustomEvent('save-project-as', { bubbles: true, detail }))
  })
  const status = el('p', { id: 'editor-copy-status', className: 'estimate-error', role: 'alert' })
  const field = el('label', { className: 'estimate-field' }, el('span', {}, TEXT.copyName), name)
  return [field, el('p', { className: 'hint' }, TEXT.copyNote), saveButton, status]
}

export function openCopying(shell: Shell) {
  const status = byId(shell, 'editor-copy-status')
  if (status) status.textContent = ''
  const name = byId<HTMLInputElement>(shell, 'editor-copy-name')
  const project = byId<HTMLInputElement>(shell, 'project-name')?.value ?? ''
  showDialog(shell, 'editor-copy')
  if (!name) return
  // The end tells the copy from the project, so a long name gives way.
  name.value = project.slice(0, MAX_NAME_LETTERS - TEXT.copySuffix.length) + TEXT.copySuffix
  name.focus()
  name.select()
}
