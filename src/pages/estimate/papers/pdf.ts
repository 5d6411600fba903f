// Hands the estimate over as a PDF that is made on the device, without the service.

import { byId, el } from '../../../widgets/dom.ts'
import { messageOf } from '../../../widgets/failures.ts'
import { openDraft, state } from '../state.ts'
import { setSaveStatus } from '../status-lines.ts'
import { buildLocalPdfContainer } from './pdf-document.ts'
import { shrinkPhotos } from './pdf-photos.ts'

/** File systems count bytes, and a Cyrillic letter takes two; 255 is the limit of most. */
const MAX_NAME_BYTES = 200

const TEXT = {
  unavailable: 'PDF недоступен в этой сборке.',
  preparing: 'Готовлю PDF на телефоне…',
  shared: 'PDF сохранён на телефоне и открыто меню «Поделиться».',
  downloaded: 'PDF скачан (обычной загрузкой браузера: нативная оболочка приложения недоступна).',
  ready: 'PDF готов.',
  failed: (reason: string) => `Не удалось создать PDF: ${reason}`,
  button: { busy: 'Готовлю PDF…', idle: 'PDF без сети →' },
}

/** Never rejects: every outcome is told beside the button and on the save-status line. */
export async function generateLocalPdf(): Promise<void> {
  const button = byId<HTMLButtonElement>('local-pdf-button')
  const report = (text: string) => {
    noticeAfter(button).textContent = text
    setSaveStatus(text)
  }
  const share = window.KORVANT_GENERATE_AND_SHARE_PDF
  if (!share) return report(TEXT.unavailable)
  if (button.disabled) return // a second tap came while the first one was still saving
  button.disabled = true
  button.textContent = TEXT.button.busy
  let container: HTMLElement | undefined
  try {
    report(TEXT.preparing)
    // The document and its name are made before the first wait: another estimate may be opened meanwhile.
    container = buildLocalPdfContainer()
    const filename = pdfFileName(openDraft().customer.name, state.id ?? '')
    await shrinkPhotos(container)
    const { shared, downloaded } = await share({ container, filename, onProgress: report })
    report(shared ? TEXT.shared : downloaded ? TEXT.downloaded : TEXT.ready)
  } catch (error) {
    report(TEXT.failed(messageOf(error)))
  } finally {
    container?.remove()
    button.disabled = false
    button.textContent = TEXT.button.idle
  }
}

function noticeAfter(button: HTMLElement): HTMLElement {
  const known = document.getElementById('local-pdf-status')
  if (known) return known
  const notice = el('p', { id: 'local-pdf-status', className: 'hint', role: 'status' })
  button.after(notice)
  return notice
}

export function pdfFileName(customer: string, id: string): string {
  const slug = (customer || 'bez-nazvaniya').replace(/[^A-Za-zа-яА-ЯёЁ0-9]+/g, '-')
  const sizeOf = (text: string) => new TextEncoder().encode(text).length
  const nameWith = (letters: string) => `smeta-${letters}-${id}.pdf`
  let letters = slug
  while (letters && sizeOf(nameWith(letters)) > MAX_NAME_BYTES) letters = letters.slice(0, -1)
  return nameWith(letters)
}
