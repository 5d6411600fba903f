// The photos that were taken in the estimate's room, and their way into its 3D project.

import type { ThreeDProject } from '../../../core/three-d-project/types.ts'
import { isLinked } from '../facts.ts'
import { PROJECTS, requestChange } from '../service.ts'
import { state } from '../state.ts'
import { onUpdatedVersion } from './estimate-link.ts'
import { asked, isOpen } from './questions.ts'
import { isDirty } from './record.ts'
import { change, onVersion } from './versions.ts'

const TEXT = {
  otherProject: 'Проект изменился. Откройте нужное помещение.',
  otherRoom: 'Откройте нужное помещение из сметы: проход камеры привязан к его замеру.',
  noImport: 'Обновите сервер для импорта кадров прохода. Фото сохранены в смете.',
  notImported:
    'Не удалось получить кадры прохода. Они сохранены в смете; повторите анализ после восстановления сети.',
}

/** Throws unless the page was opened from the room that the open project was made of. */
export function assertCaptureRoom() {
  const { source } = state.stored
  const wanted = state.page.bridge?.source
  if (!source || source.estimateId !== wanted?.estimateId || source.roomId !== wanted.roomId)
    throw new Error(TEXT.otherRoom)
}

/**
 * Brings photos that were taken since the project was made. Nobody has asked for them: a refusal is no news, and
 * unsaved edits are left in peace.
 */
export async function takeNewPhotos(): Promise<void> {
  const { id, sourceState } = state.stored
  if (!id || !isLinked() || isDirty() || sourceState?.status === 'missing') return
  await askForPhotos(id).catch(() => {})
}

/** Brings the estimate's photos into the project. Throws a sentence for the employee; unsaved edits stay. */
export async function importWalkPhotos(): Promise<void> {
  const { id } = state.stored
  if (!id || !isLinked()) return
  assertCaptureRoom()
  const question = asked()
  await state.page.bridge?.syncPhotos?.()
  if (!isOpen(question) || !(await askForPhotos(id, onUpdatedVersion)))
    throw new Error(TEXT.otherProject)
}

const askForPhotos = (id: string, send = onVersion) =>
  change(
    () =>
      send(async (expectedRevision) => {
        const path = `${PROJECTS}/${id}/photos-from-estimate`
        const options = { method: 'POST', body: { expectedRevision }, about: id }
        const answer = await requestChange<{ project: ThreeDProject }>(path, options)
        if (answer.status === 404) throw new Error(TEXT.noImport)
        // The photos are safe in the estimate, whatever has become of the connection.
        return answer.status === 0 ? { ...answer, data: { error: TEXT.notImported } } : answer
      }),
    TEXT.notImported,
  )
