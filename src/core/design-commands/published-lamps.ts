// The lamps that a version is published with. Pages that are some weeks old open it, too: these know the layouts of
// the empty room only, and would change or refuse a variant with other lengths or numbers.

import { toMillimetre } from '../numbers.ts'
import { centreOf, dist } from '../room-spec/polygons.ts'
import { besideFurniture } from './beside-furniture.ts'
import { defaultDesign, validateDesign } from './design.ts'
import { BETWEEN_LINES_M, itemFits, layoutItems, linePlaces, spotCountFor } from './layout.ts'
import { itemsForNewDesign, pairInTheMiddle, pairOf } from './new-lamps.ts'
import { SPOT_COUNTS, USUAL_SPOTS } from './tables.ts'
import type { CeilingDesign, Fixture, RoomPlacementContext, Scheme } from './types.ts'

type Lamps = Pick<CeilingDesign, 'spotCount' | 'items'>

const FINE_GRID = 60
/** Any nearer, and one line lies in the other; on one axis the layout's own distance counts. */
const LEAST_BETWEEN_M = 0.15

/** Beside the furniture wherever such a page leaves them there, else as in the empty room. */
export function lampsForEveryPage(
  scheme: Scheme,
  room: RoomPlacementContext,
  spotCount = USUAL_SPOTS,
): Lamps {
  const free = besideFurniture(room)
  const empty = free === room ? room : { ...room, sceneObstacles: [] }
  const usual = { spotCount, items: itemsForNewDesign(scheme, empty, { spotCount }) }
  if (free === room || usual.items.every((item) => itemFits(item, free))) return usual
  const isKept = (lamps: Lamps) => {
    const given = { ...defaultDesign(empty), scheme, ...lamps }
    return JSON.stringify(validateDesign(given, empty).design) === JSON.stringify(given)
  }
  const ways = scheme === 'spots' ? spotsBeside(free, empty, spotCount) : linesBeside(free, empty)
  return ways.map((lamps) => ({ spotCount, ...lamps })).find(isKept) ?? usual
}

/** As many as were wished, or the next smaller number that the empty room can have, too. */
function spotsBeside(free: RoomPlacementContext, empty: RoomPlacementContext, wished: number) {
  const counts = SPOT_COUNTS.filter((count) => count <= wished).reverse()
  const laidOut = counts.flatMap((count) => {
    const items = layoutItems('spots', free, { spotCount: count })
    const spotCount = spotCountFor(items.length, empty, count)
    return items.length > 0 && spotCount ? [{ spotCount, items }] : []
  })
  if (laidOut.length > 0) return laidOut
  const [spotCount = wished] = SPOT_COUNTS
  return [{ spotCount, items: placedAnew(layoutItems('spots', empty, { spotCount }), free) }]
}

function linesBeside(free: RoomPlacementContext, empty: RoomPlacementContext) {
  const lines = layoutItems('lines', empty)
  const pair = pairInTheMiddle(lines, free) ?? pairOf(lines, free)
  const isFree = pair.length > 0 && pair.every((line) => itemFits(line, free))
  return [{ items: isFree ? pair : placedAnew(lines, free) }]
}

/** One lamp or two, wherever there is a place: near the middle, and level with each other, if they can be. */
function placedAnew(lamps: readonly Fixture[], free: RoomPlacementContext): Fixture[] {
  const middle = centreOf(free.bounds)
  const places = linePlaces(free, FINE_GRID).map(({ x, z }) => ({
    x: toMillimetre(x),
    z: toMillimetre(z),
  }))
  const [first = [], second] = lamps.map((lamp) =>
    places.map((place) => ({ ...lamp, ...place })).filter((moved) => itemFits(moved, free)),
  )
  let [best, least]: [Fixture[], number] = [[], Number.POSITIVE_INFINITY]
  for (const one of first)
    for (const other of second ?? [one]) {
      const apart = second ? acrossFrom(one, other) : BETWEEN_LINES_M
      if (apart < LEAST_BETWEEN_M && dist(one, other) < BETWEEN_LINES_M) continue
      const tooNear = Math.max(0, BETWEEN_LINES_M - apart)
      const loss = 20 * tooNear + 2 * dist(one, other) + dist(one, middle) + dist(other, middle)
      if (loss < least) [best, least] = [second ? [one, other] : [one], loss]
    }
  return best
}

/** Lines on one axis look like a single one, however far their middles are apart. */
function acrossFrom(one: Fixture, other: Fixture): number {
  if (one.type === 'spot') return dist(one, other)
  const radians = (one.angle * Math.PI) / 180
  return Math.abs((other.x - one.x) * Math.sin(radians) + (other.z - one.z) * Math.cos(radians))
}
