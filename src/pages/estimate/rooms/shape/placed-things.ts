// What stands in a room or hangs on its walls, and the contour in which each thing was placed: the undo remembers it.
// What a mistyped length has done to it since leaves no trace once that is typed again.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import type { ContourVertex } from '../../../../core/measurement-plan/types.ts'
import { withCornersNamed } from '../../../../core/new-contour/corner-names.ts'
import { followWalls } from '../../../../core/new-contour/moved-things.ts'
import { contentText } from '../../../../data/data-source/fingerprint.ts'
import { type ContourSnapshot, state } from '../../state.ts'

type Things = ContourSnapshot['things']
export const KINDS = ['cutouts', 'ceilingZones', 'obstacles', 'openings'] as const

/** Changes after which nobody knows which wall is which. */
export const strangeContours = new WeakSet<ContourSnapshot>()

export const thingsIn = ({
  measurement,
  ceilingZones,
  obstacles,
  openings,
}: EstimateRoom): Things => ({
  cutouts: measurement.cutouts,
  ceilingZones,
  obstacles,
  openings,
})

export function setThings(room: EstimateRoom, things: Things) {
  for (const kind of KINDS)
    if (things[kind])
      Object.assign(kind === 'cutouts' ? room.measurement : room, { [kind]: things[kind] })
}

/** Null: the room has no wall in common with that contour. */
export function thingsInContour(room: EstimateRoom, vertices: ContourVertex[]): Things | null {
  const things: Things | null = followWalls(room, vertices)
  const placed: Things[] = placedRooms(room).flatMap((one) => followWalls(one, vertices) ?? [])
  const idOf = (thing: object) => 'id' in thing && thing.id
  const asPlaced = (kind: keyof Things) => {
    const known = new Map(placed.flatMap((one) => one[kind] ?? []).map((one) => [idOf(one), one]))
    return things?.[kind]?.map((thing) => known.get(idOf(thing)) ?? thing)
  }
  return things && Object.fromEntries(KINDS.map((kind) => [kind, asPlaced(kind)]))
}

// --- The room as it was

/** Before its last change, with all that has stayed since where that has left it. Corners are called as today. */
export function roomBefore(room: EstimateRoom): EstimateRoom {
  const last = state.roomUndo.get(room.id)?.at(-1)
  return last ? withCornersNamed(partedBy(last, room).before, last.laterNames ?? new Map()) : room
}

/** In each contour in which something was placed, with that alone. */
export function placedRooms(
  room: EstimateRoom,
  changes: readonly ContourSnapshot[] = state.roomUndo.get(room.id) ?? [],
): EstimateRoom[] {
  const last = changes.at(-1)
  if (!last || strangeContours.has(last)) return [room]
  const { before, since } = partedBy(last, room)
  const earlier = placedRooms(before, changes.slice(0, -1))
  return [since, ...earlier.map((one) => withCornersNamed(one, last.laterNames ?? new Map()))]
}

/** What stands where a change has left it, as it stood before, and what was placed since. */
function partedBy({ vertices, things, thingsLeft = things }: ContourSnapshot, room: EstimateRoom) {
  const before = { ...room, measurement: { ...room.measurement, vertices } }
  const since = { ...room, measurement: { ...room.measurement } }
  for (const kind of KINDS) {
    const present = thingsIn(room)[kind] ?? []
    const places = formerPlaces(present, thingsLeft[kind], things[kind])
    const moved = present.map((thing, index) => ({ ...thing, ...places[index] }))
    setThings(before, { [kind]: moved.filter((_thing, index) => places[index]) })
    setThings(since, { [kind]: present.filter((_thing, index) => !places[index]) })
  }
  return { before, since }
}

/** They tell where a thing stands; its name and its size may have changed since. */
const PLACE_FIELDS = [
  'xMm',
  'yMm',
  'rotationDeg',
  'anchorEdgeIds',
  'boundary',
  'wallId',
  'fromVertexId',
]

/** Where those things stood `before` that are still where they were `left`. */
export function formerPlaces(present: object[] = [], left: object[] = [], before: object[] = []) {
  const placeOf = (thing: object) =>
    Object.fromEntries(Object.entries(thing).filter(([field]) => PLACE_FIELDS.includes(field)))
  const places = left.map((thing) => contentText(placeOf(thing)))
  return present.map((thing) => {
    const former = before[places.indexOf(contentText(placeOf(thing)))]
    return former && placeOf(former)
  })
}
