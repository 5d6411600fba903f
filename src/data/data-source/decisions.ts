// What the page decides about saving, recovering, copying and sorting estimates, alike on the web
// and on the phone. Nothing here touches storage, the network or the page.

import { aiAvailability } from '../../core/company-status.ts'
import type { EstimateItem } from '../../core/estimate-model/types.ts'
import { type Fields, isPlainRecord, isRecordList } from '../../core/unknown-values.ts'
import type { NetworkSession, SessionStatus } from '../network-session/types.ts'
import type { DataSource, RoomAttachments } from './contract.ts'
import { isSameDocument } from './fingerprint.ts'

export { canonical, draftFingerprint } from './fingerprint.ts'

const TEXT = {
  copy: (name: string) => `${name} (копия)`,
  unnamedRoom: 'Помещение',
  measured: (date: string) => `Замер: ${date}`,
  noDate: 'Дата замера не указана',
}

/**
 * What the stores keep by a room's id, beside the document. A copied room must never show or delete
 * the photos of the room that it came from.
 */
export const ROOM_ATTACHMENT_FIELDS = [
  'photos',
  'visualization',
  'localPhotos',
  'localVoiceNotes',
] as const satisfies (keyof RoomAttachments)[]

type SaveOutcome = 'resave' | 'failed' | 'still-dirty' | 'saved'

export function saveOutcome(save: {
  ok: boolean
  /** Another save was asked for while this one ran. */
  saveAgain: boolean
  editedDuringSave: boolean
}): SaveOutcome {
  if (save.saveAgain) return 'resave'
  if (!save.ok) return 'failed'
  return save.editedDuringSave ? 'still-dirty' : 'saved'
}

type LocalDraftDecision = 'none' | 'discard' | 'restore' | 'restore-over-newer'

/** What becomes of the unsaved copy when its estimate opens. */
export function localDraftDecision({
  local,
  estimate,
  meaningful,
  isTypedOver = false,
}: {
  local: { revision?: number | null; draft: object } | null | undefined
  estimate: { revision?: number | null }
  /** Whether the copy holds anything at all. */
  meaningful: boolean
  /** The estimate has something else by now in the very places that were typed in. */
  isTypedOver?: boolean
}): LocalDraftDecision {
  if (!local) return 'none'
  if (!meaningful || isSameDocument(local.draft, estimate)) return 'discard'
  // A save may have been stored while the app closed, so another revision alone discards nothing.
  // And a service restored from a backup reaches the same revision again.
  return local.revision === estimate.revision && !isTypedOver ? 'restore' : 'restore-over-newer'
}

/** Whether an unsaved copy can be compared and restored at all. */
export function draftShapeUsable(draft: unknown): boolean {
  if (!isPlainRecord(draft) || !isPlainRecord(draft.customer)) return false
  return (
    typeof draft.customer.name === 'string' &&
    isRecordList(draft.commonItems) &&
    isRecordList(draft.rooms) &&
    draft.rooms.every(roomShapeUsable)
  )
}

function roomShapeUsable({ name, items, measurement }: Fields): boolean {
  return (
    typeof name === 'string' &&
    isRecordList(items) &&
    isPlainRecord(measurement) &&
    isRecordList(measurement.vertices) &&
    (measurement.cutouts === undefined || isRecordList(measurement.cutouts))
  )
}

function withoutAttachments<Room extends object>(room: Room): Room {
  const rest = { ...room }
  for (const field of ROOM_ATTACHMENT_FIELDS) Reflect.deleteProperty(rest, field)
  return rest
}

export function cloneRoomWithoutAttachments<
  Room extends { id: string; name?: string; items?: EstimateItem[] },
>(sourceRoom: Room, newId: (prefix: string) => string): Room {
  const room = structuredClone(withoutAttachments(sourceRoom))
  return {
    ...room,
    id: newId('room'),
    name: TEXT.copy(sourceRoom.name?.trim() || TEXT.unnamedRoom),
    items: (room.items ?? []).map((item) => ({ ...item, id: newId('item') })),
  }
}

interface Order {
  id?: string
  number?: unknown
  customer?: { date?: unknown } | null
}

/** The order's own date; the time of a write or a synchronisation says nothing about the order. */
export function estimateMeasurementDate(estimate: Order): string | null {
  const date = estimate.customer?.date
  if (typeof date !== 'string' || !/^\d{4}-\d{2}-\d{2}$/.test(date)) return null
  const day = new Date(`${date}T00:00:00Z`)
  // The thirtieth of February reads as a day of March.
  return !Number.isNaN(day.getTime()) && day.toISOString().startsWith(date) ? date : null
}

export function estimateOrderDateLabel(estimate: Order): string {
  const date = estimateMeasurementDate(estimate)
  return date ? TEXT.measured(date.split('-').reverse().join('.')) : TEXT.noDate
}

/** Newest measurement first, then the highest number. */
export function compareEstimateOrders(a: Order, b: Order): number {
  return (
    compareTexts(estimateMeasurementDate(b) ?? '', estimateMeasurementDate(a) ?? '') ||
    orderNumber(b) - orderNumber(a) ||
    compareTexts(a.id ?? '', b.id ?? '')
  )
}

function orderNumber({ number }: Order): number {
  return Number.isInteger(number) ? (number as number) : 0
}

function compareTexts(a: string, b: string): number {
  if (a === b) return 0
  return a < b ? -1 : 1
}

/** Signing in alone switches nothing on: the session says what the service offers to it. */
export function operationAvailable(
  kind: DataSource['kind'],
  session: Pick<SessionStatus, 'authenticated' | 'reachable' | 'operations'> | null | undefined,
  operation: 'ai' | 'company' | 'photos' | 'release' | 'threeD' | 'voice',
): boolean {
  if (kind !== 'local') return kind === 'web'
  const offered: Partial<Record<typeof operation, boolean>> = session?.operations ?? {}
  return (
    session?.authenticated === true && session.reachable === true && offered[operation] === true
  )
}

/**
 * Whether the employee on this phone can use the AI, whichever page asks. An access token that has run out is no
 * missing connection: the next request renews it.
 */
export function phoneAiState(
  session: Pick<NetworkSession, 'profile' | 'status'> | undefined,
  isOnline: boolean,
) {
  const { reachable = false, revoked } = session?.status ?? {}
  return aiAvailability({
    authenticated: Boolean(session?.profile) && !revoked,
    authorized: session?.profile?.company.aiAuthorized,
    reachable: reachable && isOnline,
  })
}
