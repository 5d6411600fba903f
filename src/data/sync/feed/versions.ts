// What a change on the service does to the phone's copy. The employee's unsent work is never
// overwritten: it meets the service's version in a conflict.

import { opId } from '../../ids.ts'
import { selectRow, selectRows } from '../../phone-store/rows.ts'
import type { AttachmentRow, EstimateRow } from '../../phone-store/types.ts'
import { readRecord, timeText } from '../../phone-store/values.ts'
import {
  archiveLost,
  cancelRows,
  followPhotosOnly,
  followVersion,
  hasConflict,
  isLocalVersionSynced,
  queuePhotosAgain,
  recordConflict,
  refreshSyncState,
  roomIdsIn,
} from '../outbox/index.ts'
import {
  customerNameOf,
  integerOrNull,
  isSameWork,
  localDocFromServer,
  photoIdsOf,
  roomsOf,
  type ServerEstimate,
} from '../server-document.ts'
import { withdrawNeedless } from './needless-question.ts'
import type { Pass } from './pass.ts'

export type Change = {
  kind: 'upsert' | 'delete'
  revision: number | null
  version: ServerEstimate | null
  /** The change comes from the whole list, which says what exists now, also at a revision seen before. */
  isListed?: boolean
  /** The service was restored from a backup: its revisions no longer say which version is newer. */
  isFromBackup?: boolean
}
export type ChangeOutcome = 'stale' | 'applied' | 'conflict' | 'skip'

export const DELETED_WITH_UNSENT_WORK =
  'Смета удалена на сервере, а на телефоне есть неотправленные правки. Ваша версия сохранена.'
const FROM_BACKUP =
  'Сервер вернулся к более раннему состоянию, и его версия сметы отличается от версии на телефоне. Обе сохранены; выберите, какую оставить.'
const CHANGED_ON_BOTH_SIDES =
  'Смета изменена на сервере, а на телефоне есть свои правки. Обе версии сохранены; выберите, какую оставить.'

/** Inside the caller's transaction, on a row read there. */
export async function applyServerChange(
  pass: Pass,
  estimateId: string,
  row: EstimateRow | null,
  change: Change,
): Promise<ChangeOutcome> {
  const { kind, revision, version, isFromBackup = false } = change
  const isGone = row !== null && (await isGoneFromPhone(pass, row))
  if (row && !isFromBackup && isSeen(row, revision) && !(isGone && isBack(row, change)))
    return 'stale'
  if (kind === 'delete') return applyDeletion(pass, row, revision)
  if (!version) return 'skip'
  if (!row) return storeServerEstimate(pass, estimateId, null, version, revision)
  if (!isFromBackup && (await withdrawNeedless(pass, estimateId, version))) return 'applied'
  const isInConflict = await hasConflict(pass.db, estimateId)
  const isRevived = isGone && !isInConflict
  const isSame = !isInConflict && isSameWork(row.doc_json, version)
  // Without edits of its own the phone takes the whole version, also one that goes back to an earlier text.
  const hasEdits = !isLocalVersionSynced(row)
  const mayFollow = hasEdits && !isGone && !isInConflict && !isSame
  if (mayFollow && (await followPhotosOnly(pass.db, row.id, version))) return 'applied'
  if (!isRevived && !isSame && (isFromBackup || (await hasUnsentWork(pass, row, version)))) {
    // From here on the phone counts revisions as the service does now.
    if (isFromBackup)
      await pass.db.run('UPDATE estimates SET server_revision = ? WHERE id = ?', [revision, row.id])
    const message = isFromBackup ? FROM_BACKUP : CHANGED_ON_BOTH_SIDES
    await conflict(pass, row, { kind: 'revision', server: version, revision, message })
    return 'conflict'
  }
  // At revision 0 nobody knows whether the service lost it or withdrew the access: the phone's text goes into the
  // archive.
  if (isRevived && !isSame && row.server_revision === 0) {
    const { id: estimate_id, doc_json: docJson } = row
    const lost = { estimate_id, kind: 'revision', docJson, server_revision: 0 } as const
    await archiveLost(pass.db, lost, pass.now)
  }
  // An estimate that was deleted on the phone stays so while its deletion is still to be sent.
  const kept = { ...row, deleted_at: isGone ? null : row.deleted_at }
  if (row.deleted_at !== kept.deleted_at) {
    pass.changed.add(estimateId)
    // The removal of a photo may have been refused while the access was withdrawn: the photos are matched again.
    const sql = 'UPDATE estimates SET photos_checked_revision = NULL WHERE id = ?'
    await pass.db.run(sql, [estimateId])
  }
  return storeServerEstimate(pass, estimateId, kept, version, revision)
}

function isSeen({ server_revision }: EstimateRow, revision: number | null): boolean {
  return server_revision !== null && revision !== null && revision <= server_revision
}

function isBack({ server_revision }: EstimateRow, { kind, revision, isListed }: Change): boolean {
  return kind === 'upsert' && isListed === true && revision === server_revision
}

/**
 * The phone took the estimate for deleted on the service. Should the service have it after all (the
 * access came back, the deletion was undone), it belongs on the phone again.
 */
async function isGoneFromPhone({ db }: Pass, { id, deleted_at }: EstimateRow): Promise<boolean> {
  const sql = deleted_at
    ? `SELECT 1 AS found FROM outbox WHERE estimate_id = ? AND op = 'estimate.delete'
         AND state IN ('queued', 'sending')`
    : `SELECT 1 AS found FROM conflicts WHERE estimate_id = ? AND kind = 'deleted_on_server'`
  const found = (await selectRow(db, sql, [id])) !== null
  return deleted_at ? !found : found
}

export async function applyDeletion(
  pass: Pass,
  row: EstimateRow | null,
  revision: number | null,
): Promise<ChangeOutcome> {
  if (!row) return 'skip'
  if (row.deleted_at) await cancelRows(pass.db, row.id, { now: pass.now })
  else if (await hasUnsentWork(pass, row, null)) {
    const kind = 'deleted_on_server'
    await conflict(pass, row, { kind, server: null, revision, message: DELETED_WITH_UNSENT_WORK })
    return 'conflict'
  }
  const time = timeText(pass.now)
  await pass.db.run(
    `UPDATE estimates SET deleted_at = ?, updated_at = ?,
       server_revision = ifnull(?, server_revision) WHERE id = ?`,
    [time, time, revision, row.id],
  )
  await refreshSyncState(pass.db, row.id)
  pass.changed.add(row.id)
  return 'applied'
}

async function conflict(
  { db, now, changed }: Pass,
  { id }: EstimateRow,
  found: {
    kind: 'revision' | 'deleted_on_server'
    server: ServerEstimate | null
    revision: number | null
    message: string
  },
) {
  const { revision: serverRevision, ...rest } = found
  await recordConflict(db, { estimateId: id, opId: 'inbound', serverRevision, now, ...rest })
  changed.add(id)
}

/** Whether taking the service's version (or its deletion) would lose something made on the phone. */
export async function hasUnsentWork(
  pass: Pass,
  row: EstimateRow,
  version: ServerEstimate | null,
): Promise<boolean> {
  if (await hasConflict(pass.db, row.id)) return true
  const rooms = roomIdsIn(row.doc_json)
  const keptRooms = new Set(version ? roomsOf(version).map(({ id }) => id) : [])
  const phoneOnly = await selectRows<Pick<AttachmentRow, 'room_id'>>(
    pass.db,
    `SELECT room_id FROM attachments WHERE estimate_id = ? AND deleted_at IS NULL
       AND (kind = 'audio' OR upload_state <> 'uploaded')`,
    [row.id],
  )
  if (phoneOnly.some(({ room_id }) => rooms.has(room_id) && !keptRooms.has(room_id))) return true
  const active = await selectRow(
    pass.db,
    `SELECT 1 AS found FROM outbox WHERE estimate_id = ? AND state IN ('queued', 'sending')
       AND op IN ('estimate.upsert', 'estimate.delete')`,
    [row.id],
  )
  return active !== null || !isLocalVersionSynced(row)
}

export async function storeServerEstimate(
  { db, moduleKey, now, changed }: Pass,
  id: string,
  row: EstimateRow | null,
  version: ServerEstimate,
  revision: number | null,
): Promise<'applied'> {
  const document = localDocFromServer(version)
  const text = JSON.stringify(document)
  const name = customerNameOf(document)
  const newRevision = integerOrNull(version.revision) ?? revision
  const number = integerOrNull(version.number)
  const time = timeText(now)
  if (!row) {
    const createdAt = typeof version.createdAt === 'string' ? version.createdAt : time
    // Stored with the row: an update of its own would write the whole document once more.
    const photosChecked = photoIdsOf(version).length === 0 ? newRevision : null
    await db.run(
      `INSERT INTO estimates (id, module_key, local_revision, doc_json, customer_name, created_at,
         updated_at, server_revision, synced_local_version, sync_state, server_number,
         photos_checked_revision)
       VALUES (?, ?, 1, ?, ?, ?, ?, ?, 1, 'synced', ?, ?)`,
      [id, moduleKey, text, name, createdAt, time, newRevision, number, photosChecked],
    )
    changed.add(id)
    return 'applied'
  }
  if (isSameWork(row.doc_json, version)) {
    await db.run(
      `UPDATE estimates SET server_revision = ?, server_number = ?,
         synced_local_version = local_revision, deleted_at = ? WHERE id = ?`,
      [newRevision, number, row.deleted_at, id],
    )
    // The service has this text by now, though it refused the phone's delivery of it.
    await cancelRows(db, id, { now, op: 'estimate.upsert', states: ['failed'] })
    const own = row.doc_json === text ? undefined : readRecord(row.doc_json)
    if (own) await followVersion(db, id, own, document)
  } else {
    await db.run(
      `UPDATE estimates SET doc_json = ?, customer_name = ?, local_revision = local_revision + 1,
         synced_local_version = local_revision + 1, server_revision = ?, server_number = ?,
         updated_at = ?, deleted_at = ? WHERE id = ?`,
      [text, name, newRevision, number, time, row.deleted_at, id],
    )
    changed.add(id)
  }
  // With the estimate or a room, photos may have come back whose uploads were given up.
  await queuePhotosAgain(db, id, { now, newOpId: opId })
  await refreshSyncState(db, id)
  return 'applied'
}
