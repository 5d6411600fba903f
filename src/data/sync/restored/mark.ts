// By what a phone knows its service again: the newest entry of the feed that it has seen, and whether it has
// noticed that the service was restored from a backup.
//
// A restored service reaches numbers that the phone knows a second time, with something else behind them. A
// version is strange that differs at the revision last seen, or has fallen behind it; an older one within ten
// seconds of a newer one is no sign, since a second server lags behind. The feed is strange that lacks the newest
// entry seen, or ends before the phone's place; where it no longer reaches back so far, an earlier sign decides.
// This shows a backup, in the order in which it is asked for:
//
// | sign                                                                   | leads to          | file                 |
// |------------------------------------------------------------------------|-------------------|----------------------|
// | before a save or a deletion: it is based on a higher revision          | refusal           | push/look-before.ts  |
// | before a delivery: the version is strange                              | comparison        | push/look-before.ts  |
// | before a delivery: the feed is strange, where the version can't tell   | comparison        | push/look-before.ts  |
// | after a refusal: the version is strange at the revision last seen      | comparison        | push/look-before.ts  |
// | after a refusal: the delivery was based on a higher revision           | photos once more  | push/disagreement.ts |
// | after a save: it has made revision 1                                   | photos once more  | outbox/confirming.ts |
// | feed: it is strange, or ends before the end that a list has told       | backup            | feed/page.ts         |
// | feed: it passes over a confirmed delivery, or ends without it          | backup            | feed/entries.ts      |
// | feed: an entry contradicts what the phone has seen of its estimate     | backup            | feed/entries.ts      |
// | feed, no entry known: a version is strange, or has skipped an entry    | backup            | feed/reconcile.ts    |
// | feed: the version that an entry leads to is strange                    | comparison        | feed/entries.ts      |
// | list, after a long absence: the feed is strange                        | backup            | feed/reconcile.ts    |
// | list, after a long absence: others made an own delivery's revision     | backup of it only | feed/page.ts         |
// | list: the feed ended before an earlier end, or a version is strange    | backup            | feed/reconcile.ts    |
// | list, after the whole feed: it lacks what no entry has deleted         | backup            | feed/reconcile.ts    |
// | list: it lacks what was delivered since the feed last named all        | goes out again    | feed/comparison.ts   |
// | photos: one is missing that the service took and has never shown       | goes out again    | feed/photos.ts       |
// | browser: the estimate is read at a lower revision than it has had      | numbers forgotten | saving/revision.ts   |
// | browser: at no newer revision a part that it neither got nor sent      | conflict          | saving/revision.ts   |
//
// A refusal counts as the service's own. A comparison goes through its whole list, whose own signs decide. With
// "backup" the service counts as restored: what its list lacks goes out again (`outbox/lost.ts`), and what differs
// becomes a question. The files lie in `data/sync`, the browser's in `pages/estimate`.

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
