/*
 * Checks which differences are named when the service's version of an order departs from the
 * phone's in one known way. The phone's side goes in raw and the service's side already
 * normalised, so the case that changes nothing shows that filled-in defaults are no difference.
 * Each case alters its own clone of the shared service version, and the result is flattened to
 * strings, rooms first and the order's places last.
 */
import { expect, test } from 'vitest'
import { normalise, roomWith, sketchedRoomWith } from '../../../core/estimate-model/sample.ts'
import type { EstimateDraft, EstimateRoom } from '../../../core/estimate-model/types.ts'
import { buildRectangle } from '../../../core/measurement-plan/index.ts'
import * as roomSpec from '../../../core/room-spec/index.ts'
import type { Fields } from '../../../core/unknown-values.ts'
import { differencesBetween } from './differences.ts'

const vertices = buildRectangle({ lengthMm: 3000, widthMm: 4000 })
const pipe = { id: 'pipe', shape: 'circle', xMm: 800, yMm: 800, widthMm: 100 }

/** As a phone may have kept it for years: without what the service fills in and works out. */
const onPhone = {
  customer: { name: 'Дом' },
  rooms: [
    roomWith({
      id: 'kitchen',
      measurement: { vertices, cutouts: [pipe] },
      production: { seamEdgeIndex: 1 },
      openings: [
        { id: 'door', type: 'door', wallId: 'A', widthMm: 800, heightMm: 2000, offsetMm: 0 },
      ],
      items: [{ id: 'sheet', label: 'Полотно', quantity: 5, quantitySource: 'area' }],
    }),
    sketchedRoomWith({ id: 'hall', name: 'Холл' }),
  ],
}
const onService = normalise(onPhone, roomSpec).value as EstimateDraft

type Change = (kitchen: EstimateRoom, order: EstimateDraft) => void

const changes: [what: string, change: Change, named: string[]][] = [
  ['nothing', () => {}, []],
  [
    'a hole and the height',
    ({ measurement }) => {
      measurement.heightMm = 2800
      for (const hole of measurement.cutouts ?? []) hole.xMm += 600
    },
    ['Кухня: height, cutouts'],
  ],
  [
    'a wall, which the quantity of the canvas follows',
    ({ measurement }) => {
      // The floor grows from 12 to 14 m², but the linked quantity must not be named beside the
      // corners.
      measurement.vertices = buildRectangle({ lengthMm: 3500, widthMm: 4000 })
    },
    ['Кухня: vertices'],
  ],
  [
    'a room that was measured anew, with the same numbers',
    (kitchen) => {
      // Rooms are paired by id, so the old id is found only on the phone and the new one only on
      // the service.
      kitchen.id = 'kitchen-2'
    },
    ['Кухня: local', 'Кухня: server'],
  ],
  [
    'what belongs to no room',
    (_, order) => {
      // The shared ids now read 'hall,kitchen' against 'kitchen,hall', which adds 'rooms' after
      // the differing fields.
      order.rooms.reverse()
      order.discount = { type: 'percent', percent: 5 }
    },
    ['discount, rooms'],
  ],
  [
    'a note beside a damaged drawing',
    (kitchen) => {
      kitchen.notes = 'Люстра'
      // A contour that can't be normalised must neither throw nor hide the note.
      Object.assign(kitchen.measurement, { vertices: [null] })
    },
    ['Кухня: notes, vertices'],
  ],
]
test.each(changes)('a choice would undo %s', (_, change, named) => {
  const changed = structuredClone(onService)
  change(changed.rooms[0] as EstimateRoom, changed)
  const { rooms, order } = differencesBetween(onPhone, changed as unknown as Fields)
  const ofRooms = rooms.map((room) => `${room.name}: ${room.onlyIn ?? room.places.join(', ')}`)
  expect([...ofRooms, ...(order.length > 0 ? [order.join(', ')] : [])]).toEqual(named)
})
