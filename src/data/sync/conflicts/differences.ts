// What a choice between two versions would undo: the places in which they differ, of the order and of each room.
// They are compared as for a conflict, but with every room as the service stores it, so that no default and no
// figure that follows the room's shape is a difference.

import * as contourMeasurement from '../../../core/contour-measurement/index.ts'
import * as estimateCalculation from '../../../core/estimate-calculation/index.ts'
import { normaliseRoom } from '../../../core/estimate-model/index.ts'
import * as measurementPlan from '../../../core/measurement-plan/index.ts'
import * as roomSpec from '../../../core/room-spec/index.ts'
import { type Fields, fieldsOf, listOf } from '../../../core/unknown-values.ts'
import { wholeInput, withoutLinkedQuantity } from '../../data-source/fingerprint.ts'
import { roomsOf } from '../server-document.ts'
import type { ConflictDifferences, OrderPlace, RoomDifference } from '../types.ts'

export const UNNAMED_ROOM = 'Помещение'

export function differencesBetween(local: Fields, server: Fields): ConflictDifferences {
  const [here, there] = [versionOf(local), versionOf(server)]
  const ids = new Set([...here.rooms.keys(), ...there.rooms.keys()])
  const order: OrderPlace[] = differingPlaces(here.order, there.order)
  if (sharedRooms(here, there) !== sharedRooms(there, here)) order.push('rooms')
  return {
    order,
    rooms: [...ids].flatMap((id) => roomDifference(here.rooms.get(id), there.rooms.get(id)) ?? []),
  }
}

type Version = ReturnType<typeof versionOf>
type Room = ReturnType<typeof wholeInput>['rooms'][number]

function roomDifference(here: Room | undefined, there: Room | undefined): RoomDifference | null {
  const name = here?.name || there?.name || UNNAMED_ROOM
  if (!here || !there) return { name, onlyIn: here ? 'local' : 'server' }
  const places = differingPlaces(here, there)
  return places.length > 0 ? { name, places } : null
}

/** In the order of the first version. */
const sharedRooms = ({ rooms }: Version, { rooms: others }: Version) =>
  [...rooms.keys()].filter((id) => others.has(id)).join()

function versionOf(document: Fields) {
  const own = roomsOf(document)
  const { rooms, ...order } = wholeInput({ ...document, rooms: own.map(asStored) })
  return { order, rooms: new Map(rooms.map((room, place) => [own[place]?.id, room])) }
}

/** What the service would refuse stays as it is; a damaged contour has no corners. */
function asStored(room: Fields): Fields {
  const { value } = normaliseRoom(
    room,
    measurementPlan,
    estimateCalculation,
    contourMeasurement,
    roomSpec,
  )
  const { measurement, items, ...others } = (value ?? room) as Fields
  const vertices = listOf(fieldsOf(measurement).vertices).map(fieldsOf)
  return {
    ...others,
    measurement: { ...fieldsOf(measurement), vertices },
    items: listOf(items).map(fieldsOf).map(withoutLinkedQuantity),
  }
}

function differingPlaces<Places extends object>(one: Places, other: Places) {
  const places = Object.keys(one) as (keyof Places)[]
  return places.filter((place) => JSON.stringify(one[place]) !== JSON.stringify(other[place]))
}
