// What this page or browser has and the service lacks. Within an order that is what was added to it here. Over the
// order list it is only what the list leads to, by a card or by "+ Новый замер": nobody there can mend the rest.

import type { EstimateListRow } from '../../data/data-source/contract.ts'
import { newEstimateId } from '../../data/ids.ts'
import { operations } from './operations.ts'
import { type FileHome, isHomeOpen, phoneEstimateIdOf } from './rooms/media/file-home.ts'
import { homesOfUnstored } from './rooms/media/unstored-files.ts'
import { missingPhotos } from './rooms/media/upload-queue.ts'
import type { CopyOfEstimate } from './saving/copies.ts'
import { isDraftMeaningful } from './saving/recovery.ts'
import { state } from './state.ts'

const TEXT = {
  photos: (count: number, refused: number) =>
    `Фото ещё не на сервере: ${count}${refused > 0 ? `, из них не принято: ${refused}` : ''}.`,
  unstored: (count: number) => `Ещё не сохранено на телефоне файлов: ${count}.`,
  inList: (names: string[], failed: number) =>
    `Ещё не всё отправлено с этого устройства${names.length > 0 ? `: ${names.join(', ')}` : ''}${failed > 0 ? `; не удалось сохранить файлов: ${failed}` : ''}.`,
  unnamed: 'Без названия',
  newOrder: (name: string) => `${name} (в «+ Новый замер»)`,
}

export function onlyInOrder() {
  const { photos, unstored, ...signs } = filesOnlyHere(isHomeOpen)
  const sentences = [
    photos.length > 0 ? TEXT.photos(photos.length, signs.attachments.failed) : '',
    unstored.length > 0 ? TEXT.unstored(unstored.length) : '',
  ]
  return { ...signs, hasInput: state.hasUnsaved, sentences }
}

/** `copies`: of input that no store has. */
export function onlyInList(copies: readonly CopyOfEstimate[]) {
  const orders = operations.ordersCache()
  const isAwaited = orders.length === 0 // The list is yet to come: it may lead to any order.
  const input = copies
    .filter(({ id }) => id === null || isAwaited || orders.some((order) => order.id === id))
    .map(asOrder)
  const hasPlace = (home: FileHome) =>
    isAwaited || isHomeOpen(home) || [...input, ...orders].some((order) => isFrom(order, home))
  const { photos, unstored, ...signs } = filesOnlyHere(hasPlace)
  const files = [...photos, ...unstored]
  const withFiles = orders.filter((order) => files.some((home) => isFrom(order, home)))
  // Each order is named as on its card, whatever was typed in it since.
  const waiting = [...input, ...withFiles].map(
    (order) => orders.find(({ id }) => id === order.id) ?? order,
  )
  const names = new Set(waiting.map(({ customer }) => nameOf(customer)))
  // What is being typed may have no safety copy yet.
  const hasInput = input.length > 0 || (state.hasUnsaved && isDraftMeaningful(state.draft))
  const failed = signs.attachments.failed + unstored.length
  const sentences = hasInput || files.length > 0 ? [TEXT.inList([...names], failed)] : []
  return { ...signs, hasInput, sentences }
}

/** A copy as a row of the order list. A new estimate is known by the id that it will get. */
function asOrder({ id, copy: { draft, input } }: CopyOfEstimate): EstimateListRow {
  if (id !== null) return { ...draft, id }
  const customer = { name: TEXT.newOrder(nameOf(draft.customer)) }
  return { ...draft, id: newEstimateId(input?.document ?? ''), customer }
}

const nameOf = ({ name }: EstimateListRow['customer']) => name?.trim() || TEXT.unnamed

const isFrom = ({ id, rooms = [] }: EstimateListRow, home: FileHome) =>
  id === phoneEstimateIdOf(home) && rooms.some((room) => room.id === home.roomId)

function filesOnlyHere(isCounted: (home: FileHome) => boolean) {
  const { photos, failed, isSending } = missingPhotos(isCounted)
  const unstored = homesOfUnstored().filter(isCounted)
  const attachments = { photos: photos.length, uploaded: 0, failed }
  return { photos, unstored, isSending, hasUnstored: unstored.length > 0, attachments }
}
