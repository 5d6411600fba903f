// By what a phone knows its service again: the newest entry of the feed that it has seen, and whether it has
// noticed that the service was restored from a backup.

import { dropMark, readMark, writeMark } from '../../phone-store/marks.ts'
import type { DatabaseAdapter } from '../../phone-store/types.ts'
import { readRecord } from '../../phone-store/values.ts'

/** A change in the service's feed. Without a revision it says no more than that something has changed. */
export interface Entry {
  seq: number
  estimateId: string
  kind: 'upsert' | 'delete'
  revision: number | null
  causedByOpId?: string
}

const LAST_ENTRY = 'last_change'
const RESTORED = 'restored_backup'

interface Store {
  db: DatabaseAdapter
}

/** The newest entry that the phone has seen: a service restored from a backup has another in its place. */
export async function rememberEntry({ db }: Store, entry: Entry | null): Promise<void> {
  await writeMark(db, LAST_ENTRY, JSON.stringify(entry))
}

export async function rememberedEntry({ db }: Store): Promise<Entry | null> {
  const stored = await readMark(db, LAST_ENTRY)
  return (readRecord(stored?.value) as Entry | undefined) ?? null
}

/** Kept until all has been compared: after a long absence the feed itself would no longer show it. */
export const rememberRestored = ({ db }: Store) => writeMark(db, RESTORED, 'true')

export const isKnownRestored = async ({ db }: Store): Promise<boolean> =>
  (await readMark(db, RESTORED)) !== null

export const forgetRestored = ({ db }: Store) => dropMark(db, RESTORED)
