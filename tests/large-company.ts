// A company that has worked with the tool for two years, to measure with beside the demo company's few
// orders.

import { newEstimate } from '../platform/service/endpoints/estimates.ts'
import { projectOfRoom } from '../platform/service/endpoints/three-d-from-estimate.ts'
import { DEMO_MODULE, type Service } from '../platform/service/index.ts'
import { findModule } from '../platform/service/state.ts'
import { seededRandom } from '../src/core/contour-measurement/sample-rooms.ts'
import { draftOf, lineWith, sketchedRoomWith } from '../src/core/estimate-model/sample.ts'
import type { EstimateDraft } from '../src/core/estimate-model/types.ts'
import { FURNITURE_TYPES } from '../src/core/furniture-shapes/index.ts'
import { templateFor } from '../src/core/three-d-project/index.ts'

const AFTER_TWO_YEARS = { orders: 1500, projects: 200 }
const PIECES = 10
const FLAT = { rooms: 5, lines: 5 }
const HOTEL = { rooms: 30, lines: 40 }
/** The customer of the newest order. */
export const LARGEST = 'Гостиница'

/** The newest order is the largest one: 30 rooms with 1,200 lines. */
export function growCompany(
  { state, records, now }: Service,
  { orders, projects }: Partial<typeof AFTER_TWO_YEARS> = AFTER_TWO_YEARS,
) {
  const module = findModule(state, DEMO_MODULE)
  if (!module) throw new Error('The demo company is missing')
  const flat = JSON.stringify(houseOf(FLAT))
  const random = seededRandom(1)
  const owner = state.accounts.find(({ login }) => login === 'owner')?.id ?? null

  const add = (document: EstimateDraft) => {
    const id = crypto.randomUUID()
    const createdAt = now().toISOString()
    const record = newEstimate(module, document, { id, createdBy: owner, createdAt })
    records.put('estimates', record)
    module.latestSeq += 1
    module.changes.push({ seq: module.latestSeq, estimateId: id, kind: 'upsert', revision: 1 })
    return record
  }
  for (let index = 1; index < (orders ?? 0); index += 1) {
    // No two orders share an id, by which pages recognise them, nor their words and sums.
    const text = flat.replace(/#[\w-]+/g, () => crypto.randomUUID())
    const document: EstimateDraft = JSON.parse(text)
    document.customer.name = `Клиент ${index}`
    for (const item of document.rooms.flatMap(({ items }) => items)) {
      item.unitPriceKopecks = Math.round(random() * 1e5) * 100
      item.notes = crypto.randomUUID()
    }
    const record = add(document)
    if (index > (projects ?? 0)) continue
    const { value: project, error } = projectOfRoom(record, document.rooms[0]?.id ?? '', now())
    if (error !== undefined) throw new Error(error)
    project.design.obstacles = FURNITURE_TYPES.slice(0, PIECES).map((type) => ({
      ...templateFor(type),
      id: crypto.randomUUID(),
      type,
      rotationY: 0,
      topColor: '#ffffff',
      templateId: null,
      x: Math.round(random() * 300) / 100,
      z: Math.round(random() * 300) / 100,
    }))
    records.put('three-d-projects', project)
  }
  const hotel = houseOf(HOTEL)
  return add({ ...hotel, customer: { ...hotel.customer, name: LARGEST } })
}

function houseOf({ rooms, lines }: typeof FLAT): EstimateDraft {
  const lineOf = (room: number, line: number) =>
    lineWith({
      id: `#line-${room}-${line}`,
      label: `Монтаж полотна ${line + 1}`,
      quantitySource: line % 2 ? 'manual' : 'area',
      unitPriceKopecks: 45_000,
    })
  return draftOf({
    customer: { name: 'Клиент', phone: '+7 900 000-00-00', address: 'Москва, Лесная улица, 5' },
    rooms: Array.from({ length: rooms }, (_, room) =>
      sketchedRoomWith({
        id: `#room-${room}`,
        name: `Помещение ${room + 1}`,
        items: Array.from({ length: lines }, (_, line) => lineOf(room, line)),
      }),
    ),
  })
}
