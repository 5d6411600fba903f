// What the editor takes over from the stored form of its document, so that the screen never calls
// saved what differs from the store. Cards whose room came back as it was sent stay untouched.

import type { EstimateItem, EstimateRoom } from '../../../core/estimate-model/types.ts'
import { isPlainRecord } from '../../../core/unknown-values.ts'
import type { StoredEstimate } from '../../../data/data-source/contract.ts'
import { redraw } from '../edits.ts'
import { isBlankLine, roomById, withOpenAttachments } from '../facts.ts'
import { renderRoomSchemeInto } from '../rooms/scheme.ts'
import { openDraft, state } from '../state.ts'

/** JSON text with sorted keys: equal for values that differ only in the order of their keys. */
const savedDocumentJson = (value: unknown): string => JSON.stringify(value, sortedKeys) ?? ''

function sortedKeys(_key: string, value: unknown) {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return value
  return Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)))
}

export function takeStoredContent(stored: Pick<StoredEstimate, 'rooms' | 'commonItems'>) {
  const draft = openDraft()
  const commonItems = linesText(draft.commonItems) !== linesText(stored.commonItems)
  if (commonItems) {
    const lines = completedLines(stored.commonItems, draft.commonItems)
    draft.commonItems = withBlankLines(lines, draft.commonItems)
  }

  const changed = stored.rooms.filter((room) => roomText(roomById(room.id)) !== roomText(room))
  const before = draft.rooms.map((room) => room.id)
  if (changed.length)
    draft.rooms = stored.rooms.map((room) => {
      const open = roomById(room.id)
      if (!open) return room
      if (!changed.includes(room)) return open
      const items = withBlankLines(completedLines(room.items, open.items), open.items)
      return { ...completed(withOpenAttachments(room), open), items }
    })
  const sameCards = before.join() === draft.rooms.map((room) => room.id).join()
  if (!sameCards) redraw()
  else if (changed.length || commonItems)
    redraw({ roomIds: changed.map((room) => room.id), commonItems })
}

/** A store cleans what it gets and takes nothing away: what a part lacks was lost on the way back. */
function completed<Part>(stored: Part, open: Part): Part {
  if (!isPlainRecord(stored) || !isPlainRecord(open))
    return isAbsent(open) || (!isAbsent(stored) && typeof stored === typeof open) ? stored : open
  const names = Object.keys({ ...open, ...stored })
  return Object.fromEntries(
    names.map((name) => [name, completed(stored[name], open[name])]),
  ) as Part
}

const isAbsent = (value: unknown) => value === undefined || value === null

const completedLines = (stored: EstimateItem[], open: EstimateItem[]) =>
  stored.map((item) => completed(item, open.find(({ id }) => id === item.id) ?? item))

/** The service's word on ceiling levels, openings and obstacles; the phone trusts its own check. */
export function takeFeatureChecks(rooms: EstimateRoom[]) {
  for (const { id, featuresValidation = null } of rooms) {
    const room = roomById(id)
    if (!room) continue
    if (
      savedDocumentJson(room.featuresValidation ?? null) === savedDocumentJson(featuresValidation)
    )
      continue
    if (featuresValidation) room.featuresValidation = featuresValidation
    else delete room.featuresValidation
    const panel = state.roomDom.get(id)?.schemeContainer
    if (panel) renderRoomSchemeInto(panel, room)
  }
}

/** A line that is still being typed is never compared, and never lost. */
export const withBlankLines = (stored: EstimateItem[] = [], open: EstimateItem[] = []) => [
  ...stored.filter((item) => !isBlankLine(item)),
  ...open.filter(isBlankLine),
]

/** Blanks at the ends do not count: taking them away would join the words of who is typing. */
const linesText = (items: EstimateItem[] = []) =>
  savedDocumentJson(
    items
      .filter((item) => !isBlankLine(item))
      .map((item) => ({
        ...item,
        label: item.label.trim(),
        unit: item.unit?.trim(),
        notes: item.notes?.trim(),
      })),
  )

/** A room that was never measured gets its source only from the store. */
const roomText = (room: EstimateRoom | undefined) =>
  room &&
  savedDocumentJson([
    room.measurement,
    room.dimensionsConfirmed,
    room.activeMeasurementSource ?? 'sketch',
  ]) + linesText(room.items)
