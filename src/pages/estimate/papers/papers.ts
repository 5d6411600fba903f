// The estimate on paper: what was typed last is stored first, since print and PDF show what is stored.

import { byId } from '../../../widgets/dom.ts'
import { showNotice } from '../../../widgets/notices.ts'
import { isServiceBehind } from '../saving/conflict.ts'
import { isSyncConflictOpen } from '../saving/conflict-host.ts'
import { hasPendingInput, saveAndSettle, whyNotSaved } from '../saving/saving.ts'
import { openNewerVersion } from '../saving/server-changes.ts'
import { state } from '../state.ts'
import { setQuietStatus, setSaveStatus } from '../status-lines.ts'
import { generateLocalPdf } from './pdf.ts'

const TEXT = {
  savingForPrint: 'Сохраняю перед печатью…',
  savingForPdf: 'Сохраняю перед PDF…',
  printConflict: 'Не удалось открыть печать: смета изменена в другой вкладке. Обновите страницу.',
  printNotSaved: 'Не удалось открыть печать: сохранение завершилось ошибкой, см. статус выше.',
  changed: 'Смета изменилась. Проверьте её и повторите.',
  printBlocked: 'Смета сохранена. Браузер не открыл вкладку печати — нажмите кнопку ещё раз.',
  pdfConflict: 'Не удалось сформировать PDF: смета изменена в другой вкладке.',
  pdfNotSaved: 'Не удалось сформировать PDF: сохранение завершилось ошибкой, см. статус выше.',
  pdfOfPhoneVersion:
    'У сметы конфликт с сервером. PDF будет по версии телефона и с пометкой об этом. Продолжить?',
}

/** The version that was ready when the browser refused the tab: pressed again, the link opens it. */
let readyToPrint = ''

export function saveBeforePrint(event: MouseEvent) {
  const { id, revision, conflict } = state
  // In a conflict the service prints the version that it holds, unless it was restored from a backup without the one
  // on the screen.
  if (id === null || (conflict && !isServiceBehind())) return
  const isReady = readyToPrint === `${id} ${revision}` && !hasPendingInput()
  readyToPrint = ''
  if (isReady) return
  event.preventDefault()
  // At once: after a request Safari would not take the tab for an answer to the press.
  const tab = window.open('', '_blank')
  void printSaved(byId<HTMLAnchorElement>('print-link').href, tab)
}

async function printSaved(address: string, tab: Window | null) {
  if (tab) tab.document.body.textContent = TEXT.savingForPrint
  if (hasPendingInput()) setQuietStatus(TEXT.savingForPrint)
  if (!(await saveAndSettle())) {
    tab?.close() // It lies over the reason.
    const reason = whyNotSaved().reason ? TEXT.printNotSaved : TEXT.changed
    showNotice(state.conflict ? TEXT.printConflict : reason)
    return
  }
  const newer = await openNewerVersion()
  if (newer) {
    tab?.close()
    setSaveStatus(newer)
    return
  }
  if (tab) {
    tab.opener = null
    tab.location.replace(address)
  } else {
    readyToPrint = `${state.id} ${state.revision}`
    setSaveStatus(TEXT.printBlocked)
  }
}

export async function saveBeforePdf() {
  if (state.id === null || state.conflict) return
  if (isSyncConflictOpen() && !confirm(TEXT.pdfOfPhoneVersion)) return
  if (hasPendingInput()) {
    setQuietStatus(TEXT.savingForPdf)
    if (!(await saveAndSettle())) {
      showNotice(state.conflict ? TEXT.pdfConflict : TEXT.pdfNotSaved)
      return
    }
  }
  await generateLocalPdf()
}
