// Where the lamps of each light scheme go. The service lays them out again for every design that it
// is sent, so each step, order and number here decides whether a client's choice is accepted.

import { toMillimetre } from '../numbers.ts'
import { centreOf, dist } from '../room-spec/polygons.ts'
import type { PlanPoint } from '../room-spec/types.ts'
import { LIMITS, SLACK, USUAL_SPOTS } from './tables.ts'
import type { Fixture, LineFixture, RoomPlacementContext, Scheme, SpotFixture } from './types.ts'

const SPOT_GRID = 24
const LINE_GRID = 12
/**
 * A later place must beat the best score by more than this. Rounding noise between equal places
 * therefore can't decide, and the one met first stays.
 */
const BETTER = 1e-12
const BETWEEN_SPOTS_M = 0.55
export const BETWEEN_LINES_M = 0.9
export const SHORTER_M = 0.2

const TEXT = {
  spot: (number: number) => `Светильник ${number}`,
  line: (number: number) => `Световая линия ${number}`,
  crossing: 'Поперечная линия',
  track: 'Трек со светильниками',
}

/** A lamp line on the plan. */
interface Line extends PlanPoint {
  angle: number
  length: number
}

/**
 * `x` and `z` are the middle of the line, so half the length goes each way. The minus turns a
 * positive angle towards smaller z: 2 m at 90 degrees runs from z + 1 to z - 1.
 */
export function lineFits(room: RoomPlacementContext, { x, z, angle, length }: Line): boolean {
  const radians = (angle * Math.PI) / 180
  const dx = (Math.cos(radians) * length) / 2
  const dz = (-Math.sin(radians) * length) / 2
  return room.segmentFits({ x: x - dx, z: z - dz }, { x: x + dx, z: z + dz })
}

export function itemFits(item: Fixture, room: RoomPlacementContext): boolean {
  switch (item.type) {
    case 'spot':
      return room.fits(item)
    case 'line':
    case 'track':
      return lineFits(room, item)
  }
}

export interface LayoutOptions {
  spotCount?: number
}

/** Each search runs once for a room, though every step of a slider asks for its result. */
const layouts = new WeakMap<RoomPlacementContext, Map<string, Fixture[]>>()

/**
 * The key must name whatever the result depends on besides the room, or two searches share one
 * answer. The array handed back is the stored one, so callers copy its items before they change
 * them.
 */
export function remembered(
  room: RoomPlacementContext,
  key: string,
  search: () => Fixture[],
): readonly Fixture[] {
  const found = layouts.get(room) ?? new Map<string, Fixture[]>()
  // Stored before the search runs, because a search may ask for another key of the same room.
  // Otherwise the inner call would make its own map, and storing this one afterwards would lose
  // its result.
  layouts.set(room, found)
  // An empty list counts as found, so a room without a place for the lamps is not searched again.
  const items = found.get(key) ?? search()
  found.set(key, items)
  return items
}

export function layoutItems(
  scheme: Scheme,
  room: RoomPlacementContext,
  { spotCount = USUAL_SPOTS }: LayoutOptions = {},
): Fixture[] {
  const items = remembered(room, `${scheme}:${spotCount}`, () => search(scheme, room, spotCount))
  return items.map((item) => ({ ...item }))
}

function search(scheme: Scheme, room: RoomPlacementContext, spotCount: number): Fixture[] {
  // Shared by the single line, the cross and the track, whatever spot count stands in the outer
  // key.
  const centralLines = () =>
    remembered(room, 'central-lines', () => lineLayout(room, true)) as readonly LineFixture[]
  switch (scheme) {
    case 'spots':
      return spotLayout(room, spotCount)
    case 'lines':
      return [...remembered(room, 'base-lines', () => lineLayout(room, false))]
    case 'single-line':
      return centralLines().slice(0, 1)
    case 'cross':
      return crossing(centralLines(), room)
    case 'track': {
      // Unlike the cross, the track tries the first central line only. If that can be crossed,
      // both items stay of type `line`; a lone one becomes the `track` item.
      const [central] = centralLines()
      if (!central) return []
      const pair = crossing([central], room)
      return pair.length ? pair : [{ ...central, id: 'track-1', name: TEXT.track, type: 'track' }]
    }
    case 'floating':
    case 'luminous':
      return []
  }
}

/** Spreads the spots: each next one stands as far as it can from the others and from the walls. */
function spotLayout(room: RoomPlacementContext, count: number): SpotFixture[] {
  const { minX, maxX, minZ, maxZ } = room.bounds
  // Middles of the cells, so no candidate lies on the edge of the bounds: across 4.8 m the first
  // is 0.1 m in and the next 0.2 m further.
  const cells = Array.from({ length: SPOT_GRID }, (_, index) => index + 0.5)
  const centre = centreOf(room.bounds)
  let candidates = cells
    .flatMap((row) =>
      cells.map((column) => ({
        x: minX + ((maxX - minX) * column) / SPOT_GRID,
        z: minZ + ((maxZ - minZ) * row) / SPOT_GRID,
      })),
    )
    .filter(room.fits)
    .map((point) => ({
      point,
      score: -dist(point, centre),
      fromWalls: 2 * room.wallDistance(point),
    }))
  const chosen: PlanPoint[] = []
  // Each winner is at distance 0 from itself and so drops out below, which ends the loop. A small
  // room may yield fewer spots than asked.
  while (chosen.length < count && candidates.length) {
    const { point: winner } = candidates.reduce((best, candidate) =>
      candidate.score > best.score + BETTER ? candidate : best,
    )
    const isFirst = chosen.length === 0
    chosen.push(winner)
    // The first score only finds the place nearest the centre. Being negative, it would win every
    // later minimum, so the wall distance replaces it after the first pick. From then on the score
    // is the smallest gap so far: 0.6 m from a wall counts as 1.2, and a spot 1 m away lowers it
    // to 1.
    candidates = candidates
      .filter(({ point }) => dist(point, winner) >= BETWEEN_SPOTS_M)
      .map(({ point, score, fromWalls }) => ({
        point,
        score: Math.min(isFirst ? fromWalls : score, dist(point, winner)),
        fromWalls,
      }))
  }
  // Sorted before numbering, so ids and names follow the place in the room and not the order of
  // picking.
  return chosen
    .sort((one, other) => one.z - other.z || one.x - other.x)
    .map(({ x, z }, index) => ({
      id: `spot-${index + 1}`,
      name: TEXT.spot(index + 1),
      type: 'spot',
      x: toMillimetre(x),
      z: toMillimetre(z),
    }))
}

/** The longest line that fits at this place and angle. */
export function longestLine(
  room: RoomPlacementContext,
  place: Omit<Line, 'length'>,
  longest = LIMITS.lineLength.max,
): Line | null {
  for (let step = 0; ; step += 1) {
    // Counted from `longest` each time, so rounding errors don't add up: 3, 2.8, 2.6. `SLACK`
    // below still lets a line of just the least length through.
    const length = toMillimetre(longest - step * SHORTER_M)
    if (length < LIMITS.lineLength.min - SLACK) return null
    const line = { ...place, length }
    if (lineFits(room, line)) return line
  }
}

export function linePlaces(
  { bounds: { minX, maxX, minZ, maxZ } }: RoomPlacementContext,
  grid = LINE_GRID,
): PlanPoint[] {
  // Leaves out both edges of the bounds: a grid of 12 gives 11 by 11 places, the sixth of each row
  // and column in the middle.
  const inner = Array.from({ length: grid - 1 }, (_, index) => index + 1)
  return inner.flatMap((row) =>
    inner.map((column) => ({
      x: minX + ((maxX - minX) * column) / grid,
      z: minZ + ((maxZ - minZ) * row) / grid,
    })),
  )
}

function lineLayout(room: RoomPlacementContext, isCentral: boolean): LineFixture[] {
  const centre = centreOf(room.bounds)
  // Longest first; the central variant then prefers the place nearest the centre. The remaining
  // keys settle ties, so the same room gives the same lines.
  const candidates = linePlaces(room)
    .flatMap((place) => [0, 90].map((angle) => longestLine(room, { ...place, angle })))
    .filter((line) => line !== null)
    .sort(
      (one, other) =>
        other.length - one.length ||
        (isCentral ? dist(one, centre) - dist(other, centre) : 0) ||
        one.z - other.z ||
        one.x - other.x ||
        one.angle - other.angle,
    )
  const taken: Line[] = []
  for (const line of candidates) {
    if (taken.length === 2) break
    const [first] = taken
    // The distance is between the middles, so two lines may also lie end to end on one axis. The
    // second may be much shorter, or missing.
    if (!first || (line.angle === first.angle && dist(line, first) >= BETWEEN_LINES_M))
      taken.push(line)
  }
  return taken.map(({ x, z, angle, length }, index) => ({
    id: `line-${index + 1}`,
    name: TEXT.line(index + 1),
    type: 'line',
    x: toMillimetre(x),
    z: toMillimetre(z),
    angle,
    length,
  }))
}

/** The first of the lines that another one can cross in its middle, with that other one. */
export function crossing(lines: readonly LineFixture[], room: RoomPlacementContext): LineFixture[] {
  for (const central of lines) {
    const { x, z, angle } = central
    // Tried no longer than the central line and about the same middle. Spread last in the result,
    // it replaces the place, angle and length copied from `central`.
    const second = longestLine(room, { x, z, angle: angle + 90 }, central.length)
    if (second)
      return [
        { ...central, id: 'line-1' },
        { ...central, id: 'line-2', name: TEXT.crossing, ...second },
      ]
  }
  return []
}
