// Brings the service's changes to the phone: estimates, photos and order numbers. It never overwrites
// what the employee has not sent yet.

import type { SqlRow, SyncPassResult } from '../phone-store/types.ts'
import { readCursorRow } from './feed/cursor.ts'
import { followFeed } from './feed/entries.ts'
import { backfillNumbers, fetchMissingVersions, type NumberLookups } from './feed/gaps.ts'
import { type InboundSyncOptions, type Pass, thrownFailure } from './feed/pass.ts'
import { matchPhotos } from './feed/photos.ts'

export type { InboundSyncOptions, PhotoFiles } from './feed/pass.ts'

export interface InboundSync {
  run(): Promise<SyncPassResult>
  readCursor(): Promise<SqlRow | null>
}

export function createInboundSync(options: InboundSyncOptions): InboundSync {
  // Kept for as long as this object lives, whereas the rest of a pass's state is built anew for
  // each run.
  const lookups: NumberLookups = new Map()
  let running: Promise<SyncPassResult> | null = null

  async function runPass(): Promise<SyncPassResult> {
    const pass: Pass = {
      ...options,
      now: options.now ?? Date.now,
      changed: new Set(),
      counts: { applied: 0, conflict: 0, own: 0, photos: 0 },
      list: null,
    }
    const steps = [
      followFeed,
      fetchMissingVersions,
      matchPhotos,
      (step: Pass) => backfillNumbers(step, lookups),
    ]
    let end: SyncPassResult | null = null
    try {
      // The first step that answers with a result ends the pass: once `end` is set, `??=` no
      // longer evaluates its right side, so later steps aren't called.
      for (const step of steps) end ??= await step(pass)
    } catch (error) {
      console.warn('[sync]', error)
      // A thrown error becomes a result like any other, so callers of run get an answer with the
      // counts and changes made up to then.
      end = thrownFailure(error)
    }
    const { kind, message } = end ?? { kind: 'ok', message: '' }
    return { kind, message, counts: pass.counts, changed: [...pass.changed] }
  }

  return {
    run() {
      // Calls made during a pass share its promise, so two passes never overlap here. Clearing it
      // at the end lets the next call start afresh.
      running ??= runPass().finally(() => {
        running = null
      })
      return running
    },
    readCursor: () => readCursorRow(options),
  }
}
