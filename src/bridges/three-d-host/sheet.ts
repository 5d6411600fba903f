// The printed sheet of a 3D project, over everything: first a line that it is on its way, then the sheet,
// which goes on as a PDF, or the reason why there is none.

import { el } from '../../widgets/dom.ts'
import { coverPage } from '../../widgets/layer.ts'
import type { ProjectSheetView } from './types.ts'

const TEXT = {
  sheet: 'Лист проекта',
  back: '← Назад',
  share: 'Поделиться PDF',
  sharing: 'Готовлю PDF…',
  again: 'Не удалось — ещё раз',
  preparing: 'Подготавливаем лист проекта…',
  backToEditor: 'Назад к 3D',
}
const MAX_NAME_LETTERS = 60

/** The sheet has a button of its own for browsers; here the bar above it does that. */
const WITHOUT_BUTTON = '<style>.print { display: none !important }</style></head>'

/** `isWanted`: whether there is an editor that could have asked for a sheet. */
export function createProjectSheet(isWanted: () => boolean) {
  let requests = 0
  let overlay: HTMLElement | null = null
  let uncover = () => {}

  const close = () => {
    requests += 1
    overlay = null
    uncover()
    uncover = () => {}
  }

  const show = (view: ProjectSheetView): number | undefined => {
    if (!isWanted()) return undefined
    if (view.loading) close()
    // The answer belongs to a sheet that was closed, or asked for anew.
    else if (!overlay || view.requestId !== requests) return undefined
    if (!overlay) {
      overlay = el('section', { className: 'three-d-sheet', role: 'dialog', ariaLabel: TEXT.sheet })
      uncover = coverPage(overlay, close)
    }
    overlay.replaceChildren(...contentOf(view, close))
    overlay.focus()
    return requests
  }

  return { show, close, isOpen: () => overlay !== null }
}

function contentOf(view: ProjectSheetView, close: () => void) {
  const title = view.title || TEXT.sheet
  const body = el('div', { dataset: { sheetBody: '' } })
  const shareButton = el(
    'button',
    { type: 'button', className: 'text-button', hidden: true, dataset: { sheetShare: '' } },
    TEXT.share,
  )
  if (view.html) {
    const frame = sheetFrame(view.html)
    shareButton.hidden = typeof window.KORVANT_GENERATE_AND_SHARE_PDF !== 'function'
    shareButton.addEventListener('click', () => void sharePdf(frame, title, shareButton))
    body.append(frame)
  } else body.append(...messageOf(view, close))
  const bar = el(
    'header',
    {},
    closeButton(TEXT.back, 'text-button', close),
    el('span', { dataset: { sheetTitle: '' } }, title),
    shareButton,
  )
  return [bar, body]
}

/** Names typed by people stand in the sheet: no script of it may run beside the employee's session. */
function sheetFrame(html: string) {
  const frame = el('iframe', {
    title: TEXT.sheet,
    srcdoc: html.replace(/<\/head>/i, WITHOUT_BUTTON),
  })
  frame.sandbox.add('allow-same-origin')
  return frame
}

function messageOf({ error, loading }: ProjectSheetView, close: () => void) {
  if (error)
    return [
      el('p', { role: 'alert' }, error),
      closeButton(TEXT.backToEditor, 'secondary-button', close),
    ]
  return [el('p', { role: 'status' }, loading ? TEXT.preparing : '')]
}

function closeButton(text: string, className: string, close: () => void) {
  const button = el('button', { type: 'button', className }, text)
  button.addEventListener('click', close)
  return button
}

async function sharePdf(frame: HTMLIFrameElement, title: string, button: HTMLButtonElement) {
  const container = frame.contentDocument?.body
  if (!container) return
  button.disabled = true
  button.textContent = TEXT.sharing
  // Laid out for a phone, the sheet would fill several pages with large letters.
  frame.classList.add('is-on-paper')
  try {
    await window.KORVANT_GENERATE_AND_SHARE_PDF?.({ container, filename: pdfNameOf(title) })
    button.textContent = TEXT.share
  } catch (error) {
    console.warn('[korvant] project sheet pdf', error)
    button.textContent = TEXT.again
  } finally {
    frame.classList.remove('is-on-paper')
    button.disabled = false
  }
}

function pdfNameOf(title: string): string {
  const name = title.replace(/[^\p{L}\p{N} _-]/gu, '').trim()
  return `${Array.from(name).slice(0, MAX_NAME_LETTERS).join('') || TEXT.sheet}.pdf`
}
