// The newest delivery that the service has confirmed. Its feed has to name it: a feed that ends without it
// belongs to a service that was put back to an earlier state.

import { dropMark, readMark, writeMark } from '../../phone-store/marks.ts'
import type { DatabaseAdapter, OutboxRow } from '../../phone-store/types.ts'
import { type Clock, readRecord } from '../../phone-store/values.ts'

const KEY = 'last_sent'

interface Sent {
  opId: string
  heardMs: number
  /** Of the first delivery since the feed was last in step with the phone. */
  sinceMs?: number
  /** That delivery, until the feed names it: it comes before the newest one. */
  firstOpId?: string | undefined
}

export async function rememberSent(
  db: DatabaseAdapter,
  { op_id: opId }: Pick<OutboxRow, 'op_id'>,
  now: Clock,
): Promise<void> {
  const heardMs = now()
  const { sinceMs = heardMs, firstOpId } = (await unnamedSent(db)) ?? { firstOpId: opId }
  const sent: Sent = { opId, heardMs, sinceMs: Math.min(sinceMs, heardMs), firstOpId } // Clocks are put back.
  await writeMark(db, KEY, JSON.stringify(sent))
}

/** Null when the feed has named it. */
export async function unnamedSent(db: DatabaseAdapter): Promise<Sent | null> {
  return (readRecord((await readMark(db, KEY))?.value) as Sent | undefined) ?? null
}

/** Without a key: everything has been compared. */
export async function forgetSent(db: DatabaseAdapter, opId?: string): Promise<void> {
  const sent = await unnamedSent(db)
  if (sent && (opId === undefined || opId === sent.opId)) await dropMark(db, KEY)
  else if (sent && opId === sent.firstOpId)
    await writeMark(db, KEY, JSON.stringify({ ...sent, firstOpId: undefined } satisfies Sent))
}
