import { expect, test } from 'vitest'
import { createService } from '../../platform/service/index.ts'
import { draft, MODULE, signIn } from '../../platform/service/test-client.ts'
import { lineWith } from '../core/estimate-model/sample.ts'
import { isWholeEstimate } from './received-estimate.ts'

const service = await createService()
const owner = await signIn(service, 'owner')
const { estimate } = (
  await owner('POST', '/api/admin/estimates', { moduleKey: MODULE, estimate: draft('Дом') })
).body as { estimate: { rooms: object[] } }

const rooms = (changes: object) => ({
  rooms: estimate.rooms.map((room) => ({ ...room, ...changes })),
})
const [room] = estimate.rooms as { measurement: { vertices: object[] }; items: object[] }[]
const corner = (changes: object) => {
  const [first, ...others] = room?.measurement.vertices ?? []
  return { measurement: { ...room?.measurement, vertices: [{ ...first, ...changes }, ...others] } }
}
const line = (changes: object) => ({ items: [{ ...lineWith({ id: 'line' }), ...changes }] })

const cases: [isWhole: boolean, what: string, changes: object][] = [
  [true, 'as the service sends it', {}],
  [true, 'without what has a default', { currency: undefined, customer: undefined, notes: null }],
  [true, 'with lines, and a price that nobody knows', rooms(line({ unitPriceKopecks: null }))],
  [true, 'without the photos that are kept beside it', rooms({ photos: undefined })],
  ...['id', 'revision', 'rooms', 'commonItems', 'discount', 'advanceKopecks'].flatMap(
    (name): [boolean, string, object][] => [
      [false, `without ${name}`, { [name]: undefined }],
      [false, `with a text as ${name}`, { [name]: name === 'id' ? 7 : 'нет' }],
    ],
  ),
  [false, 'with a customer who lost the name', { customer: { phone: '+7' } }],
  [false, 'without the works of a room', rooms({ items: undefined })],
  [false, 'with a nameless room', rooms({ name: null })],
  [false, 'with a room that lost its measurement', rooms({ measurement: undefined })],
  [false, 'with a corner that lost its place', rooms(corner({ xMm: null }))],
  [false, 'with a work that is none', { commonItems: [null] }],
  [false, 'with a line that lost its name', rooms(line({ label: null }))],
  [false, 'with a line that lost its price', rooms(line({ unitPriceKopecks: undefined }))],
  [false, 'with photos that are no list', rooms({ photos: 'нет' })],
]
for (const [isWhole, what, changes] of cases)
  test(`an estimate ${what} is ${isWhole ? 'whole' : 'kept out'}`, () =>
    expect(isWholeEstimate({ ...estimate, ...changes })).toBe(isWhole))
