// A room's earlier contours, for the undo of its card, and what goes along when one takes another's
// place. They live as long as the estimate is open.

import { carrySeamOver, normaliseRoomProduction } from '../../../../core/estimate-model/index.ts'
import type { EstimateRoom, RoomMeasurement } from '../../../../core/estimate-model/types.ts'
import { isLegacyLetterRename } from '../../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../../core/measurement-plan/types.ts'
import {
  type CornerNames,
  namesBefore,
  withCornersNamed,
} from '../../../../core/new-contour/corner-names.ts'
import { hasOtherDistances } from '../../../../core/new-contour/hole-distances.ts'
import { followWalls } from '../../../../core/new-contour/moved-things.ts'
import {
  hasMovedCorners,
  movesOfPlan,
  sharedWalls,
} from '../../../../core/new-contour/moved-walls.ts'
import { contentText } from '../../../../data/data-source/fingerprint.ts'
import { hasStartSizes } from '../../facts.ts'
import { type ContourSnapshot, state } from '../../state.ts'

const MAX_SNAPSHOTS = 10

/** Keeps the room's contour as it is now; taken just before every change of its shape. */
export function pushUndo(room: EstimateRoom): void {
  const vertices = structuredClone(room.measurement.vertices)
  const snapshot: ContourSnapshot = {
    before: { ...room, measurement: { ...room.measurement, vertices } },
    placed: placedRoom(room),
    isUnmeasured: hasStartSizes(room),
    seamEdgeId: seamCorner(room),
  }
  const history = state.roomUndo.get(room.id) ?? []
  state.roomUndo.set(room.id, [...history, snapshot].slice(-MAX_SNAPSHOTS))
}

/**
 * The room as it was when its things were placed: worked out from there, they bear no trace of a length that was mistyped
 * since. Once one of them is changed, or the plan is counted from another corner, all count as placed in the present
 * contour.
 */
function placedRoom(room: EstimateRoom): EstimateRoom {
  const last = state.roomUndo.get(room.id)?.at(-1)
  const isAsLeft = last && contentText(thingsIn(room)) === contentText(thingsLeftBy(last))
  const present = { ...room, measurement: { ...room.measurement } }
  if (!isAsLeft || !last.placed) return present
  const placed = withCornersNamed(last.placed, last.laterNames ?? new Map())
  const moves = movesOfPlan(placed.measurement.vertices, present.measurement.vertices)
  return moves?.length ? present : placed
}

/**
 * The room from whose walls things are followed into a new contour. It is the one in which they were placed where a length
 * is corrected, or where a drawing takes back niches that were typed since; for any other change it is the present one.
 */
function roomToFollow(room: EstimateRoom, after: readonly ContourVertex[]): EstimateRoom {
  const { vertices } = room.measurement
  const placed = placedRoom(room)
  const isCorrected = hasMovedCorners(vertices, after) && !movesOfPlan(vertices, after)
  const wallsLeft = (contour: readonly ContourVertex[]) => sharedWalls(contour, after).length
  return isCorrected || wallsLeft(placed.measurement.vertices) > wallsLeft(vertices) ? placed : room
}

const thingsLeftBy = ({ before, thingsLeft = thingsIn(before) }: ContourSnapshot) => thingsLeft

export function takeUndo({ id }: EstimateRoom): ContourSnapshot | undefined {
  const history = state.roomUndo.get(id) ?? []
  state.roomUndo.set(id, history.slice(0, -1))
  return history.at(-1)
}

interface Change {
  /** The drawing before and after, if the contour comes from one. */
  drawings?: ContourSnapshot['drawings']
  /** Another shape was measured: none of its walls is known, whatever it is called. */
  isFromScratch?: boolean
}

/** Gives the room the contour for which the one before was kept just now; what lies on its walls stays there. */
export function giveContour(
  room: EstimateRoom,
  vertices: ContourVertex[],
  mode: RoomMeasurement['mode'],
  { isFromScratch = false, ...change }: Change = {},
): void {
  // Niches may have parted every wall of the contour in which the things were placed: then the present walls count.
  const follow = () =>
    followWalls(roomToFollow(room, vertices), vertices) ?? followWalls(room, vertices)
  const things = isFromScratch ? null : follow()
  carrySeam(room, vertices)
  setThings(room, things ?? {})
  Object.assign(room.measurement, { vertices, mode })
  noteChange(room, {
    ...change,
    ...(!things && { placed: undefined }),
    seamLeftId: seamCorner(room),
  })
}

function carrySeam(room: EstimateRoom, vertices: ContourVertex[]) {
  const before = room.measurement.vertices
  const production = normaliseRoomProduction(room.production, before)
  const carried = carrySeamOver(production, before, vertices, { isLegacyLetterRename })
  room.production = normaliseRoomProduction(carried, vertices)
}

/** The corner at which the seam's wall begins. Older estimates know that wall by its number alone. */
const seamCorner = ({ production, measurement }: EstimateRoom) =>
  normaliseRoomProduction(production, measurement.vertices)?.seamEdgeId

/**
 * The contour that was kept just now gives way to one in which the same corners are called otherwise: the
 * seam and all else that stands at the walls goes over, and comes back with an undo.
 */
export function nameCorners(room: EstimateRoom, names: CornerNames): void {
  takeNames(room, names)
  noteChange(room, { laterNames: names })
}

export function takeNames(room: EstimateRoom, names: CornerNames): void {
  const { measurement, ...others } = withCornersNamed(room, names)
  Object.assign(room.measurement, measurement) // The card's height field holds this very record.
  Object.assign(room, others)
}

function noteChange(room: EstimateRoom, change: Partial<ContourSnapshot>) {
  const kept = state.roomUndo.get(room.id)?.at(-1)
  if (kept) Object.assign(kept, change, { thingsLeft: thingsIn(room) })
}

/**
 * Call it before the room gets the snapshot's contour back. What stands where the change has left it returns to its former
 * place. The rest goes along with its walls after a drawing, and else stays. True: a hole will be at another distance
 * from a wall.
 */
export function bringThingsBack(room: EstimateRoom, snapshot: ContourSnapshot): boolean {
  const { before: former, laterNames, drawings } = snapshot
  const { vertices } = former.measurement
  const isSeamLeft = seamCorner(room) === snapshot.seamLeftId
  const [present, left, things] = [thingsIn(room), thingsLeftBy(snapshot), thingsIn(former)]
  const places = Object.fromEntries(
    KINDS.map((kind) => [kind, formerPlaces(present[kind], left[kind], things[kind])]),
  )
  if (laterNames) takeNames(room, namesBefore(laterNames))
  const formerSeam = { seamEdgeIndex: null, seamEdgeId: snapshot.seamEdgeId }
  if (isSeamLeft)
    room.production = normaliseRoomProduction({ ...room.production, ...formerSeam }, vertices)
  else carrySeam(room, vertices)
  const { measurement } = room
  const newHoles = measurement.cutouts?.filter((_hole, index) => !places.cutouts?.[index])
  const before = { vertices: measurement.vertices, cutouts: newHoles }
  if (drawings) setThings(room, followWalls(room, vertices) ?? {})
  for (const kind of KINDS) {
    const list = thingsIn(room)[kind]
    setThings(room, {
      [kind]: list?.map((thing, index) => ({ ...thing, ...places[kind]?.[index] })),
    })
  }
  return hasOtherDistances(before, { ...measurement, vertices })
}

// --- What stands in a room or hangs on its walls

type Things = NonNullable<ContourSnapshot['thingsLeft']>
const KINDS = ['cutouts', 'ceilingZones', 'obstacles', 'openings'] as const

const thingsIn = ({ measurement, ceilingZones, obstacles, openings }: EstimateRoom): Things => ({
  cutouts: measurement.cutouts,
  ceilingZones,
  obstacles,
  openings,
})

function setThings(room: EstimateRoom, things: Things) {
  for (const kind of KINDS)
    if (things[kind])
      Object.assign(kind === 'cutouts' ? room.measurement : room, { [kind]: things[kind] })
}

/** What tells where a thing stands; its name and its size may have changed since. */
const PLACE_FIELDS = [
  'xMm',
  'yMm',
  'rotationDeg',
  'anchorEdgeIds',
  'boundary',
  'wallId',
  'fromVertexId',
]

/** For each thing that is still where the change has `left` it, the place where it stood `before`. */
function formerPlaces(present: object[] = [], left: object[] = [], before: object[] = []) {
  const placeOf = (thing: object) =>
    Object.fromEntries(Object.entries(thing).filter(([field]) => PLACE_FIELDS.includes(field)))
  const places = left.map((thing) => contentText(placeOf(thing)))
  return present.map((thing, index) => {
    const place = contentText(placeOf(thing))
    // A length of which only the first digits are typed may lay one thing upon another.
    const former = before[places[index] === place ? index : places.indexOf(place)]
    return former && placeOf(former)
  })
}
