// What the conflict store is given to work with.

import type { StoreChain } from '../../phone-store/chain.ts'
import type { DatabaseAdapter, LocalRepository } from '../../phone-store/types.ts'
import type { Clock } from '../../phone-store/values.ts'

export interface ConflictStoreOptions {
  db: DatabaseAdapter
  transaction: StoreChain['transaction']
  idGen: (prefix: string) => string
  files?: {
    read(path: string): Promise<string>
    write: LocalRepository['writeAttachmentFile']
  }
  sha256?: (base64: string) => Promise<string>
  now?: Clock
  /**
   * Called after the transaction, and only if the choice was carried out. copyId is null when no
   * copy was made.
   */
  afterChange?: (change: { estimateId: string; copyId: string | null }) => void
}
/**
 * The clock is required here, since createConflictStore fills in Date.now where none was given.
 */
export type ConflictWork = ConflictStoreOptions & { now: Clock }
