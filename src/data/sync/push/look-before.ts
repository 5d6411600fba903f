// Whether the service still has what the phone's work is based on. It compares only numbers: put back to an
// earlier state and edited since, it would let the phone's work go over other people's, with nobody asked.

import { isPlainRecord } from '../../../core/unknown-values.ts'
import type { SyncSession } from '../../network-session/types.ts'
import type { OutboxRow } from '../../phone-store/types.ts'
import { compareSoon } from '../feed/cursor.ts'
import { estimatePath } from '../feed/pass.ts'
import { heardLately, isOfAnotherPast, rememberVersions, seenVersions } from '../outbox/index.ts'
import { type Answer, outcomeOf } from './outcomes.ts'
import { queueAgain, type RowWork, whileSending } from './rows.ts'

/** Null: the row may go out. An answer refuses this question, and would refuse the row as well. */
export async function lookBefore(
  { db, session, now }: RowWork & { session: SyncSession },
  { estimate_id: id, base_revision: base, op }: OutboxRow,
): Promise<Answer | 'another past' | null> {
  if (!base) return null
  const seen = (await seenVersions(db, id)).get(id)
  if (seen?.revision === base && heardLately(seen, now)) return null
  const answer = await session.send(estimatePath(id))
  if (answer.status !== 200) {
    // What is refused for good is refused for the row's own sake, which the row itself has to hear.
    const { action } = outcomeOf('estimate.upsert', answer)
    return action === 'fail' ? null : answer
  }
  const { estimate } = answer.data
  // The service itself refuses a document over another number, but takes a photo.
  if (!isPlainRecord(estimate) || (estimate.revision !== base && !op.startsWith('photo.')))
    return null
  if (isOfAnotherPast(seen, estimate, now)) return 'another past'
  if (estimate.revision === base) {
    const opId = seen?.revision === base ? seen.opId : undefined
    await rememberVersions(db, [estimate], now, opId)
  }
  return null
}

/** The row waits until everything has been compared. */
export async function holdBack(work: RowWork, row: OutboxRow): Promise<void> {
  await whileSending(work, row, (current) =>
    queueAgain(work, current, { status: 409, message: '' }, 0),
  )
  await work.transaction(() => compareSoon(work))
}
