// How far the phone has followed the service's feed. Written together with the change it follows, so
// that an interruption neither skips an entry nor applies one twice.

import { dropMark, writeMark } from '../../phone-store/marks.ts'
import { selectRow } from '../../phone-store/rows.ts'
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
  for (const [id, revision] of incomplete)
    await writeMark(db, INCOMPLETE + id, JSON.stringify(revision))
  if (isReconciled) await forgetRestored({ db })
}

interface Place {
  cursor: number | null
  /** What the phone has gone past there without getting it whole, and has not got in another way since. */
  incomplete: Pass['incomplete']
}

export async function readPlace({ db }: Pick<Pass, 'db'>): Promise<Place> {
  const row = await selectRow<{ cursor: number | null; incomplete: string }>(
    db,
    `SELECT (SELECT server_cursor FROM sync_cursor WHERE scope = ?) AS cursor,
       (SELECT json_group_object(substr(key, ${INCOMPLETE.length + 1}), json(value)) FROM meta
        WHERE key LIKE '${INCOMPLETE}%' AND NOT EXISTS (SELECT 1 FROM estimates
          WHERE id = substr(key, ${INCOMPLETE.length + 1}) AND server_revision >= json(value)))
         AS incomplete`,
    [SCOPE],
  )
  const incomplete = Object.entries(JSON.parse(row?.incomplete ?? '{}'))
  return { cursor: row?.cursor ?? null, incomplete: new Map(incomplete) as Place['incomplete'] }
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
