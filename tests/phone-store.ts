// A phone's store in memory, behind the limits of the real plugins, and drafts to put into it.

import { memoryFiles } from '../platform/phone-shell/memory-files.ts'
import { memoryDatabase } from '../platform/phone-shell/sqlite.ts'
import { draftOf, roomWith } from '../src/core/estimate-model/sample.ts'
import type { EstimateDraft } from '../src/core/estimate-model/types.ts'
import {
  createLocalRepository,
  type LocalRepositoryOptions,
} from '../src/data/phone-store/repository.ts'
import { selectRows } from '../src/data/phone-store/rows.ts'
import { migrateSchema } from '../src/data/phone-store/schema.ts'
import type { AfterSaveEvent, SqlRow, SqlValue } from '../src/data/phone-store/types.ts'

export async function openTestStore(options: Partial<LocalRepositoryOptions> = {}) {
  // A caller can pass its own database, for example one that already holds rows; the schema is
  // migrated on it as well before the store is made.
  const db = options.db ?? (await memoryDatabase())
  await migrateSchema(db)
  const fileStore = memoryFiles()
  let ids = 0
  // One counter serves all prefixes, so ids never repeat within a store: asking for "a" and then
  // "b" gives a-1 and b-2.
  const idGen = (prefix: string) => {
    ids += 1
    return `${prefix}-${ids}`
  }
  // The options come last, so a test can replace any of the defaults named before them.
  const store = createLocalRepository({ db, fileStore, idGen, sync: true, ...options })
  const events: AfterSaveEvent[] = []
  // Subscribed before the caller gets the store, so the list holds the events of its very first
  // save too.
  store.onAfterSave((event) => events.push(event))
  const rows = (sql: string, parameters?: SqlValue[]) => selectRows<SqlRow>(db, sql, parameters)
  const save = (draft: EstimateDraft, id: string | null = null, expectedRevision?: number) =>
    store.saveEstimate({
      moduleKey: 'm',
      id,
      draft,
      expectedRevision: expectedRevision ?? null,
    })
  return { store, db, files: fileStore.files, fileStore, events, rows, save }
}

/** One room of 12 m² with one line, 6 000 ₽ in all. */
export function draftWith(changes: Partial<EstimateDraft> = {}): EstimateDraft {
  // Prices are in kopecks: 12 × 50 000 = 600 000 kopecks, which is 6 000 ₽.
  const items = [{ label: 'Полотно', quantity: 12, unitPriceKopecks: 50_000 }]
  const rooms = [roomWith({ id: 'room-1', items })]
  // Changes replace whole top-level fields and are not merged into them, which is why `named`
  // spells out every field of the customer.
  return { ...draftOf({ customer: { name: 'Иванов' }, rooms }), ...changes }
}

export const named = (name: string) =>
  draftWith({ customer: { name, phone: '', address: '', date: '', employee: '' } })
