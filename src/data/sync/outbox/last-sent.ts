// The newest delivery that the service has confirmed. Its feed has to name it: a feed that ends without it
// belongs to a service that was put back to an earlier state.

import { selectRow } from '../../phone-store/rows.ts'
import type { DatabaseAdapter } from '../../phone-store/types.ts'
import { readRecord } from '../../phone-store/values.ts'

const KEY = 'last_sent'

interface Sent {
  estimateId: string
  revision: number
}

export async function rememberSent(db: DatabaseAdapter, sent: Sent): Promise<void> {
  await db.run(
    `INSERT INTO meta (key, value) VALUES (?, ?)
     ON CONFLICT (key) DO UPDATE SET value = excluded.value`,
    [KEY, JSON.stringify(sent)],
  )
}

/** Null when the feed has named it. */
export async function unnamedSent(db: DatabaseAdapter): Promise<string | null> {
  const row = await selectRow<{ value: string }>(db, 'SELECT value FROM meta WHERE key = ?', [KEY])
  return row?.value ?? null
}

/** Without an entry: everything has been compared. */
export async function forgetSent(
  db: DatabaseAdapter,
  entry?: { estimateId: string; revision: number | null },
): Promise<void> {
  const sent = readRecord(await unnamedSent(db)) as Sent | undefined
  const isNamed =
    !entry ||
    (entry.estimateId === sent?.estimateId && (entry.revision ?? Infinity) >= sent.revision)
  if (sent && isNamed) await db.run('DELETE FROM meta WHERE key = ?', [KEY])
}
