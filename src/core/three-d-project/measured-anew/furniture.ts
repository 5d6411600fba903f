// Furniture in a room that was measured anew: pieces that walls have brought together make way for each other, and only
// what finds no place goes out of the room.

import { planForAnalysis } from '../../furniture-plan/index.ts'
import { PASSAGE_MIN_FREE_M, passageZones } from '../../furniture-plan/passages.ts'
import { furnitureOverlaps, type ProjectItem } from '../../furniture-shapes/index.ts'
import { rotatedRectanglesOverlap, turned } from '../../plan-items.ts'
import { dist, nearestFirst } from '../../room-spec/polygons.ts'
import { ceilingAt, endingAtCeiling, fixedItems, itemFitsRoom, type ProjectRoom } from '../rules.ts'
import { wayAlongWall } from './places.ts'
import { overlapM, type Piece, pushedApart, type Surroundings, type Thing } from './pushing.ts'
import { remeasured } from './room.ts'

/** So far pieces in a row at a slanted wall may overlap, since places are kept to the millimetre. */
const TOUCH_M = 0.005
/** How far decimal numbers may be off. */
const ERROR_M = 1e-6
/** Rounds of pushing that are enough to see whether there is room for all. */
const LITTLE_PATIENCE = 3

/** How far from the place that it has lost a piece is tried, along its own axes. */
const AWAY_M = [-0.8, -0.4, 0, 0.4, 0.8]
const PLACES = nearestFirst(
  AWAY_M.flatMap((x) => AWAY_M.map((z) => ({ x, z }))),
  { x: 0, z: 0 },
)

/**
 * The furniture of `after`, which `before` has too, as it can stand there. Whatever was in the way before may stay
 * so: a chair reaches into its table.
 */
export function refurnished(before: ProjectRoom, after: ProjectRoom): readonly ProjectItem[] {
  const { obstacles } = after
  if (keepsForm(before, after)) return obstacles
  const room = judgeOf(before, after)
  const all = obstacles.map((home) => ({ home, item: home, way: wayAlongWall(home, before) }))
  let standing = pushedApart(offWalls(pushedApart(all, room), room), room, LITTLE_PATIENCE)
  for (let most = mostInTheWay(standing, room); most; most = mostInTheWay(standing, room)) {
    const others = standing.filter((piece) => piece !== most)
    standing = pushedApart(others, room, LITTLE_PATIENCE)
  }
  for (const { home } of all)
    if (!standing.some((piece) => piece.home === home))
      standing = withPlaced(home, standing, room) ?? standing
  const atRest = pushedApart(standing, room)
  standing = broughtHome(mostInTheWay(atRest, room) ? standing : atRest, room)
  return obstacles.flatMap((home) => standing.find((piece) => piece.home === home)?.item ?? [])
}

/** A room that kept its form moves nothing, though what touches a wall may miss it by a hair. */
export const keepsForm = (before: Pick<ProjectRoom, 'contour'>, after: typeof before) =>
  JSON.stringify(before.contour) === JSON.stringify(after.contour)

/** Pieces that are still in the way need not stay at their walls. */
const offWalls = (pieces: Piece[], room: Judge) =>
  pieces.map((piece) =>
    room.countMet(piece, pieces, TOUCH_M) > 0 ? { ...piece, way: null } : piece,
  )

/** Of pieces that stand in equally many others the largest: most of them can stay then. */
function mostInTheWay(pieces: Piece[], room: Judge): Piece | undefined {
  const areaOf = ({ item }: Piece) => item.width * item.depth
  const [most] = pieces
    .map((piece) => ({ piece, met: room.countMet(piece, pieces, TOUCH_M) }))
    .filter(({ met }) => met > 0)
    .sort((one, other) => other.met - one.met || areaOf(other.piece) - areaOf(one.piece))
  return most?.piece
}

/** Brings a piece back near its home, where the others make way for it; null: nowhere can they. */
function withPlaced(home: ProjectItem, pieces: Piece[], room: Judge): Piece[] | null {
  for (const away of PLACES) {
    const { x, z } = turned(away, home.rotationY)
    const item = { ...home, x: home.x + x, z: home.z + z }
    const tried = pushedApart([...pieces, { home, item, way: null }], room, LITTLE_PATIENCE)
    if (!mostInTheWay(tried, room)) return tried
  }
  return null
}

/** Brings home the pieces that need not have made way, since others went farther or out. */
function broughtHome(pieces: Piece[], room: Judge): Piece[] {
  const free = pieces.find(
    (piece) =>
      piece.item !== piece.home && room.countMet({ ...piece, item: piece.home }, pieces) === 0,
  )
  if (!free) return pieces
  const home = { ...free, item: free.home }
  return broughtHome(
    pieces.map((piece) => (piece === free ? home : piece)),
    room,
  )
}

// ---- What is in the way ----

interface Judge extends Surroundings {
  /** In how many others the piece stands; infinite, if it can't stand there at all. */
  countMet(piece: Piece, pieces: readonly Piece[], hairM?: number): number
}

function judgeOf(before: ProjectRoom, after: ProjectRoom): Judge {
  const former = [...before.obstacles, ...fixedThings(before)]
  const formerOverlapM = (one: Thing, other: Thing) => {
    const item = former.find(({ id }) => id === one.id)
    if (!item) return 0
    const met = former.filter((thing) => thing.id === other.id && meet(before, item, thing))
    return Math.max(0, ...met.map((thing) => overlapM(item, thing)))
  }
  const isInTheWay = (one: Thing, other: Thing, hairM = 0) => {
    if (!meet(after, one, other)) return false
    // Pieces that only touched may go on doing so, but no more.
    const formerM = formerOverlapM(one, other)
    return formerM <= TOUCH_M && overlapM(one, other) > formerM + hairM + ERROR_M
  }
  const fixed = fixedThings(after)
  const { differenceM } = remeasured(before, after)
  return {
    contour: after.contour,
    fixed,
    isInTheWay,
    countMet({ home, item }, pieces, hairM) {
      const isMet = (other: Thing) => isInTheWay(item, other, hairM)
      // Farther away than its own length and the way of the walls, a piece would have another place.
      const farthestM = Math.hypot(home.width, home.depth) + differenceM
      const isOut =
        dist(home, item) > farthestM ||
        !itemFitsRoom(after, endingAtCeiling(after, item)) ||
        fixed.some(isMet)
      if (isOut) return Number.POSITIVE_INFINITY
      return pieces.filter((other) => other.home !== home && isMet(other.item)).length
    },
  }
}

const meet = (room: ProjectRoom, one: Thing, other: Thing) =>
  rotatedRectanglesOverlap(one, other) &&
  furnitureOverlaps(one, other, ceilingAt(room, one), ceilingAt(room, other))

/** Somebody on the way through a door: one walks under what hangs higher. */
const WALKER = { id: 'door', type: 'wardrobe', height: 2.1 }

/** Measured things, and the ways through doors: of a balcony door it is enough to leave a part free. */
function fixedThings(room: ProjectRoom): Thing[] {
  const ways = passageZones(planForAnalysis(room)).map(
    ({ kind, x, z, width, depth, rotationY }) => {
      const freeM = kind === 'balcony' ? Math.min(width, PASSAGE_MIN_FREE_M) : width
      return { ...WALKER, x, z, width: freeM, depth, rotationY }
    },
  )
  return [...fixedItems(room), ...ways]
}
