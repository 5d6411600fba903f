// The lamps of a design that is begun anew, and where a pair of lines lies best. Whoever checks a choice lays them out
// again: a change of their number or lengths changes what clients have chosen, or makes it invalid.

import { toMillimetre } from '../numbers.ts'
import { centreOf, dist } from '../room-spec/polygons.ts'
import type { PlanPoint } from '../room-spec/types.ts'
import { besideFurniture } from './beside-furniture.ts'
import {
  BETWEEN_LINES_M,
  crossing,
  itemFits,
  type LayoutOptions,
  layoutItems,
  lineFits,
  linePlaces,
  longestLine,
  remembered,
  SHORTER_M,
} from './layout.ts'
import { LIMITS, SLACK } from './tables.ts'
import type { Fixture, LineFixture, RoomPlacementContext, Scheme } from './types.ts'

/** Two lines that lie any nearer look like one. */
const LEAST_BETWEEN_LINES_M = 0.5
const BESIDE_STEP_M = 0.05
/** Distances from the middle that nobody sees. */
const HAIRS_M = Array.from({ length: 11 }, (_, mm) => [mm / 1000, -mm / 1000]).flat()

export function itemsForNewDesign(
  scheme: Scheme,
  room: RoomPlacementContext,
  options?: LayoutOptions,
): Fixture[] {
  const free = besideFurniture(room)
  if (scheme === 'lines') {
    const lines = linesInRoom(room)
    return pairInTheMiddle(lines, free) ?? lines
  }
  const items = layoutItems(scheme, free, options)
  const isCross = scheme === 'cross' || (scheme === 'track' && items.length > 1)
  const lamps = isCross && free !== room ? evenCross(free, items) : items
  return inTheMiddle(lamps, free) ?? lamps
}

/** Two lines beside each other; none where the room has no place for both. */
export const parallelLines = (room: RoomPlacementContext): Fixture[] =>
  pairInTheMiddle(linesInRoom(room), besideFurniture(room)) ?? pairInRoom(room)

const pairInTheMiddle = (lines: readonly Fixture[], room: RoomPlacementContext) =>
  lines.length > 1 ? inTheMiddle(lines, room) : null

/**
 * These lines in the middle, if they fit there. The layout knows the places of a coarse grid only: where a wall is 1 cm
 * longer than the one across from it, the longest line misses the middle by a hair, and would hang 30 cm beside it.
 */
function inTheMiddle(lines: readonly Fixture[], room: RoomPlacementContext): Fixture[] | null {
  const central = remembered(room, `middle:${JSON.stringify(lines)}`, () => {
    const [middle] = placesFromMiddle(room)
    const ways = middle ? aroundMiddle(middle, lines) : []
    return ways.find((moved) => moved.every((line) => itemFits(line, room))) ?? []
  })
  return central.length > 0 ? central.map((line) => ({ ...line })) : null
}

/** Two lines beside each other stay level; of two that cross, each may move along itself. */
function aroundMiddle(middle: PlanPoint, [first, second]: readonly Fixture[]): Fixture[][] {
  if (!first || first.type === 'spot') return []
  const places = hairsAlong(middle, first.angle)
  if (second?.type !== 'line') return places.map((place) => [movedTo(first, place)])
  return first.angle === second.angle
    ? places.map((place) => pairAround(place, first, second, BETWEEN_LINES_M))
    : places
        .flatMap((place) => hairsAlong(place, second.angle))
        .map((place) => [movedTo(first, place), movedTo(second, place)])
}

function hairsAlong({ x, z }: PlanPoint, angle: number): PlanPoint[] {
  const radians = (angle * Math.PI) / 180
  return HAIRS_M.map((away) => ({
    x: x + Math.cos(radians) * away,
    z: z - Math.sin(radians) * away,
  }))
}

const movedTo = (line: Fixture, { x, z }: PlanPoint): Fixture => ({
  ...line,
  x: toMillimetre(x),
  z: toMillimetre(z),
})

/** Two lines of the layout often lie on one axis at a wall, where they look like one: both come beside each other. */
function linesInRoom(room: RoomPlacementContext): Fixture[] {
  const pair = pairInRoom(room)
  return pair.length > 0 ? pair : layoutItems('lines', besideFurniture(room))
}

function pairInRoom(room: RoomPlacementContext): LineFixture[] {
  const free = besideFurniture(room)
  const pair = remembered(free, 'line-pair', () => {
    const lines = layoutItems('lines', free)
    const usual = pairOf(lines, free)
    const isEven = free === room || (usual[0] && usual[0].length === usual[1]?.length)
    return isEven ? usual : (equalPair(lines, free) ?? usual)
  }) as readonly LineFixture[]
  return pair.map((line) => ({ ...line }))
}

/** Two lines of these lengths, laid beside each other. */
function pairOf([first, second]: readonly Fixture[], room: RoomPlacementContext): LineFixture[] {
  if (first?.type !== 'line' || second?.type !== 'line') return []
  const usual = middlePair(first, second, room) ?? pairBeside(first, second, room)
  return usual ?? nearerPair(first, second, room) ?? []
}

/**
 * Lines that cross where the shorter one is longest, as near to the middle as can be; but not in a niche, so short that
 * the rest of the room stays dark.
 */
function evenCross(room: RoomPlacementContext, usual: Fixture[]): Fixture[] {
  const [central] = layoutItems('single-line', room)
  if (central?.type !== 'line' || isPair(usual)) return usual
  const cross = remembered(room, 'even-cross', () =>
    placesFromMiddle(room)
      .map(({ x, z }) => ({ x: toMillimetre(x), z: toMillimetre(z) }))
      .flatMap((place) => [0, 90].map((angle) => longestLine(room, { ...place, angle })))
      .map((line) => (line ? crossing([{ ...central, ...line }], room) : []))
      .reduce((best, next) => (shortest(next) > shortest(best) ? next : best), []),
  )
  const longest = Math.max(0, ...lengthsOf(cross))
  return 2 * longest < central.length - SLACK ? usual : cross.map((line) => ({ ...line }))
}

const lengthsOf = (items: readonly Fixture[]) =>
  items.map((item) => (item.type === 'spot' ? 0 : item.length))

const shortest = (lines: readonly Fixture[]) =>
  lines.length > 0 ? Math.min(...lengthsOf(lines)) : 0

/** A stub beside a long line doesn't count as the second one. */
export const isPair = (lines: readonly Fixture[]): boolean =>
  lines.length > 1 && 2 * shortest(lines) >= Math.max(...lengthsOf(lines)) - SLACK

/** Both lines level with each other, as near to the middle as they fit. */
function middlePair(
  first: LineFixture,
  second: LineFixture,
  room: RoomPlacementContext,
  apart = BETWEEN_LINES_M,
) {
  return placesFromMiddle(room)
    .map((middle) => pairAround(middle, first, second, apart))
    .find((pair) => pair.every((line) => lineFits(room, line)))
}

function placesFromMiddle(room: RoomPlacementContext): PlanPoint[] {
  const centre = centreOf(room.bounds)
  return linePlaces(room).sort((one, other) => dist(one, centre) - dist(other, centre))
}

const pairAround = (middle: PlanPoint, first: LineFixture, second: LineFixture, apart: number) => [
  movedAcross(first, middle, -apart / 2),
  movedAcross(second, middle, apart / 2),
]

/** In a narrow room the two lines lie nearer to each other. */
const nearerPair = (first: LineFixture, second: LineFixture, room: RoomPlacementContext) =>
  farthestApart(BETWEEN_LINES_M - BESIDE_STEP_M, (apart) => middlePair(first, second, room, apart))

function farthestApart(widest: number, search: (apart: number) => LineFixture[] | undefined) {
  for (let apart = widest; apart >= LEAST_BETWEEN_LINES_M - SLACK; apart -= BESIDE_STEP_M) {
    const pair = search(apart)
    if (pair) return pair
  }
  return null
}

/**
 * Between wardrobes the longest line often has its place where no second one finds any: two that are a little shorter
 * look better than one and a stub. Along a corridor they come nearer to each other, before they lie across it.
 */
function equalPair([first, second]: readonly Fixture[], room: RoomPlacementContext) {
  if (first?.type !== 'line' || second?.type !== 'line') return null
  const forms = placesFromMiddle(room).flatMap((middle) =>
    [first.angle, 90 - first.angle].map((angle) => ({ middle, angle })),
  )
  let widest: LineFixture[] | undefined
  const long = farthestApart(BETWEEN_LINES_M, (apart) => {
    let best: LineFixture[] | undefined
    let { min: length } = LIMITS.lineLength
    for (const { middle, angle } of forms)
      for (; length <= LIMITS.lineLength.max; length = toMillimetre(length + SHORTER_M)) {
        const form = { angle, length }
        const pair = pairAround(middle, { ...first, ...form }, { ...second, ...form }, apart)
        if (!pair.every((line) => lineFits(room, line))) break
        best = pair
      }
    widest ??= best
    return best && isPair([first, ...best]) ? best : undefined
  })
  return long ?? widest
}

function movedAcross(line: LineFixture, from: PlanPoint, away: number): LineFixture {
  const radians = (line.angle * Math.PI) / 180
  return {
    ...line,
    x: toMillimetre(from.x + Math.sin(radians) * away),
    z: toMillimetre(from.z + Math.cos(radians) * away),
  }
}

/** The second line lies level with the first, at the nearest place that fits: a column may stand between them. */
function pairBeside(first: LineFixture, second: LineFixture, room: RoomPlacementContext) {
  const { minX, maxX, minZ, maxZ } = room.bounds
  const farthest = Math.max(maxX - minX, maxZ - minZ)
  for (let away = BETWEEN_LINES_M; away < farthest; away += BESIDE_STEP_M)
    for (const distance of [away, -away]) {
      const beside = movedAcross(second, first, distance)
      if (lineFits(room, beside)) return [first, beside]
    }
  return null
}
