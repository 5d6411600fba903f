// The store of one account on the phone: its estimates, the company record for offline use, and the
// one queue of writes that all engines of the store share. It never talks to the network.

import type { ModuleRecord } from '../data-source/contract.ts'
import { emptyCompany } from '../data-source/without-storage.ts'
import { localId } from '../ids.ts'
import { queueEstimateDelete, refreshSyncState } from '../sync/outbox/index.ts'
import { removeOrphanFiles } from './attachment-files.ts'
import {
  addPhoto,
  addVoiceNote,
  readAttachment,
  removeAttachmentFile,
  removePhoto,
  removeVoiceNote,
  writeAttachmentFile,
} from './attachments.ts'
import { createStoreChain } from './chain.ts'
import { answered, guarded, refused, type StoreContext } from './context.ts'
import { toStoredEstimate } from './documents.ts'
import { draftFiles, dropFiles } from './draft-files.ts'
import { countLocalOnly, enqueueLocalOnly, listLocalOnly } from './local-only.ts'
import { createOrderList, type OrderList } from './order-list.ts'
import { attachmentsByRoom, selectAttachments } from './room-attachments.ts'
import { selectRow } from './rows.ts'
import { saveEstimate } from './saving.ts'
import { readSchemaVersion } from './schema.ts'
import { storedInput } from './stored-input.ts'
import type {
  AfterSaveEvent,
  AttachmentFileStore,
  DatabaseAdapter,
  EstimateRow,
  LocalRepository,
} from './types.ts'
import { type Clock, readRecord, timeText } from './values.ts'

/**
 * Entries with a parameter carry the reason inside the sentence the employee reads; guarded is
 * given such a function to word a failure.
 */
const TEXT = {
  missing: 'Смета не найдена на этом телефоне.',
  damaged: (problem: string) =>
    `Смета на телефоне повреждена и не может быть открыта (данные не изменены). ${problem}`,
  notOpened: (reason: string) => `Не удалось открыть смету: ${reason}`,
  notListed: (reason: string) => `Не удалось открыть список смет: ${reason}`,
  notDeleted: (reason: string) => `Не удалось удалить смету на телефоне: ${reason}`,
  inConflict:
    'У сметы конфликт с сервером — сначала выберите версию, потом удаляйте. Смета не удалена.',
  offlineCompany: 'Локальные данные (офлайн)',
}

export interface LocalRepositoryOptions {
  db: DatabaseAdapter
  fileStore: AttachmentFileStore
  idGen?: (prefix: string) => string
  attachmentRoot?: string
  /** Whether changes are queued for the service: an employee is signed in. */
  sync?: boolean
  /** Milliseconds; for the times that outbox rows and conflicts carry. */
  now?: Clock
}

/**
 * Builds the state that the methods share: one order list, one chain for writes and one set of
 * listeners. Two repositories over the same database have separate order lists and listeners, so a
 * listener added to one hears nothing from the other.
 */
export function createLocalRepository(options: LocalRepositoryOptions): LocalRepository {
  const { db, fileStore, attachmentRoot = 'korvant-attachments', sync = false } = options
  const orders = createOrderList(db, sync)
  // The chain gets forget so that a rollback also clears the documents the order list has read.
  // Without it a revision number used again after the rollback would match an undone document.
  const chain = createStoreChain(db, orders.forget)
  const listeners = createListeners()
  // The same chain goes into this context and into the returned object. Work that a caller starts
  // through the repository therefore waits in one line with the store's own writes.
  const store: StoreContext = {
    ...chain,
    db,
    fileStore,
    idGen: options.idGen ?? localId,
    attachmentRoot,
    sync,
    now: options.now ?? Date.now,
    notify: listeners.notify,
  }
  return {
    kind: 'local',
    persistent: true,
    db,
    ...chain,
    syncEnabled: sync,
    idGen: store.idGen,
    readAttachment: (photoId) => readAttachment(store, photoId),
    writeAttachmentFile: (file) => writeAttachmentFile(store, file),
    removeAttachmentFile: (path) => removeAttachmentFile(store, path),
    onAfterSave: listeners.add,
    schemaVersion: () => readSchemaVersion(db),
    reconcileOrphanAttachments: () => removeOrphanFiles(db, fileStore, attachmentRoot),
    cacheCompany: (moduleKey, company) => cacheCompany(store, moduleKey, company),
    getCompany: (moduleKey) => getCompany(store, moduleKey),
    saveEstimate: (request) => saveEstimate(store, request),
    loadEstimate: (id) => loadEstimate(store, id),
    storedInput: (document) => storedInput(db, document),
    listEstimates: (moduleKey) => listEstimates(orders, moduleKey),
    damagedEstimates: orders.damaged,
    deleteEstimate: (id) => deleteEstimate(store, id),
    countLocalOnly: (moduleKey) => countLocalOnly(store, moduleKey),
    listLocalOnly: (moduleKey) => listLocalOnly(store, moduleKey),
    enqueueLocalOnly: (moduleKey, ids) => enqueueLocalOnly(store, moduleKey, ids),
    addPhoto: (request) => addPhoto(store, request),
    removePhoto: (request) => removePhoto(store, request),
    addVoiceNote: (request) => addVoiceNote(store, request),
    removeVoiceNote: (request) => removeVoiceNote(store, request),
    draftFiles: () => draftFiles(store),
    dropFiles: (estimateId) => dropFiles(store, estimateId),
  }
}

/**
 * A deleted estimate answers 404 just like an unknown id. Anything thrown on the way, such as a
 * document that does not parse, is turned by guarded into an answer with the reason.
 */
function loadEstimate(
  store: StoreContext,
  id: string,
): ReturnType<LocalRepository['loadEstimate']> {
  return guarded(TEXT.notOpened, async () => {
    const row = await selectRow<EstimateRow>(
      store.db,
      'SELECT * FROM estimates WHERE id = ? AND deleted_at IS NULL',
      [id],
    )
    if (!row) return refused(404, TEXT.missing)
    const attachments = await attachmentsByRoom(store, await selectAttachments(store, id))
    const estimate = toStoredEstimate(row, attachments, store.sync)
    // A warning means that the document was read but a part of it is damaged. Such an estimate is
    // refused, because an editor that opened it could save the incomplete reading over the stored
    // text.
    return estimate.summaryWarning
      ? refused(422, TEXT.damaged(estimate.summaryWarning))
      : answered({ estimate })
  })
}

function listEstimates(
  orders: OrderList,
  moduleKey: string,
): ReturnType<LocalRepository['listEstimates']> {
  // Damaged estimates do not make the list fail; they come as entries with their own mark.
  return guarded(TEXT.notListed, async () => answered({ estimates: await orders.read(moduleKey) }))
}

function deleteEstimate(
  store: StoreContext,
  id: string,
): ReturnType<LocalRepository['deleteEstimate']> {
  return guarded(TEXT.notDeleted, async () => {
    // The mark, the outbox row and the sync state are written together or not at all.
    const outcome = await store.transaction(() => markDeleted(store, id))
    if (outcome === 'missing') return refused(404, TEXT.missing)
    if (outcome === 'conflict') return refused(409, TEXT.inConflict)
    const queued = outcome === 'queued'
    // Sent after the transaction has ended, so listeners never hear of a deletion that was rolled
    // back. A deletion that stays on the phone is not announced.
    if (queued) store.notify({ estimateId: id, deleted: true })
    return answered({ queued })
  })
}

/**
 * Expects to run inside a transaction, since it reads first and then writes to several tables. The
 * checks come before the first write, so 'missing' and 'conflict' leave everything as it was.
 */
async function markDeleted(
  { db, sync, idGen, now }: StoreContext,
  id: string,
): Promise<'missing' | 'conflict' | 'queued' | 'phone only'> {
  // An estimate is tracked when the service has it or may get it. One created here whose first
  // save still waits in the outbox has no server revision, yet counts as tracked through its
  // outbox row. EXISTS gives 0 or 1, hence the number types.
  const row = await selectRow<{ module_key: string; in_conflict: number; tracked: number }>(
    db,
    `SELECT module_key,
       EXISTS (SELECT 1 FROM conflicts WHERE estimate_id = estimates.id) AS in_conflict,
       server_revision IS NOT NULL
         OR EXISTS (SELECT 1 FROM outbox WHERE estimate_id = estimates.id) AS tracked
     FROM estimates WHERE id = ? AND deleted_at IS NULL`,
    [id],
  )
  if (!row) return 'missing'
  // Without sync there is nobody to settle a conflict with, so an old one does not block the
  // deletion.
  if (sync && row.in_conflict) return 'conflict'
  const time = timeText()
  // The row stays and is only marked. The queries that open, list and delete skip marked rows, so
  // deleting the same estimate again ends in 'missing'.
  await db.run('UPDATE estimates SET deleted_at = ?, updated_at = ? WHERE id = ?', [time, time, id])
  // The service never heard of an untracked estimate, so there is nothing to queue.
  if (!sync || !row.tracked) return 'phone only'
  const moduleKey = row.module_key
  const queued = await queueEstimateDelete(db, {
    estimateId: id,
    moduleKey,
    opId: idGen('op'),
    now,
  })
  await refreshSyncState(db, id)
  // The queue can report that no deletion was needed; the outcome is then the same as for an
  // estimate kept only here.
  return queued ? 'queued' : 'phone only'
}

/**
 * Gives the stored record, or a placeholder when there is none or its text cannot be read. It also
 * stores the placeholder, so even this reading method may write and has to wait its turn.
 */
async function getCompany(store: StoreContext, moduleKey: string): Promise<ModuleRecord> {
  const row = await selectRow<{ data_json: string }>(
    store.db,
    'SELECT data_json FROM company WHERE module_key = ?',
    [moduleKey],
  )
  const stored = readRecord(row?.data_json)
  if (stored) return stored as unknown as ModuleRecord
  const company = emptyCompany(TEXT.offlineCompany)
  // A record that came in meanwhile stays; so does a damaged one, until the session brings the next.
  await storeCompany(store, moduleKey, company, 'NOTHING')
  // The placeholder is returned even when the insert gave way to a record stored meanwhile; the
  // next call reads that record.
  return company
}

function cacheCompany(
  store: StoreContext,
  moduleKey: string,
  company: ModuleRecord,
): Promise<void> {
  // In SQLite excluded is the row that the insert tried to add, so the new text and time replace
  // the old ones.
  const replace = 'UPDATE SET data_json = excluded.data_json, updated_at = excluded.updated_at'
  return storeCompany(store, moduleKey, company, replace)
}

/**
 * The text in onConflict becomes part of the SQL, so it must be a fixed clause from this code,
 * never a value. The record itself goes in as a parameter.
 */
function storeCompany(
  { db, exclusive }: StoreContext,
  moduleKey: string,
  company: ModuleRecord,
  onConflict: string,
): Promise<void> {
  // Takes its turn in the chain, so the write does not fall into a transaction that another caller
  // has open and vanish with its rollback.
  return exclusive(() =>
    db.run(
      `INSERT INTO company (module_key, data_json, updated_at) VALUES (?, ?, ?)
       ON CONFLICT (module_key) DO ${onConflict}`,
      [moduleKey, JSON.stringify(company), timeText()],
    ),
  )
}

/**
 * A Set holds a function once: added twice, it is called once per event, and either of the two
 * returned functions removes it.
 */
function createListeners() {
  const listeners = new Set<(event: AfterSaveEvent) => void>()
  return {
    add(listener: (event: AfterSaveEvent) => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    /** The change is stored: whatever a listener does, the save has not failed. */
    notify(event: AfterSaveEvent) {
      for (const listener of listeners) {
        // The catch is inside the loop, so one listener that throws does not keep the event from
        // those after it.
        try {
          listener(event)
        } catch (error) {
          console.warn('[phone-store] Сохранено, но уведомление не обработано.', error)
        }
      }
    },
  }
}
