// A contour is counted from its first corner. When a drawing gets another first corner, what stands in
// the room has to go along with its walls, or the hole for a pipe would be cut somewhere else.

import type { EstimateRoom } from '../estimate-model/types.ts'
import type { ContourVertex, Cutout, Point } from '../measurement-plan/types.ts'
import { distanceToSegment } from '../room-spec/polygons.ts'
import type { CeilingZone, RoomObstacle } from '../room-spec/types.ts'
import { halfTurn, MEASURED_AGAIN_MM, type Move, movesOfPlan } from './moved-walls.ts'

/** Doors are not among them: they keep the name of their wall and their place on it. */
interface PlacedThings {
  cutouts?: Cutout[] | undefined
  ceilingZones?: CeilingZone[] | undefined
  obstacles?: RoomObstacle[] | undefined
}

export const hasPlacedThings = ({ measurement, ceilingZones, obstacles }: EstimateRoom) =>
  [measurement.cutouts, ceilingZones, obstacles].some((list) => list?.length)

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
  const ofSameLength = moves.filter(hasKeptLength)
  const [first, ...others] = ofSameLength.length > 0 ? ofSameLength : moves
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
 * A step in a corner may have taken a piece of a wall, and nobody knows at which end: a wall of another length does not
 * lead.
 */
const hasKeptLength = ({ from, to }: Move) =>
  Math.abs(lengthMm(to) - lengthMm(from)) <= MEASURED_AGAIN_MM

const lengthMm = ([start, end]: Move['from']) =>
  Math.hypot(end.xMm - start.xMm, end.yMm - start.yMm)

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
