// A conflict as the employee sees it: both versions in short, where they differ, and the choices.

import { USUAL_CURRENCY } from '../../../core/estimate-calculation/index.ts'
import { hasStartSizes, type MeasuredRoom } from '../../../core/estimate-model/index.ts'
import { type Fields, fieldsOf, listOf } from '../../../core/unknown-values.ts'
import { storedDocumentProblem } from '../../phone-store/document-problem.ts'
import { storedEstimateSummary } from '../../phone-store/documents.ts'
import { selectRow, selectRows } from '../../phone-store/rows.ts'
import type {
  ConflictKind,
  ConflictRow,
  DatabaseAdapter,
  EstimateRow,
} from '../../phone-store/types.ts'
import { readRecord } from '../../phone-store/values.ts'
import { customerNameOf, integerOrNull, localDocFromServer, roomsOf } from '../server-document.ts'
import type { ConflictAction, ConflictDescription, ConflictVersionSummary } from '../types.ts'
import { differencesBetween, UNNAMED_ROOM } from './differences.ts'

/** In the order in which they are shown. */
export const CONFLICT_ACTIONS: Record<ConflictKind, ConflictAction[]> = {
  revision: ['mine', 'server', 'copy'],
  delete_rejected: ['server', 'mine', 'copy'],
  deleted_on_server: ['copy', 'server'],
}

/**
 * The type asks for a label for each action, so deleted_on_server has one for 'mine' although
 * CONFLICT_ACTIONS does not offer it there.
 */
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
  unavailable: 'Это действие недоступно для такого конфликта.',
  noServerVersion:
    'Версия сервера ещё не получена. Нажмите «Синхронизировать сейчас» и откройте смету снова.',
  damagedHere: 'Версия на телефоне повреждена, оставить или скопировать её нельзя.',
  damagedThere: 'Версия сервера повреждена, взять её нельзя.',
  withoutAttachments: 'Взять с сервера без этих вложений',
  // The count comes from countOrphans and covers photos and voice notes together.
  attachments: (count: number) =>
    `На телефоне есть вложения удалённых помещений (${count}). Чтобы сохранить их, оставьте свою версию или сохраните её как копию. При выборе сервера эти вложения исчезнут из сметы.`,
}

export function readConflict(db: DatabaseAdapter, estimateId: string): Promise<ConflictRow | null> {
  return selectRow(db, 'SELECT * FROM conflicts WHERE estimate_id = ?', [estimateId])
}

/** The other version as a phone stores it; one that this phone itself had stored needs no change. */
export function serverDocumentOf({ server_doc_json }: ConflictRow): Fields | null {
  // Gives null when nothing readable is stored, which refusalOf then reports as a version not yet
  // received, unless the estimate was deleted on the service.
  const stored = readRecord(server_doc_json)
  if (!stored) return null
  // The unsent mark belongs to the conflict row and must not end up in the document.
  const { unsent, ...record } = stored
  // A record from the service shows itself by a revision or an id at the top level, or by the
  // unsent mark, and is converted. Anything else already has the phone's form and is returned as
  // it is.
  const isRecord = unsent === true || 'revision' in stored || 'id' in stored
  return isRecord ? localDocFromServer(record) : stored
}

/** Why the action is impossible, or null. A version that nobody can open never wins. */
export function refusalOf(
  action: ConflictAction,
  { kind, server_revision }: ConflictRow,
  { local, server }: { local: Fields | null; server: Fields | null },
): string | null {
  if (!CONFLICT_ACTIONS[kind].includes(action)) return TEXT.unavailable
  // In a rejected deletion 'mine' means deleting after all, which works even if the phone's text
  // is damaged.
  const keepsLocal = action === 'copy' || (action === 'mine' && kind !== 'delete_rejected')
  if (keepsLocal && !isSound(local)) return TEXT.damagedHere
  // The service has no version left to wait for, so both a copy and agreeing to the deletion can
  // go ahead without one.
  if (kind === 'deleted_on_server') return null
  // Later steps build on the server's revision, so its text without a whole number for the
  // revision counts as not received.
  if (!server || !Number.isInteger(server_revision)) return TEXT.noServerVersion
  // 'mine' puts the phone's side in place of the server's, so a damaged server version does not
  // stand in its way; 'server' and 'copy' both leave that version in use and need it sound.
  return action === 'mine' || isSound(server) ? null : TEXT.damagedThere
}

const isSound = (document: Fields | null) =>
  document !== null && storedDocumentProblem(document) === null

/**
 * Reads the conflict, the estimate and its attachments without changing them, and returns null if
 * there is no conflict. The actions pass through refusalOf with the same two documents that are
 * summarised, so what is offered fits what is shown.
 */
export async function describeConflict(
  db: DatabaseAdapter,
  estimateId: string,
): Promise<ConflictDescription | null> {
  const conflict = await readConflict(db, estimateId)
  if (!conflict) return null
  const estimate = await selectRow<Pick<EstimateRow, 'doc_json' | 'customer_name'>>(
    db,
    'SELECT doc_json, customer_name FROM estimates WHERE id = ?',
    [estimateId],
  )
  const { kind, message, detected_at, server_revision } = conflict
  // A missing row and unreadable text both end as null here; the summary below then falls back on
  // the customer name from its own column, if there is one.
  const local = readRecord(estimate?.doc_json) ?? null
  const server = serverDocumentOf(conflict)
  const orphans = await countOrphans(db, estimateId, server)
  const actions = CONFLICT_ACTIONS[kind]
    .filter((action) => {
      // With a damaged phone version, for example, 'mine' and 'copy' drop out of a revision
      // conflict and 'server' remains.
      const refusal = refusalOf(action, conflict, { local, server })
      // A copy is offered without the service's version, too: choosing it says what is still missing.
      return refusal === null || (action === 'copy' && refusal === TEXT.noServerVersion)
    })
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
    message: [
      message ?? '',
      ...(isSound(local) ? [] : [TEXT.damagedHere]),
      ...(orphans > 0 ? [TEXT.attachments(orphans)] : []),
    ].join(' '),
    detectedAt: detected_at,
    serverRevision: server_revision,
    local: summariseVersion(local ?? { customer: { name: estimate?.customer_name } }),
    server: server && summariseVersion(server),
    differences: local && server && differencesBetween(local, server),
    actions,
  }
}

/** Photos and notes whose room the service's version does not have. */
async function countOrphans(
  db: DatabaseAdapter,
  estimateId: string,
  server: Fields | null,
): Promise<number> {
  // Without a server version the set stays empty, so each attachment that is not deleted counts as
  // an orphan. The label for 'server' changes only when that version exists.
  const rooms = new Set(server ? roomsOf(server).map(({ id }) => id) : [])
  const attachments = await selectRows<{ room_id: string }>(
    db,
    'SELECT room_id FROM attachments WHERE estimate_id = ? AND deleted_at IS NULL',
    [estimateId],
  )
  return attachments.filter(({ room_id }) => !rooms.has(room_id)).length
}

/**
 * Takes stored data of unknown shape, from either side, so each field is checked and gets a
 * fallback before it is shown.
 */
function summariseVersion(document: Fields): ConflictVersionSummary {
  const { customer, advanceKopecks, currency, commonItems } = document
  const { phone, address, date, employee } = fieldsOf(customer)
  return {
    customerName: customerNameOf(document),
    customer: {
      phone: textOf(phone),
      address: textOf(address),
      date: textOf(date),
      employee: textOf(employee),
    },
    totalKopecks: totalOf(document),
    advanceKopecks: integerOrNull(advanceKopecks) ?? 0,
    currency: typeof currency === 'string' ? currency : USUAL_CURRENCY,
    rooms: roomsOf(document).map((room) => {
      // Square millimetres become square metres and millimetres metres: 12,000,000 gives 12, and
      // 14,000 gives 14. A missing figure or a numeric zero becomes null, so it reads as not
      // measured.
      const { areaMm2, perimeterMm } = figuresOf(room)
      return {
        name: textOf(room.name) || UNNAMED_ROOM,
        areaM2: areaMm2 ? Number(areaMm2) / 1_000_000 : null,
        perimeterM: perimeterMm ? Number(perimeterMm) / 1000 : null,
        items: listOf(room.items).length,
        notes: notesOf(room, room.items),
      }
    }),
    commonItems: listOf(commonItems).length,
    notes: notesOf(document, commonItems),
  }
}

/** The sizes that a new room starts with are nobody's measurement. */
function figuresOf(room: Fields): Fields {
  // hasStartSizes needs a list of corners, so damaged or missing vertices are replaced by whatever
  // listOf makes of them before the room is passed on.
  const { vertices, calculated } = fieldsOf(room.measurement)
  const measured = { ...room, measurement: { vertices: listOf(vertices) } } as MeasuredRoom
  // An empty record leaves area and perimeter undefined, which the summary turns into null.
  return hasStartSizes(measured) ? {} : fieldsOf(calculated)
}

function notesOf({ notes }: Fields, items: unknown): string {
  // Blank notes are dropped before joining, so 'a', '' and 'b' become 'a; b' without a stray
  // separator.
  const ofItems = listOf(items).map((item) => textOf(fieldsOf(item).notes))
  return [textOf(notes), ...ofItems].filter((text) => text !== '').join('; ')
}

const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

/** The versions can be told apart without a total, so a damaged one is shown all the same. */
function totalOf(document: Fields): number | null {
  // The summary can throw on a damaged document; null then stands for an unknown total, which is
  // different from a total of zero.
  try {
    return storedEstimateSummary(document).totalKopecks
  } catch {
    return null
  }
}
