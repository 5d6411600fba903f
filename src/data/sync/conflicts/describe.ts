// A conflict as the employee sees it: both versions in short, and the choices.

import { type Fields, isPlainRecord } from '../../../core/unknown-values.ts'
import { storedEstimateSummary } from '../../phone-store/documents.ts'
import { selectRow, selectRows } from '../../phone-store/rows.ts'
import type {
  ConflictAction,
  ConflictDescription,
  ConflictKind,
  ConflictRow,
  ConflictVersionSummary,
  DatabaseAdapter,
  EstimateRow,
} from '../../phone-store/types.ts'
import { readRecord } from '../../phone-store/values.ts'
import { customerNameOf, localDocFromServer, roomsOf } from '../server-document.ts'

/** In the order in which they are shown. */
export const CONFLICT_ACTIONS: Record<ConflictKind, ConflictAction[]> = {
  revision: ['mine', 'server', 'copy'],
  delete_rejected: ['server', 'mine', 'copy'],
  deleted_on_server: ['copy', 'server'],
}

export const CONFLICT_ACTION_LABELS: Record<ConflictKind, Record<ConflictAction, string>> = {
  revision: {
    mine: 'Оставить мою',
    server: 'Взять с сервера',
    copy: 'Сохранить мою как копию',
  },
  delete_rejected: {
    server: 'Оставить смету (версия сервера)',
    mine: 'Всё равно удалить',
    copy: 'Сохранить мою как копию',
  },
  deleted_on_server: {
    copy: 'Сохранить мою как новую смету',
    server: 'Согласиться с удалением',
    mine: 'Оставить мою',
  },
}

const TEXT = {
  room: 'Помещение',
  withoutAttachments: 'Взять с сервера без этих вложений',
  attachments: (count: number) =>
    ` На телефоне есть вложения удалённых помещений (${count}). Чтобы сохранить их, оставьте свою версию или сохраните её как копию. При выборе сервера эти вложения исчезнут из сметы.`,
}

export function readConflict(db: DatabaseAdapter, estimateId: string): Promise<ConflictRow | null> {
  return selectRow(db, 'SELECT * FROM conflicts WHERE estimate_id = ?', [estimateId])
}

/** A document that the phone had stored stands there as it is; the service's is brought to its form. */
export function serverDocumentOf({ server_doc_json }: ConflictRow): Fields | null {
  const stored = readRecord(server_doc_json)
  if (!stored) return null
  const isRecord = ['revision', 'id', 'unsent'].some((field) => field in stored)
  return isRecord ? localDocFromServer(stored) : stored
}

export async function describeConflict(
  db: DatabaseAdapter,
  estimateId: string,
): Promise<ConflictDescription | null> {
  const conflict = await readConflict(db, estimateId)
  if (!conflict) return null
  const estimate = await selectRow<Pick<EstimateRow, 'doc_json'>>(
    db,
    'SELECT doc_json FROM estimates WHERE id = ?',
    [estimateId],
  )
  const { kind, message, detected_at, server_revision } = conflict
  const server = serverDocumentOf(conflict)
  const orphans = await countOrphans(db, estimateId, server)
  const isChoosable = server !== null && Number.isInteger(server_revision)
  const actions = CONFLICT_ACTIONS[kind]
    .filter((action) => kind === 'deleted_on_server' || action === 'copy' || isChoosable)
    .map((action) => ({
      action,
      label:
        action === 'server' && server && orphans > 0
          ? TEXT.withoutAttachments
          : CONFLICT_ACTION_LABELS[kind][action],
    }))
  return {
    estimateId,
    kind,
    message: (message ?? '') + (orphans > 0 ? TEXT.attachments(orphans) : ''),
    detectedAt: detected_at,
    serverRevision: server_revision,
    local: summariseVersion(readRecord(estimate?.doc_json) ?? {}),
    server: server && summariseVersion(server),
    actions,
  }
}

/** Photos and notes whose room the service's version does not have. */
async function countOrphans(
  db: DatabaseAdapter,
  estimateId: string,
  server: Fields | null,
): Promise<number> {
  const rooms = new Set(server ? roomsOf(server).map(({ id }) => id) : [])
  const attachments = await selectRows<{ room_id: string }>(
    db,
    'SELECT room_id FROM attachments WHERE estimate_id = ? AND deleted_at IS NULL',
    [estimateId],
  )
  return attachments.filter(({ room_id }) => !rooms.has(room_id)).length
}

function summariseVersion(document: Fields): ConflictVersionSummary {
  return {
    customerName: customerNameOf(document),
    totalKopecks: totalOf(document),
    currency: typeof document.currency === 'string' ? document.currency : 'RUB',
    rooms: roomsOf(document).map((room) => {
      const measurement = isPlainRecord(room.measurement) ? room.measurement : {}
      const { areaMm2, perimeterMm } = (measurement.calculated ?? {}) as Record<string, number>
      return {
        name: typeof room.name === 'string' && room.name !== '' ? room.name : TEXT.room,
        areaM2: areaMm2 ? areaMm2 / 1_000_000 : null,
        perimeterM: perimeterMm ? perimeterMm / 1000 : null,
        items: lengthOf(room.items),
      }
    }),
    commonItems: lengthOf(document.commonItems),
  }
}

/** The versions can be told apart without a total, so a damaged one is shown all the same. */
function totalOf(document: Fields): number | null {
  try {
    return storedEstimateSummary(document).totalKopecks
  } catch {
    return null
  }
}

function lengthOf(value: unknown): number {
  return Array.isArray(value) ? value.length : 0
}
