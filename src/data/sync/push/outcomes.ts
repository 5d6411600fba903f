// What an answer of the service means for the delivery it answers. A pure table: the first rule that
// fits decides.

import type { ConflictKind, OutboxOperation } from '../../phone-store/types.ts'
import { integerOrNull, type ServerEstimate } from '../server-document.ts'
import type { SyncPassResult } from '../types.ts'
import { PASS } from './messages.ts'

/**
 * Turns a status and a body into what becomes of the row: completed, failed, in conflict, or put
 * back to wait. The answer need not come from sending that row: lookBefore may pass on the one to
 * its own look, or make one up. The rules are tried from the top, so moving one changes what the
 * later ones get to see. The two waiting actions carry a stop, which pushEstimate uses to end the
 * estimate's turn or, behind a photo, to remember the trouble.
 */
export interface Answer {
  /** -1: refused on the phone, before any request. */
  status: number
  data: { error?: unknown; code?: unknown; estimate?: unknown; deleted?: unknown }
}

/** With a stop, the estimate's other rows wait for a later pass. */
export type Outcome =
  | { action: 'complete' }
  | { action: 'fail'; status: number; message: string }
  | { action: 'conflict'; kind: ConflictKind; message: string }
  | { action: 'retry' | 'newKey'; status: number; message: string; stop: SyncPassResult }

const TEXT = {
  noRevision: 'Сервер не подтвердил ревизию. Повторим отправку.',
  signIn: 'Нужен вход для отправки.',
  photosOfDeleted:
    'Смета удалена на сервере, а на телефоне есть неотправленные фото. Сохраните свою работу отдельной сметой или согласитесь с удалением.',
  photoIdReused: 'На сервере уже есть другое фото с этим id. Фото оставлено на телефоне.',
  keyReused: 'Сервер отклонил повтор операции с другим содержимым. Сохраните смету ещё раз.',
  deletedOnServer:
    'Смета удалена на сервере. Ваша версия сохранена на телефоне; восстановление появится позже.',
  deleteRejected: 'Смета изменена на сервере — удаление не выполнено. Обе версии сохранены.',
  changedOnServer:
    'Смета изменена на сервере. Обе версии сохранены; отправка этой сметы остановлена.',
  status: (status: number) => `Сервер ответил HTTP ${status}.`,
  forbidden: (reason: string) =>
    `Нет доступа к компании: ${reason} Изменения сохранены и уйдут, когда доступ вернётся.`,
}

export function outcomeOf(op: OutboxOperation, { status, data }: Answer): Outcome {
  const { code } = data
  const text = typeof data.error === 'string' ? data.error : TEXT.status(status)
  const isPhoto = op.startsWith('photo.')
  const isDone = status === 200 || status === 201

  // Success counts only with a whole-number revision: a 201 with an empty body and a 200 with
  // revision 2.5 both lead to another try. Deletions are exempt.
  if (isDone && !op.endsWith('.delete') && revisionIn(data) === null)
    return { action: 'retry', status, message: TEXT.noRevision, stop: PASS.unconfirmed }
  // A deletion answered with 404 has reached its goal, since the thing is gone already.
  if (isDone || (status === 404 && op.endsWith('.delete'))) return { action: 'complete' }
  if (status === -1) return { action: 'fail', status: 0, message: text }
  if (status === 401) return { action: 'retry', status, message: TEXT.signIn, stop: PASS.signIn }
  // The new key lets the next attempt carry newer contents; under the old one they could be
  // refused as a reused key.
  if (status === 403) {
    const stop: SyncPassResult = { kind: 'forbidden', message: TEXT.forbidden(text) }
    return { action: 'newKey', status, message: text, stop }
  }
  // Status 0 stands for no answer at all; lookBefore uses it when the feed could not be read.
  if (status === 429 || status === 408 || status === 0 || status >= 500)
    return { action: 'retry', status, message: text, stop: PASS.busy }
  // Has to come before the photo rule, or an upload into a deleted estimate would just fail and
  // nobody would be asked.
  if (status === 409 && code === 'estimate_deleted') {
    const message = isPhoto ? TEXT.photosOfDeleted : TEXT.deletedOnServer
    return { action: 'conflict', kind: 'deleted_on_server', message }
  }
  // No photo gets past this point, so its 409 never becomes a revision conflict.
  if (isPhoto) {
    const message = code === 'photo_id_reused' ? TEXT.photoIdReused : text
    return { action: 'fail', status, message }
  }
  if (status !== 409) return { action: 'fail', status, message: text }
  if (code === 'idempotency_key_reused') return { action: 'fail', status, message: TEXT.keyReused }
  return op === 'estimate.delete'
    ? { action: 'conflict', kind: 'delete_rejected', message: TEXT.deleteRejected }
    : { action: 'conflict', kind: 'revision', message: TEXT.changedOnServer }
}

export function revisionIn({ estimate }: Answer['data']): number | null {
  return integerOrNull((estimate as ServerEstimate | null | undefined)?.revision)
}
