/*
 * Checks what becomes of input here when somebody else's version of the open estimate arrives.
 * Before a test, revision 1 of a two-room estimate is made the common base; most tests then set
 * the open draft, note what was sent unheard or left, and ask ownPartsBeside about revision 2. A
 * set names the parts to keep, which takeNewerVersion can then leave alone, while null means a
 * conflict. The base lives in module state, so it has to be taken before anything is compared with
 * it. The last test goes through reloadIfChangedFromServer instead.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { leaveAsFound } from '../../../../tests/state-as-found.ts'
import { lineWith } from '../../../core/estimate-model/sample.ts'
import type { EstimateDraft, EstimateItem } from '../../../core/estimate-model/types.ts'
import { emptyDraft } from '../facts.ts'
import { operations } from '../operations.ts'
import { rectangle, roomOf } from '../rooms/sample-room.ts'
import { openDraft, type PageDataSource, state } from '../state.ts'
import type { LocalDraftCopy } from './copies.ts'
import { takeNewerVersion } from './newer-version.ts'
import {
  changedHere,
  learnLeft,
  noteSent,
  ownPartsBeside,
  startRevision,
  takeRevision,
} from './revision.ts'
import { reloadIfChangedFromServer } from './server-changes.ts'

const room = (id: string, unitPriceKopecks = 100) => ({
  ...roomOf(rectangle(4000, 3000)),
  id,
  items: [lineWith({ id: `of ${id}`, unitPriceKopecks }) as unknown as EstimateItem],
})
const flat = (change: Partial<EstimateDraft> = {}): EstimateDraft => ({
  ...emptyDraft(),
  rooms: [room('hall'), room('bath')],
  ...change,
})
const stored = (draft: EstimateDraft, revision: number) => ({ ...draft, id: 'e1', revision })

leaveAsFound(state)
afterEach(() => void vi.unstubAllGlobals())
beforeEach(() => {
  // The function takeNewerVersion calls both, and what they do to the rest of the page plays no
  // part here.
  Object.assign(operations, { upsertCurrentEstimateOption() {}, followStoredEstimate() {} })
  Object.assign(state, { dataSource: { kind: 'web' } as PageDataSource, id: 'e1' })
  // Left input of an earlier test has to go first. The draft and the base are then two separate
  // documents, so an edit of the draft cannot change the base.
  startRevision(null)
  state.draft = flat()
  takeRevision(stored(flat(), 1))
})

const hallFor = (kopecks: number) => flat({ rooms: [room('hall', kopecks), room('bath')] })
const bathFor = (kopecks: number) => flat({ rooms: [room('hall'), room('bath', kopecks)] })
const withKitchen = flat({ rooms: [room('hall'), room('kitchen'), room('bath')] })

const works = (id: string) => [lineWith({ id }) as unknown as EstimateItem]
const photographed = flat()
Object.assign(photographed.rooms[1] ?? {}, { photos: [{ id: 'unseen' }] })

const cases: {
  what: string
  /** Went out without an answer. */
  sent: EstimateDraft
  here?: EstimateDraft
  theirs: EstimateDraft
  /** Each room with its price; null: a conflict. */
  both: string | null
}[] = [
  {
    what: 'both have changed other rooms',
    sent: hallFor(5),
    theirs: bathFor(7),
    both: 'hall 5, bath 7',
  },
  { what: 'both have changed one room', sent: hallFor(5), theirs: hallFor(7), both: null },
  {
    what: 'a room that was changed here is gone there',
    sent: hallFor(5),
    theirs: flat({ rooms: [room('bath')] }),
    both: null,
  },
  {
    what: 'a room that was changed there is gone here',
    sent: flat({ rooms: [room('bath')] }),
    theirs: hallFor(7),
    both: null,
  },
  {
    what: 'the prices have become another money',
    sent: hallFor(5),
    theirs: flat({ currency: 'KZT' }),
    both: null,
  },
  {
    what: 'a price that had arrived unheard was taken back here',
    sent: hallFor(5),
    here: flat(),
    theirs: flat({ rooms: [room('hall', 5), room('bath', 7)] }),
    both: 'hall 100, bath 7',
  },
  {
    what: 'a room that had arrived unheard was taken back here',
    sent: withKitchen,
    here: flat(),
    theirs: withKitchen,
    both: 'hall 100, bath 100',
  },
  {
    what: 'a new room that had arrived unheard was priced there',
    sent: withKitchen,
    theirs: flat({ rooms: [room('hall'), room('kitchen', 7), room('bath')] }),
    both: 'hall 100, kitchen 7, bath 100',
  },
  {
    what: 'both have added the same line',
    sent: flat({ commonItems: works('mine') }),
    theirs: flat({ commonItems: works('theirs') }),
    both: null,
  },
  {
    what: 'both have copied the same room',
    sent: flat({ rooms: [room('hall'), room('copy'), room('bath')] }),
    theirs: flat({ rooms: [room('hall'), room('other-copy'), room('bath')] }),
    both: 'hall 100, copy 100, other-copy 100, bath 100',
  },
  {
    what: 'a room that was removed here has got a photo there',
    sent: flat({ rooms: [room('hall')] }),
    theirs: photographed,
    both: null,
  },
  {
    what: 'a photo has come beside another edit',
    sent: hallFor(5),
    theirs: photographed,
    both: 'hall 5, bath 100',
  },
  {
    what: 'a room was added behind another',
    sent: withKitchen,
    theirs: bathFor(7),
    both: 'hall 100, kitchen 100, bath 7',
  },
]
for (const { what, sent, here = sent, theirs, both } of cases)
  test(`${what}: ${both ?? 'a conflict'}`, () => {
    // The cases share documents such as the one with the kitchen, so the editor gets a clone of
    // its own.
    state.draft = structuredClone(here)
    const estimate = stored(structuredClone(theirs), 2)
    // What was sent may be what the service holds by now. With the hall sent at 5 and taken back
    // to 100 here, a hall at 5 there is no edit by others, and 100 stays.
    noteSent(sent)
    const own = ownPartsBeside(estimate)
    // An empty set is truthy: with no parts of its own the page still takes the newer version, and
    // just null skips it.
    if (own) takeNewerVersion(estimate, own)
    const rooms = state.draft.rooms.map(({ id, items }) => `${id} ${items[0]?.unitPriceKopecks}`)
    expect(own && rooms.join(', ')).toBe(both)
  })

test('each field of the order is joined on its own', () => {
  // Notes and phone are typed here, the advance and the address there. The fields of the customer
  // are parts of their own, so two edits of one customer are no conflict.
  state.draft = flat({ notes: 'Ключ', customer: { ...emptyDraft().customer, phone: '+7' } })
  const customer = { ...emptyDraft().customer, address: 'Лесная, 4', sentToClient: true as const }
  const estimate = stored(flat({ advanceKopecks: 5_000_000, customer }), 2)
  // Were this a conflict, the empty default would take all parts from there, and the notes
  // expected below would be gone.
  takeNewerVersion(estimate, ownPartsBeside(estimate) ?? undefined)
  expect(openDraft()).toMatchObject({
    notes: 'Ключ',
    advanceKopecks: 5_000_000,
    customer: { phone: '+7', address: 'Лесная, 4', sentToClient: true },
  })
})

test('input that was left is joined only where nobody else has changed its parts since', () => {
  state.draft = hallFor(5)
  const left = { savedAt: '', revision: 1, draft: hallFor(5) }
  // Has to be worked out while revision 1 is still the base, before startRevision begins anew with
  // a copy.
  const marks = { before: changedHere(hallFor(5)) ?? {}, pieces: {} }
  const whose = (copy: LocalDraftCopy, theirs: EstimateDraft) => {
    startRevision(1, copy)
    const own = ownPartsBeside(stored(theirs, 2))
    return own && [...own]
  }
  expect(whose({ ...left, ...marks }, bathFor(7))).toEqual(['hall'])
  // The hall at 7 has a mark that the copy does not list as a former one, so somebody else has
  // changed it.
  expect(whose({ ...left, ...marks }, hallFor(7))).toBeNull()
  // Without marks nobody can tell which parts were typed, so even an edit in another room is a
  // conflict.
  expect(whose(left, bathFor(7)), 'a copy without marks').toBeNull()
})

test('a room of left input that had arrived unheard is asked about once it was changed on both sides', () => {
  state.draft = structuredClone(withKitchen)
  const before = changedHere(withKitchen) ?? {}
  const left = { savedAt: '', revision: 1, draft: withKitchen, before, pieces: {} }
  const kitchenFor = (kopecks: number) =>
    flat({ rooms: [room('hall'), room('kitchen', kopecks), room('bath')] })
  startRevision(1, left)
  // The kitchen is there at 7, so the left one had arrived, and here it is still as it was left.
  // The empty set lets the other version win, where null would be a conflict.
  expect(ownPartsBeside(stored(kitchenFor(7), 2)), 'changed there only').toEqual(new Set())
  startRevision(1, left)
  state.draft = kitchenFor(9)
  noteSent(kitchenFor(9))
  expect(ownPartsBeside(stored(kitchenFor(7), 2))).toBeNull()
})

test('a room of left input that arrives only after it was taken up leaves what was typed there since', () => {
  const before = changedHere(withKitchen) ?? {}
  // The base stays revision 1, and the copy is made known beside it. The kitchen at 100 that comes
  // as revision 2 is then recognised as the left one and not as an edit by others, so the 9 typed
  // since stays.
  learnLeft({ savedAt: '', revision: 1, draft: withKitchen, before, pieces: {} })
  const priced = flat({ rooms: [room('hall'), room('kitchen', 9), room('bath')] })
  state.draft = structuredClone(priced)
  noteSent(priced)
  expect(ownPartsBeside(stored(withKitchen, 2))).toEqual(new Set(['kitchen']))
})

test('photos that reach the phone during a conflict are seen before the choice', async () => {
  const works = { checkVisibility: () => false }
  vi.stubGlobal('document', { getElementById: () => works, querySelector: () => null })
  const localPhotos = [{ id: 'from the office' }]
  // A room that is kept takes over the phone's photos just when both lists are there, so the empty
  // list of voice notes is needed too.
  const rooms = flat().rooms.map((room) => ({ ...room, localPhotos, localVoiceNotes: [] }))
  const estimate = { ...stored(flat({ rooms }), 1), syncState: 'conflict' }
  const loadEstimate = async () => ({ ok: true, status: 200, data: { estimate } })
  Object.assign(state, {
    dataSource: { kind: 'local', sync: { lastChanged: ['e1'] }, loadEstimate },
  })
  await reloadIfChangedFromServer()
  expect(openDraft().rooms[0]).toMatchObject({ localPhotos })
})
