// Asks the service for a room's 3D project. The service makes it of the room as it has it stored, so the
// phone first proves that this is the very measurement on the employee's screen.

import type { ThreeDProject } from '../../core/three-d-project/types.ts'
import type { NetworkSession } from '../../data/network-session/types.ts'
import type { PhoneDataSource } from '../../data/phone-store/types.ts'
import type { SyncFacade, SyncStatus } from '../../data/sync/types.ts'

const PATH = '/api/admin/three-d-projects/from-estimate'

const TEXT = {
  signIn: 'Войдите сотрудником перед открытием 3D.',
  onlyHere: 'Смета только на телефоне. Сначала явно отправьте её из раздела подключения.',
  notConfirmed: 'Нет подтверждения сервера. Проверьте сеть и вход.',
  oldService:
    'Сервер ещё не обновлён для мобильного 3D. Смета сохранена; обновите сервер перед открытием проекта.',
  changedWhileSending: 'Замер изменился во время отправки. Повторите открытие 3D.',
  notSynced: 'Смета ещё не синхронизирована или содержит конфликт. Сначала завершите обмен.',
  photosOnTheirWay: 'Дождитесь отправки и получения фото помещения.',
  refused: (status: number) => `Не удалось открыть 3D (HTTP ${status}).`,
  changed: 'Замер изменился. Сохраните его и повторите открытие 3D.',
}

interface Connection {
  networkSession?: Pick<NetworkSession, 'profile' | 'features' | 'send'> | undefined
  sync?: Pick<SyncFacade, 'check' | 'statusFor'> | undefined
}

export function createRoomProjectOpener(
  connection: Connection,
): PhoneDataSource['openRoomProject'] {
  return async ({ estimateId, roomId, unchanged = () => true }) => {
    const { networkSession: session, sync } = connection
    if (!session?.profile || !sync) throw new Error(TEXT.signIn)
    if ((await sync.statusFor(estimateId))?.state === 'local') throw new Error(TEXT.onlyHere)
    const { kind, message, incomplete = [estimateId] } = await sync.check(true)
    // Another estimate that did not come whole says nothing of this one.
    if (kind !== 'ok' && incomplete.includes(estimateId))
      throw new Error(message || TEXT.notConfirmed)
    if (session.features?.threeDMeasuredRevision !== 1) throw new Error(TEXT.oldService)
    const status = await sync.statusFor(estimateId)
    if (!unchanged()) throw new Error(TEXT.changedWhileSending)
    const expectedEstimateRevision = revisionOnService(status)
    const {
      ok,
      status: httpStatus,
      data,
    } = await session.send(PATH, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ estimateId, roomId, expectedEstimateRevision }),
    })
    if (!ok || !data.project) throw new Error(data.error || TEXT.refused(httpStatus))
    if (!unchanged()) throw new Error(TEXT.changed)
    return data.project as ThreeDProject
  }
}

/** The revision at which the service has the whole estimate: its document and every photo. */
function revisionOnService(status: SyncStatus | null): number {
  const revision = status?.serverRevision ?? null
  // A photo that was refused last counts as the estimate's own error until something else is sent: it is told below.
  const isPhotoRefused = status?.state === 'error' && status.detail === status.attachments.refusal
  if (!status || (status.state !== 'synced' && !isPhotoRefused) || !Number.isInteger(revision))
    throw new Error(status?.detail || TEXT.notSynced)
  const { photos, uploaded, failed, refusal } = status.attachments
  if (uploaded < photos || failed > 0)
    throw new Error([TEXT.photosOnTheirWay, refusal].filter(Boolean).join(' '))
  return revision as number
}
