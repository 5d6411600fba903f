// What the photos on the service and those on the phone have in common on the screen.

import { el } from '../../../../widgets/dom.ts'
import { actionButton, setText } from '../../../../widgets/parts.ts'

const TEXT = {
  remove: 'Удалить фото',
  retry: 'Повторить',
  dismiss: 'Убрать',
}

/** The button in a photo's corner. */
export function removeButton(remove: () => void): HTMLButtonElement {
  return el(
    'button',
    {
      type: 'button',
      className: 'estimate-photo-remove',
      title: TEXT.remove,
      ariaLabel: TEXT.remove,
      onclick: remove,
    },
    el('span', {}, '✕'),
  )
}

/** A file that is not stored yet, with its name and how it stands; a failed one offers two ways on. */
export function createFileRow(name: string, act: { retry(): void; dismiss(): void }) {
  const statusText = el('span', { className: 'estimate-photo-queue-status' })
  const retryButton = actionButton(TEXT.retry, 'text-button')
  const dismissButton = actionButton(TEXT.dismiss, 'text-button')
  retryButton.addEventListener('click', act.retry)
  dismissButton.addEventListener('click', act.dismiss)
  const element = el(
    'div',
    {},
    el('span', { className: 'estimate-photo-queue-name' }, name),
    statusText,
    retryButton,
    dismissButton,
  )
  const show = (status: 'queued' | 'uploading' | 'error', text: string) => {
    element.className = `estimate-photo-queue-item is-${status}`
    setText(statusText, text)
    retryButton.hidden = dismissButton.hidden = status !== 'error'
  }
  return { element, show }
}
