// The deliveries that the service has confirmed, until its feed names them. A feed that passes one over, or ends
// without it, belongs to a service that was restored from a backup.

import { dropMark, readMark, writeMark } from '../../phone-store/marks.ts'
import { selectRows } from '../../phone-store/rows.ts'
import type { DatabaseAdapter } from '../../phone-store/types.ts'
import { type Clock, readRecord } from '../../phone-store/values.ts'

/** The mark of the first answer's time. */
const SINCE = 'unnamed_since'

/** Begins the mark that each delivery has of its own: in one list, every save would write all earlier ones anew. */
const PREFIX = 'unnamed:'
const IS_DELIVERY = `key GLOB '${PREFIX}*'`

interface Delivery {
  opId: string
  heardMs: number
  /** It may have arrived before others that were confirmed earlier. */
  isRepeated: boolean
}

interface Unnamed {
  /** In the order of their answers. */
  deliveries: Delivery[]
  /**
   * When the first delivery was confirmed since the feed had last named them all. It stays when that one is named and
   * others are not.
   */
  sinceMs: number
}

/** Inside the caller's transaction. */
export async function rememberSent(
  db: DatabaseAdapter,
  { opId, isRepeated }: Pick<Delivery, 'opId' | 'isRepeated'>,
  now: Clock,
): Promise<void> {
  const heardMs = now()
  // A later answer may have an earlier time: clocks are set back.
  if (heardMs < (await readSince(db))) await writeMark(db, SINCE, String(heardMs))
  await writeMark(db, PREFIX + opId, JSON.stringify({ opId, heardMs, isRepeated }))
}

export async function unnamedSent(db: DatabaseAdapter): Promise<Unnamed> {
  const sinceMs = await readSince(db)
  const sql = `SELECT value FROM meta WHERE ${IS_DELIVERY} ORDER BY rowid`
  const marks = await selectRows<{ value: string }>(db, sql)
  const deliveries = marks.flatMap(({ value }) => readRecord(value) ?? []) as unknown as Delivery[]
  return { deliveries, sinceMs }
}

export interface UnnamedSave {
  opId: string
  estimateId: string
  /** The revision that the save has made on the service. */
  revision: number
}

/** Unnamed saves whose text the phone still shows as it went out. */
export async function unnamedSaves(db: DatabaseAdapter): Promise<UnnamedSave[]> {
  const { deliveries } = await unnamedSent(db)
  return selectRows(
    db,
    `SELECT op_id AS opId, estimate_id AS estimateId, base_revision + 1 AS revision
     FROM outbox JOIN estimates ON estimates.id = estimate_id
     WHERE op = 'estimate.upsert' AND local_version = local_revision
       AND op_id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(deliveries.map(({ opId }) => opId))],
  )
}

const readSince = async (db: DatabaseAdapter): Promise<number> =>
  Number((await readMark(db, SINCE))?.value ?? Number.POSITIVE_INFINITY)

/** Whether the feed has gone on to what was sent after a delivery, and has never named that one. */
export function isPassedOver(deliveries: Delivery[], isNamed: (opId: string) => boolean): boolean {
  const isInTurn = ({ opId, isRepeated }: Delivery) => !isRepeated && isNamed(opId)
  const reached = deliveries.slice(0, deliveries.findLastIndex(isInTurn) + 1)
  return reached.some(({ opId }) => !isNamed(opId))
}

/** Inside the caller's transaction. The feed has named this delivery, or, with none given, all has been compared. */
export async function forgetSent(db: DatabaseAdapter, named?: string): Promise<void> {
  if (named === undefined) await db.run(`DELETE FROM meta WHERE ${IS_DELIVERY}`)
  else await dropMark(db, PREFIX + named)
  await db.run(
    `DELETE FROM meta WHERE key = '${SINCE}' AND NOT EXISTS (SELECT 1 FROM meta WHERE ${IS_DELIVERY})`,
  )
}
