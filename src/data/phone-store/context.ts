// What the parts of one store share.

import type { SourceResult } from '../data-source/contract.ts'
import { messageOf } from '../failure-message.ts'
import type { StoreChain } from './chain.ts'
import type { AfterSaveEvent, AttachmentFileStore, DatabaseAdapter } from './types.ts'
import type { Clock } from './values.ts'

export interface StoreContext extends StoreChain {
  db: DatabaseAdapter
  fileStore: AttachmentFileStore
  idGen(prefix: string): string
  attachmentRoot: string
  /** Whether an employee is signed in, so that changes have to reach the service. */
  sync: boolean
  now: Clock
  /** Call it after the commit: it starts the sending. */
  notify(event: AfterSaveEvent): void
}

export function answered<Data extends object>(data: Data): SourceResult<Data> {
  return { ok: true, status: 200, data }
}

export function refused(status: number, error: string): SourceResult<never> {
  return { ok: false, status, data: { error } as SourceResult<never>['data'] }
}

/** Whatever fails inside becomes an answer with the given sentence around the reason. */
export async function guarded<Data extends object>(
  sentence: (reason: string) => string,
  work: () => Promise<SourceResult<Data>>,
): Promise<SourceResult<Data>> {
  try {
    return await work()
  } catch (error) {
    return refused(0, sentence(messageOf(error)))
  }
}
