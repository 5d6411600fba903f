// The lamps of a design that is begun anew, and where a pair of lines lies best. Nothing here decides whether a
// client's choice is accepted.

import { toMillimetre } from '../numbers.ts'
import { centreOf, dist } from '../room-spec/polygons.ts'
import type { PlanPoint } from '../room-spec/types.ts'
import { besideFurniture } from './beside-furniture.ts'
import {
  BETWEEN_LINES_M,
  crossing,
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

/** Any nearer, and two look like one. */
const LEAST_BETWEEN_LINES_M = 0.5
const BESIDE_STEP_M = 0.05

/**
 * The lamps of a new design, beside the furniture that reaches the ceiling. Two lines of the layout often lie on one
 * axis at a wall, where they look like one; a design may have them elsewhere, so both come beside each other into
 * the middle of the room.
 */
export function itemsForNewDesign(
  scheme: Scheme,
  room: RoomPlacementContext,
  options?: LayoutOptions,
): Fixture[] {
  const pair = scheme === 'lines' ? parallelLines(room) : []
  if (pair.length > 0) return pair
  const free = besideFurniture(room)
  const items = layoutItems(scheme, free, options)
  const isCrossWithStub = free !== room && isCross(items) && !isPair(items)
  return isCrossWithStub ? evenCross(items, free) : items
}

/** Empty: nowhere do both lie beside each other. */
export function parallelLines(room: RoomPlacementContext): LineFixture[] {
  const free = besideFurniture(room)
  const pair = remembered(free, 'line-pair', () => {
    const lines = layoutItems('lines', free)
    const usual = pairOf(lines, free)
    const isEven = free === room || (usual[0] && usual[0].length === usual[1]?.length)
    return isEven ? usual : (equalPair(lines, free) ?? usual)
  }) as readonly LineFixture[]
  return pair.map((line) => ({ ...line }))
}

/**
 * Between wardrobes the longest line often has its place where no second one finds any: two that are a little shorter
 * look better than one and a stub.
 */
function equalPair([longest, other]: readonly Fixture[], room: RoomPlacementContext) {
  if (longest?.type !== 'line' || other?.type !== 'line') return null
  for (const search of [middlePair, nearerPair])
    for (let { length } = longest; length >= LIMITS.lineLength.min - SLACK; length -= SHORTER_M)
      for (const angle of [longest.angle, 90 - longest.angle]) {
        const form = { angle, length: toMillimetre(length) }
        const pair = search({ ...longest, ...form }, { ...other, ...form }, room)
        if (pair) return pair
      }
  return null
}

/** Lines of these lengths beside each other. */
export function pairOf(
  [first, second]: readonly Fixture[],
  room: RoomPlacementContext,
): LineFixture[] {
  if (first?.type !== 'line' || second?.type !== 'line') return []
  const usual = middlePair(first, second, room) ?? pairBeside(first, second, room)
  return usual ?? nearerPair(first, second, room) ?? []
}

const isCross = (items: readonly Fixture[]): items is LineFixture[] => {
  const [first, second] = items
  return first?.type === 'line' && second?.type === 'line' && first.angle !== second.angle
}

/** Where the shorter line is longest, as near to the middle as can be. */
function evenCross(usual: LineFixture[], room: RoomPlacementContext): LineFixture[] {
  const centre = centreOf(room.bounds)
  const shorter = (lines: readonly LineFixture[]) => Math.min(...lines.map(({ length }) => length))
  const crosses = remembered(room, 'even-cross', () =>
    linePlaces(room)
      .sort((one, other) => dist(one, centre) - dist(other, centre))
      .map(({ x, z }) => ({ x: toMillimetre(x), z: toMillimetre(z) }))
      .flatMap((place) => [0, 90].map((angle) => longestLine(room, { ...place, angle })))
      .map((line) => (line && usual[0] ? crossing([{ ...usual[0], ...line }], room) : []))
      .reduce(
        (best, next) => (next.length > 0 && shorter(next) > shorter(best) ? next : best),
        usual,
      ),
  ) as readonly LineFixture[]
  return crosses.map((line) => ({ ...line }))
}

/** Beside a long line nobody takes a stub for the second one. */
export function isPair([first, second]: readonly LineFixture[]): boolean {
  const lengths = [first?.length ?? 0, second?.length ?? 0]
  return Math.min(...lengths) > 0 && 2 * Math.min(...lengths) >= Math.max(...lengths) - SLACK
}

/** As near to the middle as both fit, level with each other. */
function middlePair(
  first: LineFixture,
  second: LineFixture,
  room: RoomPlacementContext,
  apart = BETWEEN_LINES_M,
) {
  const centre = centreOf(room.bounds)
  return linePlaces(room)
    .sort((one, other) => dist(one, centre) - dist(other, centre))
    .map((middle) => [
      movedAcross(first, middle, -apart / 2),
      movedAcross(second, middle, apart / 2),
    ])
    .find((pair) => pair.every((line) => lineFits(room, line)))
}

/** In a narrow room. */
function nearerPair(first: LineFixture, second: LineFixture, room: RoomPlacementContext) {
  let apart = BETWEEN_LINES_M - BESIDE_STEP_M
  for (; apart >= LEAST_BETWEEN_LINES_M - SLACK; apart -= BESIDE_STEP_M) {
    const pair = middlePair(first, second, room, apart)
    if (pair) return pair
  }
  return null
}

function movedAcross(line: LineFixture, from: PlanPoint, away: number): LineFixture {
  const radians = (line.angle * Math.PI) / 180
  return {
    ...line,
    x: toMillimetre(from.x + Math.sin(radians) * away),
    z: toMillimetre(from.z + Math.cos(radians) * away),
  }
}

/** The second one level with the first, at the nearest place that fits: a column may stand between them. */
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
