// An estimate goes for good: it is deleted here, or was found deleted on the service.

import { byId } from '../../widgets/dom.ts'
import { goElsewhere } from './address.ts'
import { leaveForAnother, newEstimateDraft, openAsNew } from './documents.ts'
import { loadEstimatesList, ordersCache, removeOrder, renderOrderCards } from './orders/list.ts'
import { showSavedCount } from './orders/select.ts'
import { type KeptCopy, removeCopy } from './saving/copies.ts'
import { forgetInputOf, leftInput, writeLocalDraft } from './saving/recovery.ts'
import { showRecoveryBanner } from './saving/recovery-offer.ts'
import { cancelAutosave, scheduleSave, waitForSaveSettled } from './saving/saving.ts'
import { keepsDocument, openDraft, state } from './state.ts'
import { setSaveStatus } from './status-lines.ts'

const TEXT = {
  unnamed: 'Без названия',
  askToDelete: (name: string) => `Удалить смету «${name}» с телефона?`,
  askToDeleteEverywhere: (name: string) =>
    `Удалить смету «${name}» с телефона? Если она уже отправлена, её удаление тоже уйдёт на сервер. Если на сервере её успели изменить, удаление не выполнится и смета вернётся с отметкой о конфликте.`,
  deleted: 'Смета удалена с телефона.',
  deletionQueued: 'Смета удалена с телефона. Удаление ожидает отправки на сервер.',
  notDeleted: 'Не удалось удалить смету на телефоне.',
  deletedElsewhere: 'Смета удалена.',
  inputOfDeleted: (when: string) =>
    `Этой сметы больше нет: её удалили. На этом устройстве осталась копия от ${when}. Восстановить её как новую смету?`,
  goesOnAsNew: 'Ввод продолжен как новая смета, без фото и 3D-проектов.',
}

export async function deleteLocalEstimate() {
  const { id } = state
  const button = byId<HTMLButtonElement>('local-delete-button')
  if (id === null || button.disabled || !state.dataSource.deleteEstimate) return
  const name = openDraft().customer.name.trim() || TEXT.unnamed
  const question = state.dataSource.sync ? TEXT.askToDeleteEverywhere : TEXT.askToDelete
  if (!confirm(question(name))) return
  byId<HTMLDetailsElement>('estimate-actions-menu').open = false
  button.disabled = true
  try {
    await deleteEstimate(id)
  } catch (error) {
    keepAfterFailedDeletion(id, error instanceof Error ? error.message : '')
  } finally {
    button.disabled = false
  }
}

async function deleteEstimate(id: string) {
  cancelAutosave() // Unsaved edits go with the estimate.
  await waitForSaveSettled()
  if (state.id !== id) return
  const answer = await state.dataSource.deleteEstimate?.(id)
  if (!answer?.ok) {
    keepAfterFailedDeletion(id, answer?.data.error)
    return
  }
  forgetInputOf(id)
  removeOrder(id)
  if (state.id !== id) {
    renderOrderCards()
    showSavedCount(ordersCache().length)
    return
  }
  void leaveDeletedEstimate(answer.data.queued ? TEXT.deletionQueued : TEXT.deleted)
}

function keepAfterFailedDeletion(id: string, reason?: string) {
  if (state.id !== id) return
  if (state.hasUnsaved) scheduleSave() // The deletion has cancelled the autosave.
  setSaveStatus(reason || TEXT.notDeleted)
}

/** The employee goes on from the order list, which says what has become of the open estimate. */
export async function leaveDeletedEstimate(text: string) {
  goElsewhere()
  newEstimateDraft()
  window.KORVANT_ESTIMATE_MENU?.show('orders')
  setSaveStatus(text)
  await loadEstimatesList()
}

/** What was typed here into an estimate that somebody else has deleted may go on as a new one. */
export async function offerInputOfDeleted(id: string) {
  const isStillOpen = keepsDocument()
  const isOpen = state.id === id
  const [kept] = isOpen ? [writeLocalDraft()] : await leftInput(id)
  if (!kept || !isStillOpen()) return
  removeOrder(id)
  renderOrderCards()
  showRecoveryBanner(kept, {
    text: TEXT.inputOfDeleted,
    takeUp: () => void goOnAsNew(kept, isOpen),
    isDeletion: true,
    next: () =>
      void (isOpen ? leaveDeletedEstimate(TEXT.deletedElsewhere) : offerInputOfDeleted(id)),
  })
}

/** An open estimate goes on with its present content: typing has continued since the offer. */
async function goOnAsNew({ key, copy }: KeptCopy, isOpen: boolean) {
  if (isOpen) goElsewhere()
  else if (!(await leaveForAnother())) return
  if (isOpen) openAsNew(openDraft(), TEXT.goesOnAsNew)
  else openAsNew(copy.draft, TEXT.goesOnAsNew, copy.unread ?? [])
  writeLocalDraft()
  removeCopy(key)
}
