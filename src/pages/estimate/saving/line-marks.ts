// What a part is made of: each line, and what a room says beside its lines. Input that was left comes back by
// these, so that a price typed since into the same room stays.

import { deriveLinkedQuantity } from '../../../core/estimate-calculation/index.ts'
import type {
  EstimateDraft,
  EstimateItem,
  EstimateRoom,
} from '../../../core/estimate-model/types.ts'
import { hashText } from '../../../core/hash-text.ts'
import {
  linesContent,
  roomContent,
  withoutLinkedQuantity,
} from '../../../data/data-source/fingerprint.ts'
import { isBlankLine } from '../facts.ts'
import type { LocalDraftCopy } from './copies.ts'
import { isOrderPart, joinVersions, marksOf } from './part-marks.ts'

/** The mark of a piece that is not there. */
export const ABSENT = ''

/** A short mark of each piece, by the id of its line or room. */
export function pieceMarks({ rooms, commonItems }: EstimateDraft): Map<string, string> {
  const linesOf = (items: EstimateItem[]) =>
    items.map((line) => [line.id, hashText(linesContent([withoutLinkedQuantity(line)]))] as const)
  return new Map([
    ...linesOf(commonItems),
    ...rooms.flatMap((room) => [
      [room.id, hashText(roomContent({ ...room, items: [] }))] as const,
      ...linesOf(room.items),
    ]),
  ])
}

/**
 * The open document with what was typed in the copy; where nobody knows what that was, with all that the copy
 * has. Null: its money is of another kind.
 */
export function withLeftInput(
  { draft, before, pieces }: LocalDraftCopy,
  open: EstimateDraft,
): EstimateDraft | null {
  if (open.currency !== draft.currency) return null
  const parts = new Set(before ? Object.keys(before) : marksOf(draft).keys())
  const own = new Set(pieces ? Object.keys(pieces) : pieceMarks(draft).keys())
  return joinVersions(joinPieces(draft, open, own), open, parts).draft
}

/** The `own` pieces as they stand `here`, all others as they stand `there`. Nameless lines stay: no store has them. */
function joinPieces(
  here: EstimateDraft,
  there: EstimateDraft,
  own: ReadonlySet<string>,
): EstimateDraft {
  const joinLines = (left: EstimateItem[], open: EstimateItem[]) => {
    const find = (lines: EstimateItem[], id: string) => lines.find((line) => line.id === id)
    const isLeft = (line: EstimateItem) => own.has(line.id) || isBlankLine(line)
    return [
      ...open.flatMap((line) => (own.has(line.id) ? (find(left, line.id) ?? []) : line)),
      ...left.filter((line) => isLeft(line) && !find(open, line.id)),
    ]
  }
  const rooms = here.rooms.map((room) => {
    const open = there.rooms.find(({ id }) => id === room.id)
    if (!open) return room
    const items = joinLines(room.items, open.items)
    return withLinkedQuantities({ ...(own.has(room.id) ? room : open), items })
  })
  return { ...here, rooms, commonItems: joinLines(here.commonItems, there.commonItems) }
}

/** Counts linked quantities anew: a line may have been made for another shape of its room. */
function withLinkedQuantities(room: EstimateRoom): EstimateRoom {
  const { calculated } = room.measurement
  const items = room.items.map((line) => {
    const { quantitySource } = line
    return {
      ...line,
      quantity: deriveLinkedQuantity({ quantitySource, calculated }) ?? line.quantity,
    }
  })
  return { ...room, items }
}

/** Whether the very lines and fields that were typed in the copy say something else by now. */
export function isTypedOver({ draft, before, pieces }: LocalDraftCopy, open: EstimateDraft) {
  if (!before || !pieces) return false
  const marksIn = (document: EstimateDraft) =>
    new Map([...marksOf(document), ...pieceMarks(document)])
  const [left, present] = [marksIn(draft), marksIn(open)]
  const former = [
    ...Object.entries(before).filter(([part]) => isOrderPart(part)),
    ...Object.entries(pieces),
  ]
  return former.some(([name, marks]) => {
    const mark = present.get(name) ?? ABSENT
    return mark !== (left.get(name) ?? ABSENT) && !marks.includes(mark)
  })
}
