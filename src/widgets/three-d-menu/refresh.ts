// Brings everything that the menu shows of the page level with it, and follows the page's status lines.

import { formatQuantity } from '../../core/estimate-calculation/index.ts'
import { $ } from '../dom.ts'
import { byId, type Shell } from './shell.ts'
import type { CaptureProgress } from './types.ts'

const TEXT = {
  unnamed: 'Помещение',
  back: (name: string) => `Вернуться в ${name}`,
  room: '3D-помещение',
  area: (squareMetres: number) =>
    `${formatQuantity(squareMetres, 1).replace('.', ',')} м² · 3D-помещение`,
  walk: (done: number, total: number) => `Проход камерой: ${done} из ${total}`,
  begunWalk: 'Незавершённый проход камерой',
}

const STATUS_LINES = [
  'project-photo-status',
  'project-status',
  'reference-point-status',
  'object-status',
]

export function refresh(shell: Shell) {
  const { revision = null, dirty = false, available = false, ...room } = shell.getState()
  const { roomName, area } = room
  const name = roomName || TEXT.unnamed
  setText($('.three-d-header h1', shell.doc), name)
  const backLink = byId(shell, 'back-to-visualizer')
  setText(backLink, '‹')
  if (backLink) backLink.ariaLabel = TEXT.back(name)
  const hasArea = typeof area === 'number' && Number.isFinite(area)
  setText($('.editor-room-area', shell.doc), hasArea ? TEXT.area(area) : TEXT.room)
  for (const id of ['editor-presentation-button', 'editor-copy-save']) {
    const button = byId<HTMLButtonElement>(shell, id)
    if (button) button.disabled = !available
  }
  const presentation = byId(shell, 'editor-presentation-button')
  if (presentation) presentation.dataset.ready = String(!dirty && isReleased(shell, revision))
  markView(shell)
  showCapture(shell)
}

/** Whether the client's link shows just what is open here. */
function isReleased(shell: Shell, revision: number | null): boolean {
  const link = byId(shell, 'viewer-release-link')
  if (!link || link.hidden || link.classList.contains('is-hidden') || revision === null)
    return false
  return Boolean(link.dataset.sourceRevision) && Number(link.dataset.sourceRevision) === revision
}

function markView(shell: Shell) {
  const isWalking = byId(shell, 'walk-view')?.ariaPressed === 'true'
  const orbitView = shell.view === 'ceiling' ? 'ceiling-view' : 'reset-camera'
  const current = isWalking ? 'walk-view' : orbitView
  for (const id of ['walk-view', 'ceiling-view', 'reset-camera']) {
    const button = byId(shell, id)
    if (button) button.ariaPressed = String(id === current)
  }
}

function showCapture(shell: Shell) {
  const { capture, canCapture } = shell
  const card = $('.editor-capture-card', shell.doc)
  if (!card) return
  card.hidden = !capture || capture.finished === true
  if (capture) setText($('p', card), captureText(capture))
  for (const button of card.querySelectorAll('button')) button.disabled = !canCapture
}

const captureText = ({ done, total }: CaptureProgress) =>
  Number.isInteger(done) && Number.isInteger(total) && Number(total) > 0
    ? TEXT.walk(Number(done), Number(total))
    : TEXT.begunWalk

/** Writes only what differs: whatever the page says refreshes the whole menu. */
function setText(element: Element | null, text: string) {
  if (element && element.textContent !== text) element.textContent = text
}

// ---- What the page says ----

/** Call the answer to stop. */
export function followPage(shell: Shell): () => void {
  const observer = new MutationObserver((changes) => {
    for (const { target } of changes) mirrorStatus(shell, target)
    refresh(shell)
  })
  const texts = { childList: true, characterData: true, subtree: true }
  for (const id of [...STATUS_LINES, 'three-d-summary']) {
    const element = byId(shell, id)
    if (element) observer.observe(element, texts)
  }
  const link = byId(shell, 'viewer-release-link')
  if (link) observer.observe(link, { ...texts, attributes: true })
  return () => observer.disconnect()
}

/**
 * The lines stand in tabs and dialogs that may be closed, so the last word also floats over the drawer, and
 * stands at the foot of the dialog that covers it.
 */
function mirrorStatus(shell: Shell, target: Node) {
  const lines = STATUS_LINES.map((id) => byId(shell, id))
  const line = lines.find((element) => element?.contains(target))
  if (!line) return
  const mirrors = '.editor-status, .editor-dialog-status'
  const ariaLive = isHeard(line) ? 'off' : 'polite' // The line itself is read aloud already.
  const isLastingSaid = lines.some((other) => other?.dataset.kind === 'lasting')
  for (const mirror of shell.doc.querySelectorAll<HTMLElement>(mirrors)) {
    // Lasting words end with the next words, not when others are taken back.
    if (isLastingSaid && mirror.dataset.kind === 'lasting' && !line.textContent) continue
    mirror.ariaLive = ariaLive
    mirror.textContent = line.textContent
    mirror.dataset.kind = line.dataset.kind ?? ''
    mirror.classList.remove('is-seen')
    // The fading starts anew, so that new words stay as long as the first ones.
    for (const fading of mirror.getAnimations()) {
      fading.cancel()
      fading.play()
    }
  }
}

/** Empties a line that has faded: its words would come back each time the drawer does, as after a walk. */
export function forgetWhatFaded(line: HTMLElement) {
  const forget = () => {
    if (line.checkVisibility({ visibilityProperty: true })) return
    if (line.dataset.kind === 'lasting') putAway(line)
    else line.textContent = ''
  }
  line.addEventListener('animationend', forget)
  line.addEventListener('animationcancel', forget) // The drawer may go before the words have faded.
}

/**
 * A refusal may have come a moment ago, to somebody who is turning the room: it stays until it can be read. Lasting
 * words make way only for the open drawer.
 */
export function putAway(line: HTMLElement) {
  if (line.dataset.kind) line.classList.add('is-seen')
  else line.textContent = ''
}

/** The line itself is read aloud where its tab or dialog is open and no other dialog covers it. */
const isHeard = (line: HTMLElement) =>
  line.checkVisibility() && line.closest('dialog') === $('dialog[open]', line.ownerDocument)
