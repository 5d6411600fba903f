/*
 * Feeds `receivedEstimate` with answers of the project's own service, whole ones and ones with
 * parts taken away. The first half spreads a change over one estimate that is stored once and
 * shared, and asks only whether the result is null. The second half stores an order for most
 * tests, strips or spoils it, and checks that gaps are filled just where the summary proves them
 * empty.
 */
import { expect, test } from 'vitest'
import { createService } from '../../platform/service/index.ts'
import { draft, MODULE, signIn } from '../../platform/service/test-client.ts'
import { withoutEmpty } from '../../tests/terse-answers.ts'
import { lineWith } from '../core/estimate-model/sample.ts'
import type { Fields } from '../core/unknown-values.ts'
import { isSameDocument } from './data-source/fingerprint.ts'
import { receivedEstimate } from './received-estimate.ts'

const service = await createService()
const owner = await signIn(service, 'owner')
const { estimate } = (
  await owner('POST', '/api/admin/estimates', { moduleKey: MODULE, estimate: draft('Дом') })
).body as { estimate: { rooms: object[] } }

/**
 * Lays the changes over each room in a copy, so the shared estimate stays intact for the other
 * cases. A change to `undefined` hides the stored value, and the reader takes it for a missing
 * one.
 */
const rooms = (changes: object) => ({
  rooms: estimate.rooms.map((room) => ({ ...room, ...changes })),
})
const [room] = estimate.rooms as { measurement: { vertices: object[] }; items: object[] }[]
/**
 * Changes the first corner alone: one bad corner has to be enough to keep the whole estimate out.
 */
const corner = (changes: object) => {
  const [first, ...others] = room?.measurement.vertices ?? []
  return { measurement: { ...room?.measurement, vertices: [{ ...first, ...changes }, ...others] } }
}
const line = (changes: object) => ({ items: [{ ...lineWith({ id: 'line' }), ...changes }] })

/**
 * Each name in the inner list gives two cases, twelve in all. The summary goes together with the
 * part, because with it an empty part could be filled in again. The wrong `id` is a number, since
 * any text that isn't empty passes as an id.
 */
const cases: [isWhole: boolean, what: string, changes: object][] = [
  [true, 'as the service sends it', {}],
  [true, 'without what has a default', { currency: undefined, customer: undefined, notes: null }],
  [true, 'with lines, and a price that nobody knows', rooms(line({ unitPriceKopecks: null }))],
  [true, 'without the photos that are kept beside it', rooms({ photos: undefined })],
  ...['id', 'revision', 'rooms', 'commonItems', 'discount', 'advanceKopecks'].flatMap(
    (name): [boolean, string, object][] => [
      [false, `without ${name}, and without a summary`, { [name]: undefined, summary: undefined }],
      [false, `with a text as ${name}`, { [name]: name === 'id' ? 7 : 'нет' }],
    ],
  ),
  [false, 'with a customer who lost the name', { customer: { phone: '+7' } }],
  [false, 'without the works of a room', rooms({ items: undefined })],
  [false, 'with a drawing that lost its lengths', rooms({ contourMeasurement: { angles: {} } })],
  [false, 'with a nameless room', rooms({ name: null })],
  [false, 'with a room that lost its measurement', rooms({ measurement: undefined })],
  [false, 'with a corner that lost its place', rooms(corner({ xMm: null }))],
  [false, 'with a work that is none', { commonItems: [null] }],
  [false, 'with a line that lost its name', rooms(line({ label: null }))],
  [false, 'with a line that lost its price', rooms(line({ unitPriceKopecks: undefined }))],
  [false, 'with photos that are no list', rooms({ photos: 'нет' })],
]
// Nothing is passed as `asked`, so a lost id can't be made up from the question.
for (const [isWhole, what, changes] of cases)
  test(`an estimate ${what} is ${isWhole ? 'whole' : 'kept out'}`, () =>
    expect(receivedEstimate({ ...estimate, ...changes }) !== null).toBe(isWhole))

// ---- What a service may leave out ----

const stored = async (changes: object) => {
  const body = { moduleKey: MODULE, estimate: { ...draft('Дом'), ...changes } }
  return ((await owner('POST', '/api/admin/estimates', body)).body as { estimate: Fields }).estimate
}

/**
 * Its null price may be left out of the answer: the summary marks the line as `priceMissing`, and
 * that alone allows the null to be put back.
 */
const unpriced = lineWith({ id: 'unpriced', unitPriceKopecks: null })
/**
 * The changes replace whole fields of the draft, whose rooms do have works. The second row
 * therefore leaves only `commonItems` and the discount empty, while the third clears the works of
 * the room as well.
 */
const emptyIn: [what: string, changes: object][] = [
  ['works, a discount and an advance', {}],
  ['works for the whole object', { rooms: draft().rooms, advanceKopecks: 100 }],
  ['any works', { rooms: [{ ...draft().rooms[0], items: [] }] }],
  ['rooms', { rooms: [] }],
  ['one price', { commonItems: [unpriced], discount: { type: 'percent', percent: 5 } }],
]
test.each(emptyIn)(
  'an order without %s is whole though what is empty was left out',
  async (_, changes) => {
    const order = await stored(changes)
    // Compared with the order before stripping: being whole isn't enough, each gap must get back
    // the very value it had.
    expect(isSameDocument(receivedEstimate(withoutEmpty(order)), order)).toBe(true)
  },
)

test('a null in place of the list of cut-outs means none', () => {
  // The null is dropped and not turned into an empty list, so the result equals the stored
  // estimate.
  const withNull = rooms({ measurement: { ...room?.measurement, cutouts: null } })
  expect(receivedEstimate({ ...estimate, ...withNull })).toEqual(estimate)
})

test('nothing counts as empty that the summary knows of', async () => {
  // Everything here has a value, so the summary contradicts each gap made below.
  const order = await stored({
    commonItems: [lineWith({ id: 'delivery', unitPriceKopecks: 70_000 })],
    discount: { type: 'percent', percent: 5 },
    advanceKopecks: 100,
  })
  const [kitchen] = order.rooms as Fields[]
  const price = { unitPriceKopecks: undefined }
  // Without `rooms`, for example, no room is left to match the entries of `roomResults`, and
  // nothing is filled in. A lost price stays lost because the summary doesn't list that line as
  // unpriced. The last two rows replace the summary with one that has no `subtotalKopecks`, which
  // proves nothing empty.
  const lost = [
    ...['rooms', 'commonItems', 'discount', 'advanceKopecks'].map((name) => ({
      [name]: undefined,
    })),
    { rooms: [{ ...kitchen, items: undefined }] },
    { commonItems: [{ ...(order.commonItems as Fields[])[0], ...price }] },
    { rooms: undefined, summary: { totalKopecks: 0 } },
    { rooms: [], commonItems: undefined, summary: {} },
  ]
  for (const part of lost)
    expect(receivedEstimate({ ...order, ...part }), JSON.stringify(part)).toBe(null)
})

test('whoever asks for an estimate need not be told its id, and takes no other', () => {
  const { id, ...nameless } = estimate as Fields
  expect(receivedEstimate(nameless, { id })).toMatchObject({ id })
  expect(receivedEstimate(estimate, { id: 'other' })).toBe(null)
})

test('what was sent gives way to a summary that knows better', async () => {
  // The stored order has neither this line nor the advance. Its summary fills the gaps with an
  // empty list and 0 first, and the result is then laid over what was sent; the other way round,
  // the line and the 100 would come back.
  const sent = { commonItems: [lineWith({ id: 'delivery' })], advanceKopecks: 100 }
  const answer = withoutEmpty(await stored({ notes: '' }))
  expect(receivedEstimate(answer, sent)).toMatchObject({ commonItems: [], advanceKopecks: 0 })
})
