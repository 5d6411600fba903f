// How far the phone has followed the service's feed. Written together with the change it follows, so
// that an interruption neither skips an entry nor applies one twice.

import { selectRow } from '../../phone-store/rows.ts'
import type { SqlRow } from '../../phone-store/types.ts'
import { timeText } from '../../phone-store/values.ts'
import type { Pass } from './pass.ts'

const SCOPE = 'estimates'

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
  { db, now }: Pass,
  cursor: number,
  { isReconciled = false } = {},
): Promise<void> {
  await db.run(
    `INSERT INTO sync_cursor (scope, server_cursor, last_full_reconcile_at) VALUES (?, ?, ?)
     ON CONFLICT (scope) DO UPDATE SET server_cursor = excluded.server_cursor,
       last_full_reconcile_at = ifnull(excluded.last_full_reconcile_at, last_full_reconcile_at)`,
    [SCOPE, cursor, isReconciled ? timeText(now) : null],
  )
}
