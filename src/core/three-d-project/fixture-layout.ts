// Where a room's lamps hang: spread over the ceiling, away from walls, cut-outs and whatever reaches up to it.

import { pointInOrNearItem, pointInPolygon } from '../plan-items.ts'
import type { PlanPoint } from '../room-spec/index.ts'
import { dist, distanceToBoundary } from '../room-spec/polygons.ts'
import { blocksCeilingLighting, contourBounds, type ProjectRoom, planItems } from './rules.ts'
import { normaliseFixturePositions } from './values.ts'

const CLEARANCE_M = 0.35
const BETWEEN_LAMPS_M = 0.55
const CELLS = 18
const DECIMAL_ERROR = 0.000001

interface LayoutWish {
  /** What the project has kept; used as long as nothing stands in its way. */
  kept: readonly PlanPoint[]
  count: number
  /** A chandelier is one, in the middle. */
  category?: string | undefined
}

/** The places that the employee sees, and that are saved. */
export function fixturePositionsFor(room: ProjectRoom, wish: LayoutWish): PlanPoint[] {
  const { kept, count, category } = wish
  if (category === 'chandelier') return centralPosition(room)
  if (count === 0) return []
  return areUsable(room, kept, count)
    ? [...kept]
    : normaliseFixturePositions(spreadPositions(room, count))
}

/** What hangs in the way is looked up once for all places. */
function placeTest(room: ProjectRoom): (point: PlanPoint) => boolean {
  const cutouts = (room.roomSpec?.cutouts ?? []).map(({ polygon }) => polygon)
  const blocking = planItems(room).filter((item) => blocksCeilingLighting(room, item))
  return (point) =>
    pointInPolygon(point, room.contour) &&
    distanceToBoundary(point, room.contour) >= CLEARANCE_M &&
    !cutouts.some(
      (polygon) =>
        pointInPolygon(point, polygon) ||
        distanceToBoundary(point, polygon) <= CLEARANCE_M + DECIMAL_ERROR,
    ) &&
    !blocking.some((item) => pointInOrNearItem(point, item, CLEARANCE_M))
}

function areUsable(room: ProjectRoom, kept: readonly PlanPoint[], count: number): boolean {
  return (
    kept.length === count &&
    kept.every(placeTest(room)) &&
    kept.every((point, index) =>
      kept.slice(index + 1).every((other) => dist(point, other) >= BETWEEN_LAMPS_M),
    )
  )
}

const middleOf = ({ contour }: ProjectRoom): PlanPoint => {
  const { minX, maxX, minZ, maxZ } = contourBounds(contour)
  return { x: (minX + maxX) / 2, z: (minZ + maxZ) / 2 }
}

/** Row by row: among equally good places the first one counts. */
function usableCells(room: ProjectRoom): PlanPoint[] {
  const { minX, maxX, minZ, maxZ } = contourBounds(room.contour)
  const shares = Array.from({ length: CELLS }, (_, index) => (index + 0.5) / CELLS)
  return shares
    .flatMap((row) =>
      shares.map((column) => ({
        x: minX + (maxX - minX) * column,
        z: minZ + (maxZ - minZ) * row,
      })),
    )
    .filter(placeTest(room))
}

/** The first as far from the middle as can be, each next one as far from all others. */
function spreadPositions(room: ProjectRoom, count: number): PlanPoint[] {
  const chosen: PlanPoint[] = []
  let cells = usableCells(room)
  while (chosen.length < count && cells.length > 0) {
    const others = chosen.length > 0 ? chosen : [middleOf(room)]
    const next = bestOf(cells, (cell) => Math.min(...others.map((other) => dist(cell, other))))
    chosen.push(next)
    cells = cells.filter((cell) => dist(cell, next) >= BETWEEN_LAMPS_M)
  }
  return chosen
}

function centralPosition(room: ProjectRoom): PlanPoint[] {
  const middle = middleOf(room)
  if (placeTest(room)(middle)) return [middle]
  const cells = usableCells(room)
  return cells.length > 0 ? [bestOf(cells, (cell) => -dist(cell, middle))] : []
}

/** Corners of a room are equally good but for the last digit: the first of them counts. */
function bestOf(cells: readonly PlanPoint[], score: (cell: PlanPoint) => number): PlanPoint {
  const scored = cells.map((cell) => ({ cell, score: score(cell) }))
  return scored.reduce((best, next) => (next.score > best.score + DECIMAL_ERROR ? next : best)).cell
}
