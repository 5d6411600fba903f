// What this page or browser has and the service lacks: of the open estimate or, over the order list, of all.

import { operations } from './operations.ts'
import { countUnstored } from './rooms/media/unstored-files.ts'
import { missingPhotos } from './rooms/media/upload-queue.ts'
import { idsOfLeftInput } from './saving/copies.ts'
import { isOnWeb } from './session.ts'

const TEXT = {
  input: (names: string[]) =>
    `На этом устройстве остался несохранённый черновик: ${names.join(', ')}. Откройте смету, чтобы восстановить его.`,
  photos: (count: number, refused: number, names: string[]) =>
    `Фото ещё не на сервере: ${count}${refused > 0 ? `, из них не принято: ${refused}` : ''}${names.length > 0 ? ` (${names.join(', ')})` : ''}.`,
  unstored: (count: number) => `Ещё не сохранено на телефоне файлов: ${count}.`,
  unnamed: 'Без названия',
}

export function onlyHere({ ofAll }: { ofAll: boolean }) {
  const { photos, failed, isSending, estimateIds } = missingPhotos({ ofAll })
  const unstored = countUnstored({ ofAll })
  // The phone's store knows of input whose copy was only forgotten.
  const left = ofAll && isOnWeb() ? namesOf(idsOfLeftInput()) : []
  return {
    isSending,
    hasInput: left.length > 0,
    hasUnstored: unstored > 0,
    attachments: { photos, uploaded: 0, failed },
    sentences: [
      left.length > 0 ? TEXT.input(left) : '',
      photos > 0 ? TEXT.photos(photos, failed, ofAll ? namesOf(estimateIds) : []) : '',
      unstored > 0 ? TEXT.unstored(unstored) : '',
    ],
  }
}

const namesOf = (ids: ReadonlySet<string | null>) =>
  operations
    .ordersCache()
    .filter(({ id }) => ids.has(id))
    .map(({ customer }) => customer.name?.trim() || TEXT.unnamed)
