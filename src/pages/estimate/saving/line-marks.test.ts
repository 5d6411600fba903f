/*
 * Checks how input that was left in a safety copy is joined to a document that has changed since.
 * A case describes up to three versions as edits of one small estimate: what was sent without an
 * answer, what was left, and what is open now. The first two go through the page's shared state in
 * copyOf, which gives a copy with real marks; isTypedOver and withLeftInput then get that copy and
 * the open version. The steps in copyOf must keep their order, for the marks are measured against
 * the revision that is taken there first.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { leaveAsFound } from '../../../../tests/state-as-found.ts'
import { lineWith } from '../../../core/estimate-model/sample.ts'
import type { EstimateDraft, EstimateItem } from '../../../core/estimate-model/types.ts'
import { emptyDraft } from '../facts.ts'
import { rectangle, roomOf } from '../rooms/sample-room.ts'
import { revalidateMeasurement } from '../rooms/shape/verdicts.ts'
import { type PageDataSource, state } from '../state.ts'
import type { LocalDraftCopy } from './copies.ts'
import { isTypedOver, withLeftInput } from './line-marks.ts'
import { writeLocalDraft } from './recovery.ts'
import { startRevision, takeRevision } from './revision.ts'
import { nextSave } from './save-requests.ts'

leaveAsFound(state)
beforeAll(() => void vi.stubGlobal('document', { querySelector: () => ({ value: '' }) }))
afterAll(() => void vi.unstubAllGlobals())

/**
 * The label is the id, since a nameless line counts as blank and is joined by another rule. What
 * is in more comes last, so a case can still empty the label.
 */
const line = (id: string, more: Partial<EstimateItem> = {}) =>
  ({ ...lineWith({ id }), label: id, unitPriceKopecks: 100, ...more }) as EstimateItem

function given(): EstimateDraft {
  const area = { quantitySource: 'area', quantity: 12 } as const
  const hall = { ...roomOf(rectangle(4000, 3000)), id: 'hall' }
  const rooms = [
    { ...hall, items: [line('canvas', area), line('lamps')] },
    { ...roomOf(rectangle(2000, 2000)), id: 'bath', items: [line('pipe')] },
  ]
  return { ...emptyDraft(), rooms, commonItems: [line('visit')] }
}

type Change = (draft: EstimateDraft) => unknown
/**
 * Edits a fresh document in place and drops what the edit returns, so push and pop fit as edits
 * and no two versions share a line.
 */
const changed = (change: Change) => {
  const draft = given()
  change(draft)
  return draft
}

/** A safety copy of `draft`, written over the given document once `sent` has gone out without an answer. */
function copyOf(draft: EstimateDraft, sent?: EstimateDraft): LocalDraftCopy {
  Object.assign(state, { dataSource: { kind: 'local' } as PageDataSource, draft: given() })
  takeRevision({ ...given(), id: 'e1', revision: 1 })
  state.draft = sent ?? null
  // Makes this version count as sent. No answer is handed back, so its marks have to stand beside
  // those of the stored document as a state that the service may hold.
  if (sent) nextSave()
  state.draft = draft
  return writeLocalDraft().copy
}

const price =
  (room: number, place: number, unitPriceKopecks: number): Change =>
  ({ rooms }) =>
    Object.assign(rooms[room]?.items[place] ?? {}, { unitPriceKopecks })
const widen: Change = ({ rooms }) => {
  const [hall] = rooms
  if (!hall) return
  hall.measurement.vertices = rectangle(5000, 3000)
  // The contour alone is not enough: the joined room counts its linked quantities from the
  // calculated values, which have to follow the new shape. 5 m by 3 m then give 15 for the line
  // that still says 12 in the open document.
  revalidateMeasurement(hall)
  Object.assign(hall.items[0] ?? {}, { quantity: 15 })
}

/** Each line with its quantity and price in kopecks, by rooms. */
const linesOf = ({ rooms, commonItems }: EstimateDraft) =>
  [...rooms.map(({ items }) => items), commonItems].map((items) =>
    items
      .map(({ id, quantity, unitPriceKopecks }) => `${id} ${quantity}*${unitPriceKopecks}`)
      .join(),
  )

const [canvas, lamps, pipe, visit] = ['canvas 12*100', 'lamps 1*100', 'pipe 1*100', 'visit 1*100']
const cases: {
  what: string
  sent?: Change
  left: Change
  since: Change
  lines: string[]
  isTypedOver?: boolean
}[] = [
  {
    what: 'another line of the room was priced',
    left: price(0, 0, 200),
    since: price(0, 1, 300),
    lines: ['canvas 12*200,lamps 1*300', pipe, visit],
  },
  {
    what: 'the very line was priced',
    left: price(0, 1, 200),
    since: price(0, 1, 300),
    lines: [`${canvas},lamps 1*200`, pipe, visit],
    isTypedOver: true,
  },
  {
    what: 'the same was typed anew',
    left: price(0, 1, 200),
    since: price(0, 1, 200),
    lines: [`${canvas},lamps 1*200`, pipe, visit],
  },
  {
    what: 'a line that follows the measured shape was priced',
    left: widen,
    since: price(0, 0, 300),
    lines: [`canvas 15*300,${lamps}`, pipe, visit],
  },
  {
    what: 'a line was added beside the left one, and another has no name yet',
    left: ({ commonItems }) => commonItems.push(line('dismantling')),
    since: ({ commonItems }) => commonItems.push(line('delivery'), line('new', { label: '' })),
    lines: [`${canvas},${lamps}`, pipe, `${visit},delivery 1*100,new 1*100,dismantling 1*100`],
  },
  {
    what: 'nothing happened in the room that was removed',
    left: ({ rooms }) => rooms.pop(),
    since: price(0, 1, 300),
    lines: [`${canvas},lamps 1*300`, visit],
  },
  {
    what: 'the room that was removed was priced',
    left: ({ rooms }) => rooms.pop(),
    since: price(1, 0, 300),
    lines: [`${canvas},${lamps}`, visit],
    isTypedOver: true,
  },
  {
    what: 'a line that was taken out again had arrived unheard',
    // The copy equals the stored document, but the open one has the chandelier of the unheard
    // save. Its mark is among the known ones, so nothing was typed over, and the join takes the
    // line out again.
    sent: ({ rooms }) => rooms[0]?.items.push(line('chandelier')),
    left: () => {},
    since: ({ rooms }) => rooms[0]?.items.push(line('chandelier')),
    lines: [`${canvas},${lamps}`, pipe, visit],
  },
  {
    what: 'a price that was taken back had arrived unheard',
    sent: price(0, 1, 900),
    left: () => {},
    since: price(0, 1, 900),
    lines: [`${canvas},${lamps}`, pipe, visit],
  },
  {
    what: 'a line that was taken out again had arrived unheard, and was priced',
    sent: ({ rooms }) => rooms[0]?.items.push(line('chandelier')),
    left: () => {},
    // The price of 900 gives the line a mark that neither the stored nor the sent version had, so
    // it counts as typed over, though the join still drops the line.
    since: ({ rooms }) => rooms[0]?.items.push(line('chandelier', { unitPriceKopecks: 900 })),
    lines: [`${canvas},${lamps}`, pipe, visit],
    isTypedOver: true,
  },
]
test.each(cases)('input that was left comes back after $what', (since) => {
  const copy = copyOf(changed(since.left), since.sent && changed(since.sent))
  const open = changed(since.since)
  expect(isTypedOver(copy, open)).toBe(since.isTypedOver ?? false)
  const joined = withLeftInput(copy, open)
  expect(joined && linesOf(joined)).toEqual(since.lines)
})

test('a text that was typed anew is asked about, one beside it stays', () => {
  const copy = copyOf({ ...given(), notes: 'Ключ у соседки' })
  const since = { ...given(), advanceKopecks: 500_000 }
  expect(isTypedOver(copy, since)).toBe(false)
  expect(withLeftInput(copy, since)).toMatchObject({
    notes: 'Ключ у соседки',
    advanceKopecks: 500_000,
  })
  expect(isTypedOver(copy, { ...since, notes: 'Домофон 12' })).toBe(true)
})

test('input that went on from left input comes back line by line, too', () => {
  const first = copyOf(changed(price(0, 1, 200)))
  // A clone, for the draft that is edited below is the copy's own object, and the left version
  // must stay as it was.
  startRevision(1, structuredClone(first))
  state.draft = first.draft
  state.draft.rooms[0]?.items.push(line('rail'))
  state.draft.rooms[1]?.items.pop()
  const { copy } = writeLocalDraft()
  const joined = withLeftInput(copy, changed(price(0, 0, 300)))
  // The price of 200 was typed before the first copy and still counts as own in the second. The
  // bath, emptied here, gives the empty string.
  expect(joined && linesOf(joined)).toEqual([`canvas 12*300,lamps 1*200,rail 1*100`, '', visit])
})
