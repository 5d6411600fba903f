// Gives the phone store's conflict panel its place on the page, and stores the last input before the
// employee's choice is carried out.

import { createLatest } from '../../../data/latest.ts'
import type { ConflictResolution } from '../../../data/sync/types.ts'
import { byId, el } from '../../../widgets/dom.ts'
import { openDialog } from '../../../widgets/layer.ts'
import { leaveDeletedEstimate } from '../deletion.ts'
import { loadEstimate } from '../documents.ts'
import { unreadOnceWhole } from '../numbers/typed.ts'
import { loadEstimatesList } from '../orders/list.ts'
import { isFileInTheMaking } from '../rooms/media/file-home.ts'
import { storeAllAgain } from '../rooms/media/unstored-files.ts'
import { finishVoiceNotes } from '../rooms/media/voice-notes.ts'
import { state } from '../state.ts'
import { setSaveStatus } from '../status-lines.ts'
import { keepUnreadNumbers, unreadNumbersOf } from './copies.ts'
import { hasPendingInput, holdSaves, saveAndSettle } from './saving.ts'

const TEXT = {
  deleted: 'Конфликт решён: смета удалена с телефона.',
  copied: 'Конфликт решён: ваша версия сохранена отдельной сметой.',
  resolved: 'Конфликт решён.',
  choice: 'Выбор версии',
  close: 'Закрыть',
  fileFirst: (name: string) =>
    `Файл «${name}» ещё не сохранён на телефоне: повторите сохранение или уберите его, затем выберите версию.`,
}

/** The estimate in whose place a conflict panel was found last. */
let inConflict: string | null = null
const latestPanel = createLatest()
/** Ends the wait of all saves, from the employee's choice until the chosen version is in the editor. */
let releaseSaves = () => {}

/** The phone's version of the open estimate differs from the service's; a PDF must say so. */
export const isSyncConflictOpen = () => state.id !== null && state.id === inConflict

export async function refreshConflictPanel(): Promise<void> {
  const { dataSource, id } = state
  if (!dataSource.mountConflictPanel) return
  const isNewest = latestPanel()
  const host = byId('estimate-workspace')
  if (id === null) {
    for (const panel of host.querySelectorAll('.estimate-conflict-panel')) panel.remove()
    return
  }
  const panel = await dataSource.mountConflictPanel({
    estimateId: id,
    host,
    async beforeResolve() {
      const isStored = await storeLastInput(id)
      if (isStored) releaseSaves = holdSaves()
      return isStored
    },
    onResolved: (result) => showResolved(id, result),
    afterChoice: () => releaseSaves(),
  })
  if (id !== state.id) panel?.remove()
  else if (isNewest()) inConflict = panel && id
}

/** A damaged order opens for nobody, so its versions are compared over the list. */
export async function settleConflict(estimateId: string) {
  const closeButton = el('button', { type: 'button', className: 'text-button' }, TEXT.close)
  const dialog = el('dialog', { className: 'ui-dialog', ariaLabel: TEXT.choice }, closeButton)
  const close = openDialog(dialog, () => close())
  closeButton.addEventListener('click', close)
  const panel = await state.dataSource.mountConflictPanel?.({
    estimateId,
    host: dialog,
    async onResolved() {
      close()
      await loadEstimatesList()
    },
  })
  if (panel) return
  close()
  await loadEstimatesList() // The conflict was settled meanwhile.
}

/** False keeps both versions as they are. */
async function storeLastInput(id: string): Promise<boolean> {
  if (state.id !== id) return false
  await finishVoiceNotes()
  const unstored = await storeAllAgain()
  if (unstored !== undefined) setSaveStatus(TEXT.fileFirst(unstored))
  // A photo that is being written belongs to this version too.
  if (unstored !== undefined || isFileInTheMaking()) return false
  if (!hasPendingInput()) return true
  const { editSeq } = state
  await saveAndSettle()
  // What was typed after the press would go with the version that the choice gives up.
  return state.id === id && !state.hasUnsaved && state.editSeq === editSeq
}

async function showResolved(
  id: string,
  { deleted, copyId }: Extract<ConflictResolution, { ok: true }>,
) {
  inConflict = null
  // A number that could not be read is marked by the id of its line or room, which the copy keeps.
  if (copyId) keepUnreadNumbers(copyId, state.id === id ? unreadOnceWhole() : unreadNumbersOf(id))
  if (state.id === id && !deleted) await loadEstimate(id, { isChosen: true })
  releaseSaves()
  // Whoever went on to another estimate meanwhile keeps it.
  if (state.id === id) {
    if (deleted) return leaveDeletedEstimate(TEXT.deleted)
    setSaveStatus(copyId ? TEXT.copied : TEXT.resolved)
  }
  await loadEstimatesList()
}
