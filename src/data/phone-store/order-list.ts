// The order list. A document is read and summed up when it has changed since the last list, not on
// every call: on a phone a thousand of them take seconds.

import { createTurns } from '../../core/turns.ts'
import type { EstimateListRow } from '../data-source/contract.ts'
import { type ListedDocument, syncFields, toListedDocument } from './documents.ts'
import { selectRows } from './rows.ts'
import type { DatabaseAdapter, EstimateRow } from './types.ts'

/** Whole documents cross the native bridge as one text, so not all of them at once. */
const DOCUMENTS_A_QUERY = 100

type ListedRow = Pick<
  EstimateRow,
  'id' | 'local_revision' | 'updated_at' | 'sync_state' | 'server_number'
>

export interface OrderList {
  read(moduleKey: string): Promise<EstimateListRow[]>
  /** Ids of the estimates whose documents could not be read. */
  damaged(): string[]
  /** Call it after a rollback: a list may have read revisions that were undone with it. */
  forget(): void
}

export function createOrderList(db: DatabaseAdapter, sync: boolean): OrderList {
  let known = new Map<string, { revision: number; document: ListedDocument }>()
  /** One list after another: the second of two finds the documents read. Saves wait for neither. */
  const inTurn = createTurns()

  async function readDocuments(ids: string[], documents: typeof known) {
    const rows = await selectRows<EstimateRow>(
      db,
      `SELECT id, local_revision, customer_name, doc_json FROM estimates
       WHERE id IN (${ids.map(() => '?').join()})`,
      ids,
    )
    for (const row of rows) {
      documents.set(row.id, { revision: row.local_revision, document: toListedDocument(row) })
    }
  }

  async function read(moduleKey: string): Promise<EstimateListRow[]> {
    const documents = known
    const rows = await selectRows<ListedRow>(
      db,
      `SELECT id, local_revision, updated_at, sync_state, server_number FROM estimates
       WHERE module_key = ? AND deleted_at IS NULL ORDER BY updated_at DESC`,
      [moduleKey],
    )
    const changed = rows
      .filter(({ id, local_revision }) => documents.get(id)?.revision !== local_revision)
      .map(({ id }) => id)
    for (let start = 0; start < changed.length; start += DOCUMENTS_A_QUERY) {
      await readDocuments(changed.slice(start, start + DOCUMENTS_A_QUERY), documents)
    }
    return rows.flatMap((row) => {
      const document = documents.get(row.id)?.document
      return document ? [listRow(row, document, sync)] : []
    })
  }

  return {
    read: (moduleKey) => inTurn(() => read(moduleKey)),
    damaged: () => [...known].flatMap(([id, { document }]) => (document.damaged ? [id] : [])),
    forget() {
      known = new Map()
    },
  }
}

function listRow(row: ListedRow, document: ListedDocument, sync: boolean): EstimateListRow {
  const number = document.number ?? row.server_number
  return {
    id: row.id,
    ...document,
    ...(number !== null && { number }),
    updatedAt: row.updated_at,
    ...syncFields(row, sync),
  }
}
