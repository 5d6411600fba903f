// The newest delivery that the service has confirmed. Its feed has to name it: a feed that ends without it
// belongs to a service that was put back to an earlier state.

import { dropMark, readMark, writeMark } from '../../phone-store/marks.ts'
import type { DatabaseAdapter, OutboxRow } from '../../phone-store/types.ts'
import { type Clock, readRecord, timeText } from '../../phone-store/values.ts'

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
  { op_id: opId, first_sent_at }: Pick<OutboxRow, 'op_id' | 'first_sent_at'>,
  now: Clock,
): Promise<void> {
  const heardMs = now()
  const before = await unnamedSent(db)
  // An earlier answer was lost: the feed may name it before the one that counts as the newest.
  const isNewest = !before || String(first_sent_at) >= timeText(() => before.heardMs)
  const sent: Sent = {
    ...(isNewest ? { opId, heardMs } : before),
    sinceMs: Math.min(before?.sinceMs ?? heardMs, heardMs), // Clocks are put back.
    firstOpId: before ? before.firstOpId : opId,
  }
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
