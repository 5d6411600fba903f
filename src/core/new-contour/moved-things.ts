// A contour is counted from its first corner. When a drawing gets another first corner, what stands in
// the room has to go along with its walls, or the hole for a pipe would be cut somewhere else.

import type { EstimateRoom } from '../estimate-model/types.ts'
import { isLegacyLetterRename, MIN_EDGE_MM, wallDirectionDeg } from '../measurement-plan/index.ts'
import type { ContourVertex, Cutout, Point } from '../measurement-plan/types.ts'
import { distanceToSegment } from '../room-spec/polygons.ts'
import type { CeilingZone, RoomObstacle } from '../room-spec/types.ts'

/** By so much lengths differ that are measured a second time. */
const MEASURED_AGAIN_MM = 30

/** Doors are not among them: they keep the name of their wall and their place on it. */
interface PlacedThings {
  cutouts?: Cutout[] | undefined
  ceilingZones?: CeilingZone[] | undefined
  obstacles?: RoomObstacle[] | undefined
}

export const hasPlacedThings = ({ measurement, ceilingZones, obstacles }: EstimateRoom) =>
  [measurement.cutouts, ceilingZones, obstacles].some((list) => list?.length)

/** How far a wall that both contours have was shifted and turned. */
interface Move {
  wallId: string
  from: [Point, Point]
  to: [Point, Point]
  turnDeg: number
}

/** Null: the contours share no wall that would tell where the things belong. */
export function followWalls(
  room: EstimateRoom,
  after: readonly ContourVertex[],
): PlacedThings | null {
  const { measurement, ceilingZones, obstacles } = room
  const { vertices: before, cutouts } = measurement
  const things = { cutouts, ceilingZones, obstacles }
  if (!hasPlacedThings(room)) return things
  const moves = movesOfPlan(before, after)
  if (!moves) return things
  const [first, ...others] = moves
  if (!first) return null
  const nearestTo = (place: Point) =>
    others.reduce(
      (best, move) => (distanceMm(place, move) < distanceMm(place, best) ? move : best),
      first,
    )
  const moveOf = (cutout: Cutout) => {
    const [own] = (cutout.anchorEdgeIds ?? []).flatMap((id) =>
      [first, ...others].filter(({ wallId }) => wallId === id),
    )
    return own ?? nearestTo(cutout)
  }
  return {
    cutouts: cutouts?.map((cutout) => {
      const move = moveOf(cutout)
      const isRound = cutout.shape === 'circle'
      return { ...moved(cutout, move), rotationDeg: isRound ? 0 : turned(cutout, move) }
    }),
    obstacles: obstacles?.map((obstacle) => {
      const move = nearestTo(obstacle)
      return { ...moved(obstacle, move), rotationDeg: turned(obstacle, move) }
    }),
    // A level keeps its form: all its free points go along with one wall.
    ceilingZones: ceilingZones?.map((zone) => {
      const place = zone.boundary.find((point) => 'xMm' in point)
      const move = place && nearestTo(place)
      const boundary = zone.boundary.map((point) =>
        move && 'xMm' in point ? moved(point, move) : point,
      )
      return { ...zone, boundary }
    }),
  }
}

/**
 * Where on the plan the walls of a room lie now, by which things follow them. Null: things stay, whatever the walls have
 * done; none: no wall is left that would tell.
 */
export function movesOfPlan(
  before: readonly ContourVertex[],
  after: readonly ContourVertex[],
  leastTurnDeg = 0,
): Move[] | null {
  if (isLegacyLetterRename(before, after)) return null
  const walls = sharedWalls(before, after)
  if (isFirstSetAnew(before, after))
    return walls.filter(({ from }) => !from.some((corner) => corner === before[0]))
  // A niche may have parted the first wall: the contour is counted from the same corner all the same.
  const isFirstWallKept = [0, 1].every((corner) => before[corner]?.id === after[corner]?.id)
  const isInPlace = ({ from, to, turnDeg }: Move) =>
    Math.abs(turnDeg) <= leastTurnDeg &&
    from.some(({ xMm, yMm }, end) => xMm === to[end]?.xMm && yMm === to[end]?.yMm)
  return isFirstWallKept || walls.some(isInPlace) ? null : walls
}

/**
 * The first corner always lies at the same place. Where it alone was set anew, as for a step in that corner, all others
 * have moved by one and the same way; where a length was corrected, a corner beside the first has stayed.
 */
function isFirstSetAnew(
  before: readonly ContourVertex[],
  after: readonly ContourVertex[],
): boolean {
  const ways = before.slice(1).flatMap(({ id, xMm, yMm }) => {
    const now = after.find((corner) => corner.id === id)
    return now ? [{ xMm: now.xMm - xMm, yMm: now.yMm - yMm }] : []
  })
  const [way, ...others] = ways
  const hasNeighbours = (contour: typeof before, other: typeof before) =>
    [1, -1].every((place) => other.some(({ id }) => id === contour.at(place)?.id))
  return (
    way !== undefined &&
    others.length > 0 &&
    (hasNeighbours(before, after) || hasNeighbours(after, before)) &&
    Math.hypot(way.xMm, way.yMm) >= MIN_EDGE_MM &&
    others.every(({ xMm, yMm }) => Math.hypot(xMm - way.xMm, yMm - way.yMm) <= MEASURED_AGAIN_MM)
  )
}

export function sharedWalls(
  before: readonly ContourVertex[],
  after: readonly ContourVertex[],
): Move[] {
  const endOf = (vertices: readonly ContourVertex[], index: number) =>
    vertices[(index + 1) % vertices.length]
  return before.flatMap((from, index) => {
    const end = endOf(before, index)
    const place = after.findIndex(({ id }) => id === from.id)
    const to = after[place]
    const toEnd = endOf(after, place)
    if (!end || !to || toEnd?.id !== end.id || from.arc || to.arc) return []
    const turnDeg = halfTurn(wallDirectionDeg(after, place) - wallDirectionDeg(before, index))
    return [{ wallId: from.id, from: [from, end], to: [to, toEnd], turnDeg }]
  })
}

const distanceMm = ({ xMm, yMm }: Point, { from: [start, end] }: Move) =>
  distanceToSegment({ x: xMm, z: yMm }, { x: start.xMm, z: start.yMm }, { x: end.xMm, z: end.yMm })

function moved<Thing extends Point>(
  thing: Thing,
  { from: [start], to: [to], turnDeg }: Move,
): Thing {
  const angle = (turnDeg * Math.PI) / 180
  const [x, y] = [thing.xMm - start.xMm, thing.yMm - start.yMm]
  return {
    ...thing,
    xMm: Math.round(to.xMm + x * Math.cos(angle) - y * Math.sin(angle)),
    yMm: Math.round(to.yMm + x * Math.sin(angle) + y * Math.cos(angle)),
  }
}

function turned(
  { rotationDeg }: { rotationDeg?: number | null | undefined },
  { turnDeg }: Move,
): number {
  return halfTurn(Math.round(((rotationDeg ?? 0) + turnDeg) * 100) / 100)
}

/** From −180 to 180, as the directions of walls. */
const halfTurn = (degrees: number) => degrees - 360 * Math.round(degrees / 360)
