// Copies the work made without an account into one account, each estimate once. The originals stay as they
// are; the copies go to the service only when the employee sends them.

import { attachmentPlace } from './attachment-files.ts'
import { createStoreChain } from './chain.ts'
import { readMark, writeMark } from './marks.ts'
import { selectRows } from './rows.ts'
import type { AttachmentFileStore, DatabaseAdapter, SqlRow } from './types.ts'

export interface LegacyTransferRequest {
  /** The database of work without an account. */
  sourceDb: DatabaseAdapter
  targetDb: DatabaseAdapter
  sourceFiles: AttachmentFileStore
  targetFiles: AttachmentFileStore
  moduleKey: string
  attachmentRoot: string
  /** The account's scope key. */
  targetScope: string
}

export interface LegacyTransferResult {
  alreadyCopied: boolean
  count: number
}

const BOUND_TO = 'legacy_transfer_target_v1'
const COPIED = 'legacy_transfer_v1'

const TEXT = {
  noAccount: 'Не определён аккаунт переноса. Исходные сметы сохранены.',
  severalCompanies:
    'В прежней базе есть сметы нескольких компаний. Копирование остановлено, чтобы не смешать их. Исходные сметы и файлы сохранены и доступны после выхода.',
  otherAccount:
    'Прежняя работа уже выбрана для другого аккаунта. Войдите тем же сотрудником в той же компании и окружении. Исходные сметы сохранены.',
  notFinished: 'Копирование не завершено. Исходные сметы и файлы сохранены; можно повторить.',
}

const ESTIMATE_COLUMNS = [
  ...['id', 'module_key', 'local_revision', 'doc_json', 'customer_name'],
  ...['created_at', 'updated_at', 'deleted_at'],
]
const ATTACHMENT_COLUMNS = [
  ...['id', 'estimate_id', 'room_id', 'kind', 'rel_path', 'mime', 'bytes', 'width', 'height'],
  ...['created_at', 'deleted_at', 'capture_json'],
]

/** Runs inside the open store's exclusive chain, so each database is written without a queue. */
export async function transferLegacyWork(
  request: LegacyTransferRequest,
): Promise<LegacyTransferResult> {
  const { sourceDb, targetDb, targetScope } = request
  if (!targetScope) throw new Error(TEXT.noAccount)
  const estimates = await selectRows<SqlRow>(sourceDb, 'SELECT * FROM estimates')
  if (new Set(estimates.map((row) => row.module_key)).size > 1)
    throw new Error(TEXT.severalCompanies)
  // Photos of an estimate that was never stored stay behind: its draft lies in the browser's own storage.
  const attachments = await selectRows<SqlRow>(
    sourceDb,
    'SELECT * FROM attachments WHERE estimate_id IN (SELECT id FROM estimates)',
  )
  if (!estimates.length && !attachments.length) return { alreadyCopied: false, count: 0 }
  await bindOldWork(sourceDb, targetScope)
  const copied = await readMark(targetDb, COPIED)
  const known = await knownIds(targetDb)
  const isLacking = (id: unknown) => !known.has(id)
  const later = estimates.filter(({ id }) => isLacking(id))
  const copiedBefore = Number(copied?.value ?? 0)
  if (copied && !later.length) return { alreadyCopied: true, count: copiedBefore }
  const files = attachments.filter(({ estimate_id }) => isLacking(estimate_id))
  await copyWork(request, later, files, copiedBefore)
  return { alreadyCopied: false, count: later.length }
}

/** Estimates that were deleted since or set aside count, too: they are neither copied anew nor written over. */
async function knownIds(db: DatabaseAdapter): Promise<Set<unknown>> {
  const sql = 'SELECT id FROM estimates UNION ALL SELECT id FROM access_review_estimates'
  return new Set((await selectRows<{ id: string }>(db, sql)).map(({ id }) => id))
}

/** Binding comes first: the same work must never reach two accounts, whatever fails later. */
const bindOldWork = (db: DatabaseAdapter, scope: string) =>
  createStoreChain(db).transaction(async () => {
    const boundTo = await readMark(db, BOUND_TO)
    if (!boundTo) await writeMark(db, BOUND_TO, scope)
    else if (boundTo.value !== scope) throw new Error(TEXT.otherAccount)
  })

async function copyWork(
  request: LegacyTransferRequest,
  estimates: SqlRow[],
  attachments: SqlRow[],
  copiedBefore: number,
) {
  const { targetDb, targetFiles, moduleKey } = request
  const written: string[] = []
  try {
    await createStoreChain(targetDb).transaction(async () => {
      for (const row of estimates)
        await insert(targetDb, 'estimates', ESTIMATE_COLUMNS, { ...row, module_key: moduleKey })
      for (const row of attachments) {
        const rel_path = await copyFile(request, row, written)
        await insert(targetDb, 'attachments', ATTACHMENT_COLUMNS, { ...row, rel_path })
      }
      await writeMark(targetDb, COPIED, String(copiedBefore + estimates.length))
    })
  } catch (error) {
    console.warn('[phone-store] Копирование прежней работы', error)
    await Promise.all(written.map((path) => targetFiles.remove(path).catch(() => {})))
    throw new Error(TEXT.notFinished)
  }
}

async function copyFile(request: LegacyTransferRequest, row: SqlRow, written: string[]) {
  const { sourceFiles, targetFiles, attachmentRoot } = request
  const from = String(row.rel_path)
  const { dir, id } = attachmentPlace(attachmentRoot, {
    estimateId: String(row.estimate_id),
    roomId: String(row.room_id),
    id: String(row.id),
    mime: String(row.mime),
  })
  const to = `${dir}/${id}.${from.slice(from.lastIndexOf('.') + 1)}`
  written.push(to)
  try {
    await targetFiles.copyFrom(sourceFiles, from, to)
  } catch (error) {
    // A deleted photo has lost its file already; only its row is left to copy.
    if (row.deleted_at === null) throw error
  }
  return to
}

const insert = (db: DatabaseAdapter, table: string, columns: string[], row: SqlRow) =>
  db.run(
    `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
    columns.map((column) => row[column] ?? null),
  )
