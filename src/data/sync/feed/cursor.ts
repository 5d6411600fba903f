// How far the phone has followed the service's feed. Written together with the change it follows, so
// that an interruption neither skips an entry nor applies one twice.

import { dropMark, readMark, writeMark } from '../../phone-store/marks.ts'
import { selectRow } from '../../phone-store/rows.ts'
import type { SqlRow } from '../../phone-store/types.ts'
import { readRecord, timeText } from '../../phone-store/values.ts'
import type { Pass } from './pass.ts'

/** A change in the service's feed. Without a revision it says no more than that something has changed. */
export interface Entry {
  seq: number
  estimateId: string
  kind: 'upsert' | 'delete'
  revision: number | null
  causedByOpId?: string
}

const SCOPE = 'estimates'
const LAST_ENTRY = 'last_change'
const PUT_BACK = 'put_back'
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
  if (isReconciled) await dropMark(db, PUT_BACK)
}

/** The newest one that the phone has seen: a service that was put back has another in its place. */
export async function rememberEntry({ db }: Pick<Pass, 'db'>, entry: Entry | null): Promise<void> {
  await writeMark(db, LAST_ENTRY, JSON.stringify(entry))
}

export async function rememberedEntry({ db }: Pick<Pass, 'db'>): Promise<Entry | null> {
  const stored = await readMark(db, LAST_ENTRY)
  return (readRecord(stored?.value) as Entry | undefined) ?? null
}

/**
 * The service goes on from an earlier state. Until everything has been compared the phone may be away for so long
 * that nothing shows it any more.
 */
export const rememberPutBack = ({ db }: Pick<Pass, 'db'>) => writeMark(db, PUT_BACK, 'true')

export const isKnownPutBack = async ({ db }: Pick<Pass, 'db'>): Promise<boolean> =>
  (await readMark(db, PUT_BACK)) !== null

/** Something speaks of a service that was put back: the next pass compares everything. */
export const compareSoon = ({ db }: Pick<Pass, 'db'>) =>
  db.run('UPDATE sync_cursor SET last_full_reconcile_at = NULL WHERE scope = ?', [SCOPE])

/** A clock that was put back since counts as a day, too. */
export async function isComparisonOld(pass: Pick<Pass, 'db' | 'now'>): Promise<boolean> {
  const lastAt = (await readCursorRow(pass))?.last_full_reconcile_at
  return !(Math.abs(pass.now() - Date.parse(String(lastAt))) < DAY_MS)
}
