// Brings the service's changes to the phone: estimates, photos and order numbers. It never overwrites
// what the employee has not sent yet.

import type { SqlRow } from '../../phone-store/types.ts'
import { NOT_WHOLE } from '../../received-estimate.ts'
import type { SyncPassResult } from '../types.ts'
import { readCursorRow, readIncomplete } from './cursor.ts'
import { followFeed } from './entries.ts'
import {
  backfillNumbers,
  fetchIncomplete,
  fetchMissingVersions,
  type Lookups,
  leaveWithdrawn,
  replaceDamaged,
} from './gaps.ts'
import { type InboundSyncOptions, type Pass, thrownFailure } from './pass.ts'
import { matchPhotos } from './photos.ts'

export interface InboundSync {
  /**
   * While a pass runs, a call joins it and gets its result, so force has no effect then.
   */
  run(force?: boolean): Promise<SyncPassResult>
  readCursor(): Promise<SqlRow | null>
  readIncomplete(): Promise<string[]>
  readonly isRunning: boolean
}

export function createInboundSync(options: InboundSyncOptions): InboundSync {
  // Two maps, since they hold different revisions by estimate: this one the service's, the other
  // the phone's own. In a shared map, a number sought at server revision 3 would stop the repair
  // of a document at local revision 3.
  const numberLookups: Lookups = new Map()
  const damageLookups: Lookups = new Map()
  // Like the maps above, these two outlive a pass. Made anew each time, they would let the phone
  // wait again for the same entry and begin a broken-off search from the feed's end.
  const awaited = new Set<number>()
  const searches: Pass['searches'] = new Map()
  let running: Promise<SyncPassResult> | null = null

  async function runPass(isForced: boolean): Promise<SyncPassResult> {
    const pass: Pass = {
      ...options,
      now: options.now ?? Date.now,
      isForced,
      changed: new Set(),
      counts: { applied: 0, conflict: 0, own: 0, photos: 0 },
      incomplete: new Set(),
      named: new Set(),
      isInDoubt: false,
      awaited,
      searches,
      list: null,
    }
    const steps = [
      leaveWithdrawn, // First, or a comparison would send these estimates anew, and raise a question.
      followFeed,
      fetchIncomplete,
      fetchMissingVersions,
      (step: Pass) => replaceDamaged(step, damageLookups),
      (step: Pass) => {
        if (step.changed.size > 0) step.afterEstimates?.()
        return matchPhotos(step)
      },
      (step: Pass) => backfillNumbers(step, numberLookups),
    ]
    // Null from a step keeps what is held here, while a later stop takes the place of a storage
    // one.
    let end: SyncPassResult | null = null
    try {
      for (const step of steps) {
        // A phone without room for photos still has room for a number.
        if (end === null || end.kind === 'storage') end = (await step(pass)) ?? end
      }
    } catch (error) {
      console.warn('[sync]', error)
      end = thrownFailure(error)
    }
    const incomplete = [...pass.incomplete]
    const done: SyncPassResult =
      incomplete.length === 0
        ? { kind: 'ok', message: '' }
        : { kind: 'partial', message: NOT_WHOLE, incomplete }
    // Counts and changed estimates go out even after a stop, since earlier steps have already
    // stored them. A stop does hide the partial result, and with it the list of incomplete
    // estimates.
    return { ...(end ?? done), counts: pass.counts, changed: [...pass.changed] }
  }

  return {
    run(force = false) {
      running ??= runPass(force).finally(() => {
        running = null
      })
      return running
    },
    readCursor: () => readCursorRow(options),
    readIncomplete: () => readIncomplete(options),
    get isRunning() {
      return running !== null
    },
  }
}
