import { expect, test } from 'vitest'
import { createService } from '../../platform/service/index.ts'
import { draft, MODULE, signIn } from '../../platform/service/test-client.ts'
import { isWholeEstimate } from './received-estimate.ts'

const service = await createService()
const owner = await signIn(service, 'owner')
const { estimate } = (
  await owner('POST', '/api/admin/estimates', { moduleKey: MODULE, estimate: draft('Дом') })
).body as { estimate: { rooms: object[] } }

const rooms = (changes: object) => ({
  rooms: estimate.rooms.map((room) => ({ ...room, ...changes })),
})
const cases: [isWhole: boolean, what: string, changes: object][] = [
  [true, 'as the service sends it', {}],
  [true, 'of an earlier version', { currency: undefined, customer: undefined, notes: null }],
  [true, 'with a room that was never measured', rooms({ measurement: null })],
  ...['id', 'revision', 'rooms', 'commonItems', 'discount', 'advanceKopecks'].flatMap(
    (name): [boolean, string, object][] => [
      [false, `without ${name}`, { [name]: undefined }],
      [false, `with a text as ${name}`, { [name]: name === 'id' ? 7 : 'нет' }],
    ],
  ),
  [false, 'without the works of a room', rooms({ items: undefined })],
  [false, 'with a work that is none', { commonItems: [null] }],
]
for (const [isWhole, what, changes] of cases)
  test(`an estimate ${what} is ${isWhole ? 'whole' : 'kept out'}`, () =>
    expect(isWholeEstimate({ ...estimate, ...changes })).toBe(isWhole))
