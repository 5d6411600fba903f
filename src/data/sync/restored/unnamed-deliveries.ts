// The deliveries that the service has confirmed, until its feed names them. A feed that passes one over, or ends
// without it, belongs to a service that was restored from a backup.

import { dropMark, readMark, writeMark } from '../../phone-store/marks.ts'
import type { DatabaseAdapter } from '../../phone-store/types.ts'
import { type Clock, readRecord } from '../../phone-store/values.ts'

const KEY = 'last_sent'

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

export async function rememberSent(
  db: DatabaseAdapter,
  { opId, isRepeated }: Pick<Delivery, 'opId' | 'isRepeated'>,
  now: Clock,
): Promise<void> {
  const heardMs = now()
  const { deliveries, sinceMs } = await unnamedSent(db)
  await writeUnnamed(db, {
    deliveries: [...deliveries, { opId, heardMs, isRepeated }],
    sinceMs: Math.min(sinceMs, heardMs), // Clocks are set back.
  })
}

export async function unnamedSent(db: DatabaseAdapter): Promise<Unnamed> {
  const { deliveries, sinceMs } = readRecord((await readMark(db, KEY))?.value) ?? {}
  // Earlier versions kept the newest alone.
  if (!Array.isArray(deliveries)) return { deliveries: [], sinceMs: Number.POSITIVE_INFINITY }
  return { deliveries, sinceMs: Number(sinceMs) }
}

/** Whether the feed has gone on to what was sent after a delivery, and has never named that one. */
export function isPassedOver(deliveries: Delivery[], isNamed: (opId: string) => boolean): boolean {
  const isInTurn = ({ opId, isRepeated }: Delivery) => !isRepeated && isNamed(opId)
  const reached = deliveries.slice(0, deliveries.findLastIndex(isInTurn) + 1)
  return reached.some(({ opId }) => !isNamed(opId))
}

/** Without a key: everything has been compared. */
export async function forgetSent(db: DatabaseAdapter, named?: string): Promise<void> {
  const unnamed = await unnamedSent(db)
  const deliveries = unnamed.deliveries.filter(({ opId }) => named !== undefined && opId !== named)
  if (deliveries.length === unnamed.deliveries.length) return
  await (deliveries.length > 0 ? writeUnnamed(db, { ...unnamed, deliveries }) : dropMark(db, KEY))
}

const writeUnnamed = (db: DatabaseAdapter, unnamed: Unnamed) =>
  writeMark(db, KEY, JSON.stringify(unnamed))
