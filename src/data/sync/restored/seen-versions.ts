// Which change of each estimate the phone has seen last. The service counts changes: one restored from a
// backup may reach the same number again, with something else behind it. The time tells them apart.

import { heardLately } from '../../lately.ts'
import { selectRow, selectRows } from '../../phone-store/rows.ts'
import type { DatabaseAdapter } from '../../phone-store/types.ts'
import { readRecord } from '../../phone-store/values.ts'
import type { ServerEstimate } from '../server-document.ts'
import type { Entry } from './mark.ts'

const PREFIX = 'seen:'

export interface Seen {
  revision: unknown
  updatedAt: unknown
  /** When the service was last heard to have it. */
  heardMs: number
  /** The phone's own delivery that made it. */
  opId?: string | undefined
  /** The feed has yet to name that delivery. */
  isUnnamed?: boolean | undefined
  /** Where the feed of changes ended when a list told of it: whatever made it stands before that. */
  listedAt?: number | undefined
}

/** By estimate. */
export type SeenVersions = Map<string, Seen>

/** Call it where the phone takes a version, or shows it to the employee as the other one. */
export async function rememberVersions(
  db: DatabaseAdapter,
  versions: Iterable<ServerEstimate>,
  heardMs: number,
  { opId, isUnnamed, listedAt }: Pick<Seen, 'opId' | 'isUnnamed' | 'listedAt'> = {},
): Promise<void> {
  const seen = [...versions].flatMap(({ id, revision, updatedAt }) => {
    const version: Seen = { revision, updatedAt, heardMs, opId, isUnnamed, listedAt }
    return updatedAt === undefined ? [] : [[PREFIX + id, JSON.stringify(version)]]
  })
  if (seen.length === 0) return
  await db.run(
    `INSERT OR REPLACE INTO meta (key, value)
     SELECT json_extract(value, '$[0]'), json_extract(value, '$[1]') FROM json_each(?)`,
    [JSON.stringify(seen)],
  )
}

/** A version was read once more: what else is known of it by now stays. Inside the caller's transaction. */
export async function hearAgain(
  db: DatabaseAdapter,
  version: ServerEstimate,
  heardMs: number,
): Promise<void> {
  const id = String(version.id)
  const seen = (await seenVersions(db, id)).get(id)
  const known = seen?.revision === version.revision ? seen : undefined
  await rememberVersions(db, [version], heardMs, known)
}

/** All of them where no estimate is named. */
const marksOf = (estimateId?: string) =>
  estimateId === undefined ? "key LIKE ? || '%'" : 'key = ?'

export async function seenVersions(
  db: DatabaseAdapter,
  estimateId?: string,
): Promise<SeenVersions> {
  const rows = await selectRows<{ key: string; value: string }>(
    db,
    `SELECT key, value FROM meta WHERE ${marksOf(estimateId)}`,
    [PREFIX + (estimateId ?? '')],
  )
  return new Map(
    rows.flatMap(({ key, value }) => {
      const seen = readRecord(value)
      return seen ? [[key.slice(PREFIX.length), seen as unknown as Seen]] : []
    }),
  )
}

/** The service has something else at the revision that the phone has seen, or has fallen behind it. */
export const isVersionFromBackup = (
  seen: Seen | undefined,
  { revision, updatedAt }: ServerEstimate,
  heardMs: number,
): boolean =>
  seen !== undefined &&
  (revision === seen.revision
    ? updatedAt !== undefined && updatedAt !== seen.updatedAt
    : Number(revision) < Number(seen.revision) && !heardLately(seen, heardMs))

export const isSeenVersion = (seen: Seen | undefined, version: ServerEstimate): boolean =>
  seen?.revision === version.revision && seen?.updatedAt === version.updatedAt

/** The feed has named the delivery that made this version, or everything has been compared. */
export const markNamed = (db: DatabaseAdapter, estimateId?: string): Promise<void> =>
  db.run(`UPDATE meta SET value = json_remove(value, '$.isUnnamed') WHERE ${marksOf(estimateId)}`, [
    PREFIX + (estimateId ?? ''),
  ])

/** How far the feed had got at the last list: it never gets shorter by itself. */
export async function listedEnd(db: DatabaseAdapter): Promise<number> {
  const sql = `SELECT max(json_extract(value, '$.listedAt')) AS seq FROM meta WHERE ${marksOf()}`
  return (await selectRow<{ seq: number | null }>(db, sql, [PREFIX]))?.seq ?? 0
}

/** Call it when everything has been compared with a feed that ends here. */
export const forgetLaterEnds = (db: DatabaseAdapter, seq: number): Promise<void> =>
  db.run(
    `UPDATE meta SET value = json_remove(value, '$.listedAt')
     WHERE ${marksOf()} AND json_extract(value, '$.listedAt') > ?`,
    [PREFIX, seq],
  )

/**
 * No entry of the feed that the phone knows: behind the end of a list it repeats a revision that the list had; or
 * another delivery has made the phone's own revision; or the estimate was deleted before it got there; or the feed has
 * passed the phone's delivery without naming it.
 */
export const isContradicted = (
  seen: Seen | undefined,
  { seq, kind, revision, causedByOpId }: Entry,
  isNamed: (opId: string) => boolean,
): boolean => {
  const isReached = revision !== null && revision <= Number(seen?.revision)
  if (isReached && seq > (seen?.listedAt ?? seq)) return true
  if (seen?.opId === undefined) return false
  if (revision === seen.revision) return causedByOpId !== seen.opId
  if (isReached && kind === 'delete') return true
  return seen.isUnnamed === true && Number(revision) > Number(seen.revision) && !isNamed(seen.opId)
}
