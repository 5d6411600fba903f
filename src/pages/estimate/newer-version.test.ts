/*
 * Checks how an estimate edited here is joined with a newer version from somebody else. Each case
 * begins from the same two-room estimate, given as revision 1, then puts a local draft beside a
 * revision 2. `ownPartsBeside` either finds a conflict or names the parts to keep, and
 * `takeNewerVersion` builds the joined draft from them. The result is compared as a short text of
 * room ids and prices, so the order of the rooms counts too.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { lineWith } from '../../core/estimate-model/sample.ts'
import type { EstimateDraft, EstimateItem } from '../../core/estimate-model/types.ts'
import { emptyDraft } from './facts.ts'
import { takeNewerVersion } from './newer-version.ts'
import { operations } from './operations.ts'
import { noteSent, ownPartsBeside, startRevision, takeRevision } from './revision.ts'
import { rectangle, roomOf } from './rooms/sample-room.ts'
import { type PageDataSource, state } from './state.ts'

/**
 * Each room has a single line, with an id derived from the room's, so a price is enough to tell
 * whose version of the room was taken.
 */
const room = (id: string, unitPriceKopecks = 100) => ({
  ...roomOf(rectangle(4000, 3000)),
  id,
  items: [lineWith({ id: `of ${id}`, unitPriceKopecks }) as unknown as EstimateItem],
})
/**
 * `change` is spread last and replaces whole fields: a case that passes `rooms` has to list every
 * room it wants.
 */
const flat = (change: Partial<EstimateDraft> = {}): EstimateDraft => ({
  ...emptyDraft(),
  rooms: [room('hall'), room('bath')],
  ...change,
})
const stored = (draft: EstimateDraft, revision: number) => ({ ...draft, id: 'e1', revision })

// The joining calls these page operations, so stubs stand in for the real drawing. The draft and
// revision 1 come from two separate `flat()` calls with equal content: nothing counts as changed
// here until a case sets its own draft.
beforeEach(() => {
  Object.assign(operations, {
    renderAll: vi.fn(),
    renderParts: vi.fn(),
    upsertCurrentEstimateOption() {},
    followStoredEstimate() {},
  })
  Object.assign(state, { dataSource: { kind: 'web' } as PageDataSource, id: 'e1' })
  startRevision(null)
  state.draft = flat()
  takeRevision(stored(flat(), 1))
})

const hallFor = (kopecks: number) => flat({ rooms: [room('hall', kopecks), room('bath')] })
const bathFor = (kopecks: number) => flat({ rooms: [room('hall'), room('bath', kopecks)] })
const withKitchen = flat({ rooms: [room('hall'), room('kitchen'), room('bath')] })

/**
 * Without `here`, the draft has stayed as it was sent. The two "unheard" cases set it apart: the
 * newer version already contains what was sent, while the editor has gone back to the former
 * state. That must not pass for somebody else's change.
 */
const cases: {
  what: string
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
    what: 'a room was added behind another',
    sent: withKitchen,
    theirs: bathFor(7),
    both: 'hall 100, kitchen 100, bath 7',
  },
]
for (const { what, sent, here = sent, theirs, both } of cases)
  test(`${what}: ${both ?? 'a conflict'}`, () => {
    // Cases share drafts such as `withKitchen`, and joining keeps and changes room objects of the
    // open draft. The clones keep one case from altering the next.
    state.draft = structuredClone(here)
    const estimate = stored(structuredClone(theirs), 2)
    // The next call gets only the estimate, so the sent draft has to be noted before it.
    noteSent(sent)
    const own = ownPartsBeside(estimate)
    if (own) takeNewerVersion(estimate, own)
    const rooms = state.draft.rooms.map(({ id, items }) => `${id} ${items[0]?.unitPriceKopecks}`)
    // A conflict leaves `own` null, and `&&` passes that null on to match `both`. An empty set is
    // truthy, so having no changes of one's own still compares the rooms.
    expect(own && rooms.join(', ')).toBe(both)
  })
