// The line under the main button, and the ground that covers the room while it can't be shown.

import { byId } from '../../widgets/dom.ts'
import { state } from './state.ts'

const TEXT = { wrongLink: 'Проверьте ссылку или попросите новую у менеджера.' }

type StatusKind = '' | 'error' | 'saved'

/** Each new line also takes the mark from a control whose change was refused. */
export function setStatus(text: string, kind: StatusKind = '') {
  const line = byId('status')
  // Screen readers speak each new text: the steps of a slider, which all say the same, are spoken once.
  if (kind === 'error' || line.textContent !== text) line.textContent = text
  line.className = kind
  for (const control of document.querySelectorAll('.is-refused'))
    control.classList.remove('is-refused')
}

export interface FailureOptions {
  /** False: the same link will never open the room. */
  mayRetry?: boolean
  isLinkWrong?: boolean
}

export function fail(text: string, { mayRetry = true, isLinkWrong = false }: FailureOptions = {}) {
  const loading = byId('loading')
  loading.textContent = text
  loading.classList.add('is-failed')
  loading.hidden = false
  byId('viewer-retry').hidden = !mayRetry || isLinkWrong
  // The header still says that the room is coming.
  if (!state.room) byId('room-info').textContent = isLinkWrong ? TEXT.wrongLink : ''
  state.page.bridge?.failed?.()
}

export function showRoom() {
  byId('loading').hidden = true
  byId('viewer-retry').hidden = true
}
