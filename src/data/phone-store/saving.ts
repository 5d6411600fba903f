// Stores an estimate and queues its sending in one transaction. What the employee typed is always
// stored, also when another version has come in between: then both are kept until somebody chooses.

import * as estimateCalculation from '../../core/estimate-calculation/index.ts'
import { unnamedItemError } from '../../core/estimate-model/index.ts'
import type { EstimateDraft } from '../../core/estimate-model/types.ts'
import type { SaveRequest } from '../data-source/contract.ts'
import { newEstimateId } from '../ids.ts'
import {
  isDeletedHere,
  isLocalVersionSynced,
  keepBase,
  queueEstimateUpsert,
  recordConflict,
  refreshSyncState,
} from '../sync/outbox/index.ts'
import { answered, guarded, refused, type StoreContext } from './context.ts'
import { storedDocumentText, toStoredEstimate } from './documents.ts'
import { queueDraftPhotos } from './draft-files.ts'
import { IS_PHONE_ONLY } from './local-only.ts'
import { attachmentsByRoom, selectAttachments } from './room-attachments.ts'
import { selectRow } from './rows.ts'
import { rememberInput } from './stored-input.ts'
import type { AttachmentRow, EstimateRow, LocalRepository } from './types.ts'
import { readRecord, timeText } from './values.ts'

const TEXT = {
  badCurrency: 'Проверьте валюту сметы.',
  missing: 'Смета не найдена на этом телефоне.',
  failed: (reason: string) => `Не удалось сохранить на телефоне: ${reason}`,
  deletedMeanwhile:
    'Смета удалена на сервере, пока вы её редактировали. Ваш ввод сохранён на телефоне: сохраните его отдельной сметой или согласитесь с удалением.',
  changedMeanwhile:
    'Смета обновилась с сервера, пока вы её редактировали. Обе версии сохранены; выберите, какую оставить.',
}

/** Stands in the delivery's place where an editor with an older version has met the conflict. */
const STALE_EDITOR = 'stale-editor'

interface DraftToStore {
  id: string
  isNew: boolean
  moduleKey: string
  expectedRevision: number | null | undefined
  docJson: string
  customerName: string
  time: string
}

/** All that the answer needs: after the commit nothing may fail any more. */
interface StoredSave {
  row: SavedRow
  attachments: AttachmentRow[]
  queued: boolean
}

export function saveEstimate(
  store: StoreContext,
  { moduleKey, id, draft, expectedRevision, input }: SaveRequest,
): ReturnType<LocalRepository['saveEstimate']> {
  return guarded(TEXT.failed, async () => {
    const problem = draftProblem(draft)
    if (problem) return refused(400, problem)
    const toStore: DraftToStore = {
      id: id || (input ? newEstimateId(input.document) : store.idGen('estimate')),
      isNew: !id,
      moduleKey,
      // A first save may be repeated; if others have changed the estimate since, the employee is asked.
      expectedRevision: id ? expectedRevision : 1,
      docJson: storedDocumentText(draft),
      customerName: draft.customer?.name || '',
      time: timeText(),
    }
    const saved = await store.transaction(async () => {
      const stored = await storeDraft(store, toStore)
      if (stored && input) await rememberInput(store.db, input)
      return stored
    })
    if (!saved) return refused(404, TEXT.missing)
    const attachments = await attachmentsByRoom(store, saved.attachments)
    if (saved.queued) store.notify({ estimateId: saved.row.id })
    return answered({ estimate: toStoredEstimate(saved.row, attachments, store.sync) })
  })
}

/** What the service would refuse too, but only when the employee has left the place. */
function draftProblem(draft: EstimateDraft): string | null {
  const unnamed = unnamedItemError(draft)
  if (unnamed) return unnamed
  const lines = [...draft.rooms.flatMap((room) => room.items ?? []), ...(draft.commonItems ?? [])]
  const overLimit = estimateCalculation.estimateAmountLimitError(lines)
  if (overLimit) return overLimit
  const currency = draft.currency ?? estimateCalculation.USUAL_CURRENCY
  return estimateCalculation.validEstimateCurrency(currency) ? null : TEXT.badCurrency
}

/** Null when there is no such estimate on the phone. */
async function storeDraft(store: StoreContext, draft: DraftToStore): Promise<StoredSave | null> {
  const { db, sync } = store
  const row = await selectRow<FoundRow>(
    db,
    `SELECT ${ROW_COLUMNS}, ${IS_PHONE_ONLY} AS phone_only FROM estimates WHERE id = ?`,
    [draft.id],
  )
  // A new estimate may be there already: the store had kept it, and then failed to say so.
  if (!row) return draft.isNew ? insertNew(store, draft) : null
  if (row.deleted_at !== null) return reviveDeleted(store, draft, row)
  const isStale =
    sync &&
    Number.isInteger(draft.expectedRevision) &&
    draft.expectedRevision !== row.local_revision &&
    row.server_revision !== null
  const replaced = isStale ? await storedDocument(store, row.id) : null
  const written = await writeDraft(store, draft, row)
  if (isStale) {
    await recordConflict(db, {
      estimateId: row.id,
      opId: STALE_EDITOR,
      kind: 'revision',
      // If the employee chooses the replaced version later, it still has to be sent.
      server: replaced && !isLocalVersionSynced(row) ? { ...replaced, unsent: true } : replaced,
      serverRevision: row.server_revision,
      message: TEXT.changedMeanwhile,
      now: store.now,
    })
  }
  return finish(store, written, sync && (isStale || !row.phone_only))
}

/** All but the document: it is large, and a save brings a new one. */
const ROW_COLUMNS = `id, module_key, local_revision, created_at, updated_at, deleted_at,
  server_revision, synced_local_version, sync_state, server_number`

type KnownRow = Omit<EstimateRow, 'doc_json' | 'customer_name' | 'photos_checked_revision'>
type FoundRow = KnownRow & { phone_only: number }
type SavedRow = KnownRow & Pick<EstimateRow, 'doc_json'>

async function storedDocument({ db }: StoreContext, id: string): Promise<object | null> {
  const row = await selectRow<Pick<EstimateRow, 'doc_json'>>(
    db,
    'SELECT doc_json FROM estimates WHERE id = ?',
    [id],
  )
  return readRecord(row?.doc_json) ?? null
}

async function insertNew(store: StoreContext, draft: DraftToStore): Promise<StoredSave> {
  const { id, docJson, customerName, moduleKey, time } = draft
  await store.db.run(
    `INSERT INTO estimates (id, module_key, local_revision, doc_json, customer_name, created_at,
       updated_at, sync_state) VALUES (?, ?, 1, ?, ?, ?, ?, ?)`,
    [id, moduleKey, docJson, customerName, time, time, store.sync ? 'pending' : 'local'],
  )
  const row: SavedRow = {
    id,
    module_key: moduleKey,
    local_revision: 1,
    doc_json: docJson,
    created_at: time,
    updated_at: time,
    deleted_at: null,
    server_revision: null,
    synced_local_version: 0,
    sync_state: 'local',
    server_number: null,
  }
  await queueDraftPhotos(store, id)
  return finish(store, row, store.sync)
}

/**
 * The service deleted the estimate while it was being edited: it comes back with a conflict. One that
 * the employee deleted stays deleted.
 */
async function reviveDeleted(
  store: StoreContext,
  draft: DraftToStore,
  row: KnownRow,
): Promise<StoredSave | null> {
  const { db, now } = store
  if (!store.sync || !Number.isInteger(draft.expectedRevision)) return null
  if (row.server_revision === null) return null
  if (await isDeletedHere(db, row.id)) return null
  const written = await writeDraft(store, draft, row)
  await recordConflict(db, {
    estimateId: row.id,
    opId: STALE_EDITOR,
    kind: 'deleted_on_server',
    server: null,
    message: TEXT.deletedMeanwhile,
    now,
  })
  return finish(store, written, false)
}

async function writeDraft(
  { db }: StoreContext,
  { docJson, customerName, time }: DraftToStore,
  row: KnownRow,
): Promise<SavedRow> {
  const revision = (row.local_revision || 1) + 1
  await keepBase(db, row.id)
  await db.run(
    `UPDATE estimates SET doc_json = ?, customer_name = ?, local_revision = ?, updated_at = ?,
       deleted_at = NULL WHERE id = ?`,
    [docJson, customerName, revision, time, row.id],
  )
  return {
    ...row,
    doc_json: docJson,
    local_revision: revision,
    updated_at: time,
    deleted_at: null,
  }
}

async function finish(store: StoreContext, row: SavedRow, queued: boolean): Promise<StoredSave> {
  const { db, now } = store
  const { id: estimateId, module_key: moduleKey, local_revision: localVersion } = row
  if (queued) {
    const opId = store.idGen('op')
    await queueEstimateUpsert(db, { estimateId, moduleKey, localVersion, opId, now })
  }
  const state = store.sync ? await refreshSyncState(db, estimateId) : null
  const attachments = await selectAttachments(store, estimateId)
  return { row: { ...row, sync_state: state ?? row.sync_state }, attachments, queued }
}
