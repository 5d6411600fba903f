// The estimate on paper: what was typed last is stored first, since print and PDF show what is stored.

import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import { MIN_EDGE_MM } from '../../../core/measurement-plan/index.ts'
import { byId } from '../../../widgets/dom.ts'
import { showNotice } from '../../../widgets/notices.ts'
import { typedSizes } from '../begun-forms.ts'
import { isRoomIncluded } from '../facts.ts'
import { parseLenMm } from '../numbers/lengths.ts'
import { numbersIn, orderNumbersIn } from '../numbers/places.ts'
import { faultAt } from '../numbers/typed.ts'
import { isServiceBehind } from '../saving/conflict.ts'
import { isSyncConflictOpen } from '../saving/conflict-host.ts'
import { hasPendingInput, saveAndSettle, whyNotSaved } from '../saving/saving.ts'
import { openNewerVersion } from '../saving/server-changes.ts'
import { openDraft, state } from '../state.ts'
import { setQuietStatus, setSaveStatus } from '../status-lines.ts'
import { generateLocalPdf } from './pdf.ts'

const TEXT = {
  markedNumber:
    'Отмеченное число не прочитано или не дописано, в печати его может не быть. Всё равно открыть печать?',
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
  if (id === null) return
  const isReady = readyToPrint === `${id} ${revision}` && !hasPendingInput()
  readyToPrint = ''
  if (isReady) return
  // Asked before there is a tab, which would cover the question.
  if (hasMarkedNumber() && !confirm(TEXT.markedNumber)) return event.preventDefault()
  // In a conflict the service prints the version that it holds, unless it was restored from a backup without the one
  // on the screen.
  if (conflict && !isServiceBehind()) return
  event.preventDefault()
  // The tab opens at once: after a request Safari would not take it for an answer to the press.
  const tab = window.open('', '_blank')
  void printSaved(byId<HTMLAnchorElement>('print-link').href, tab)
}

/** Whether any of the numbers that go on paper is marked. */
function hasMarkedNumber(): boolean {
  const draft = openDraft()
  const rooms = draft.rooms.filter(isRoomIncluded)
  const places = [...orderNumbersIn(draft), ...rooms.flatMap(numbersIn)]
  return places.some(faultAt) || rooms.some(hasRefusedSize)
}

/** A length that its room could not take is known to the card alone. */
function hasRefusedSize({ id }: EstimateRoom): boolean {
  const dom = state.roomDom.get(id)
  const typed = dom ? typedSizes(dom).filter(({ isHalfTyped }) => isHalfTyped) : []
  return typed.some(({ text }) => text.trim() && (parseLenMm(text) ?? 0) < MIN_EDGE_MM)
}

async function printSaved(address: string, tab: Window | null) {
  if (tab) tab.document.body.textContent = TEXT.savingForPrint
  if (hasPendingInput()) setQuietStatus(TEXT.savingForPrint)
  if (!(await saveAndSettle())) {
    tab?.close() // The tab would cover the reason.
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
