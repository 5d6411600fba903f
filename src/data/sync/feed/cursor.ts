// How far the phone has followed the service's feed. Written together with the change it follows, so
// that an interruption neither skips an entry nor applies one twice.

import { dropMark } from '../../phone-store/marks.ts'
import { selectRow, selectRows } from '../../phone-store/rows.ts'
import type { DatabaseAdapter, SqlRow } from '../../phone-store/types.ts'
import { timeText } from '../../phone-store/values.ts'
import { forgetRestored } from '../restored/mark.ts'
import type { Pass } from './pass.ts'

const SCOPE = 'estimates'
const INCOMPLETE = 'incomplete:'
const DAY_MS = 24 * 60 * 60 * 1000

export function readCursorRow({ db }: Pick<Pass, 'db'>): Promise<SqlRow | null> {
  return selectRow<SqlRow>(
    db,
    'SELECT server_cursor, last_full_reconcile_at FROM sync_cursor WHERE scope = ?',
    [SCOPE],
  )
}

export async function readCursor(pass: Pick<Pass, 'db'>): Promise<number | null> {
  const row = await readCursorRow(pass)
  return (row?.server_cursor as number | null | undefined) ?? null
}

/** Inside the caller's transaction. */
export async function storeCursor(
  { db, now, incomplete }: Pass,
  cursor: number,
  { isReconciled = false } = {},
): Promise<void> {
  await db.run(
    `INSERT INTO sync_cursor (scope, server_cursor, last_full_reconcile_at) VALUES (?, ?, ?)
     ON CONFLICT (scope) DO UPDATE SET server_cursor = excluded.server_cursor,
       last_full_reconcile_at = ifnull(excluded.last_full_reconcile_at, last_full_reconcile_at)`,
    [SCOPE, cursor, isReconciled ? timeText(now) : null],
  )
  if (incomplete.size > 0)
    await db.run(
      `INSERT OR REPLACE INTO meta (key, value) SELECT '${INCOMPLETE}' || value, '' FROM json_each(?)`,
      [JSON.stringify([...incomplete])],
    )
  if (isReconciled) await forgetRestored({ db })
}

/** Estimates that did not come whole when the feed named them, which it does only once. */
export async function readIncomplete({ db }: Pick<Pass, 'db'>): Promise<string[]> {
  const sql = `SELECT key FROM meta WHERE key LIKE '${INCOMPLETE}%'`
  return (await selectRows<{ key: string }>(db, sql)).map(({ key }) => key.slice(INCOMPLETE.length))
}

export const forgetIncomplete = (db: DatabaseAdapter, id: string) => dropMark(db, INCOMPLETE + id)

/** Something speaks of a service that was restored from a backup: the next pass compares everything. */
export const compareSoon = ({ db }: Pick<Pass, 'db'>) =>
  db.run('UPDATE sync_cursor SET last_full_reconcile_at = NULL WHERE scope = ?', [SCOPE])

/** A clock that was set back since counts as a day, too. */
export async function isComparisonOld(pass: Pick<Pass, 'db' | 'now'>): Promise<boolean> {
  const lastAt = (await readCursorRow(pass))?.last_full_reconcile_at
  return !(Math.abs(pass.now() - Date.parse(String(lastAt))) < DAY_MS)
}
