// Work that an update of the app set aside until the service confirms that this employee may still
// see it. What the service lists comes back whole.

import { selectRow } from '../../phone-store/rows.ts'
import type { Pass } from './pass.ts'

const ARCHIVE_COLUMNS =
  'estimate_id, kind, choice, discarded_doc_json, kept_doc_json, server_revision, copy_estimate_id, archived_at'

export async function hasSetAside({ db, moduleKey }: Pass): Promise<boolean> {
  const sql = 'SELECT 1 AS found FROM access_review_estimates WHERE module_key = ? LIMIT 1'
  return (await selectRow(db, sql, [moduleKey])) !== null
}

/** Inside the caller's transaction. */
export async function releaseFromReview({ db, moduleKey, changed }: Pass, estimateId: string) {
  const setAside = await selectRow(
    db,
    'SELECT 1 AS found FROM access_review_estimates WHERE id = ? AND module_key = ?',
    [estimateId, moduleKey],
  )
  if (!setAside) return
  await db.run('INSERT INTO estimates SELECT * FROM access_review_estimates WHERE id = ?', [
    estimateId,
  ])
  for (const table of ['attachments', 'outbox', 'conflicts']) {
    const rows = `access_review_${table} WHERE estimate_id = ?`
    await db.run(`INSERT INTO ${table} SELECT * FROM ${rows}`, [estimateId])
    await db.run(`DELETE FROM ${rows}`, [estimateId])
  }
  const archive = 'access_review_conflict_archive WHERE estimate_id = ?'
  await db.run(
    `INSERT INTO conflict_archive (${ARCHIVE_COLUMNS}) SELECT ${ARCHIVE_COLUMNS} FROM ${archive}`,
    [estimateId],
  )
  await db.run(`DELETE FROM ${archive}`, [estimateId])
  await db.run('DELETE FROM access_review_estimates WHERE id = ?', [estimateId])
  changed.add(estimateId)
}
