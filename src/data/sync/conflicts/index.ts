// Estimates that went two ways, on the phone and on the service: what they look like, and the
// employee's choice between them. Every choice keeps the other version in an archive.

import { selectRows } from '../../phone-store/rows.ts'
import type { SqlRow } from '../../phone-store/types.ts'
import type { ConflictAction, ConflictDescription, ConflictResolution } from '../types.ts'
import * as describing from './describe.ts'
import { resolveConflict } from './resolve.ts'
import type { ConflictStoreOptions, ConflictWork } from './work.ts'

export { CONFLICT_ACTION_LABELS, CONFLICT_ACTIONS } from './describe.ts'

interface ConflictStore {
  getConflict(estimateId: string): Promise<ConflictDescription | null>
  /** `expected` is the conflict as the screen showed it. */
  resolve(
    estimateId: string,
    action: ConflictAction,
    expected?: Pick<ConflictDescription, 'detectedAt' | 'serverRevision' | 'kind'>,
  ): Promise<ConflictResolution>
  archived(estimateId: string): Promise<SqlRow[]>
}

export function createConflictStore(options: ConflictStoreOptions): ConflictStore {
  const work: ConflictWork = { ...options, now: options.now ?? Date.now }
  const { db, transaction, afterChange = () => {} } = work
  return {
    getConflict: (estimateId) => describing.describeConflict(db, estimateId),
    async resolve(estimateId, action, expected) {
      const resolution = await transaction(() =>
        resolveConflict(work, estimateId, action, expected),
      )
      if (resolution.ok) afterChange({ estimateId, copyId: resolution.copyId })
      return resolution
    },
    archived: (estimateId) =>
      selectRows(db, 'SELECT * FROM conflict_archive WHERE estimate_id = ? ORDER BY id', [
        estimateId,
      ]),
  }
}
