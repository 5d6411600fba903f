// Which corners of a room are which after a new measurement, where they have not kept their names. The longest walls of
// the former outline are laid on each wall of the new one: where both outlines lie nearest to each other, those corners
// are the same that are nearest to each other.

import { toMillimetre } from '../../numbers.ts'
import { roomOutline } from '../../room-spec/outline.ts'
import { dist, distanceToBoundary, polygonEdges } from '../../room-spec/polygons.ts'
import type { PlanPoint, RoomSpec, SpecVertex } from '../../room-spec/types.ts'
import { LEAST_TURN_DEG, type Line, NO_TURN, type Turn, turnBetween, turnedPlace } from './turn.ts'

/** Names of dictated corners, counted from wherever the dictation began. */
const DICTATED = /^w(\d+|c\d+_\d+)$/
/** So many walls are tried: few rooms have more, and a hall of round walls must not hold up the service. */
const MOST_WALLS = 8
const MOST_PLACES = 32

/** The former room with its corners called as they are now; those that are gone get names that no other has. */
export function namedAs(after: RoomSpec, before: RoomSpec): RoomSpec {
  const isSameWay = before.winding === after.winding
  const ids = new Set(after.vertices.map(({ id }) => id))
  if (isSameWay && before.vertices.some(({ id }) => ids.has(id) && !DICTATED.test(id)))
    return before
  const names = namesByPlace(before, after)
  const named = (id: string) => names.get(id) ?? `former ${id}`
  return {
    ...before,
    vertices: before.vertices.map((corner) => ({ ...corner, id: named(corner.id) })),
    // The other way round a wall begins where it ended.
    walls: before.walls.map((wall) => {
      const [start, end] = [named(wall.fromVertexId), named(wall.toVertexId)]
      const [from, to] = isSameWay ? [start, end] : [end, start]
      return { ...wall, id: from, fromVertexId: from, toVertexId: to }
    }),
  }
}

/** The room's walls, as whoever measured `other` went along them. */
export const linesOf = (room: RoomSpec, other = room): Line[] =>
  polygonEdges(room.vertices).map(([from, to]) =>
    room.winding === other.winding ? [from, to] : [to, from],
  )

function namesByPlace(before: RoomSpec, after: RoomSpec): ReadonlyMap<string, string> {
  const turn = turnOnto(after, before)
  const corners = before.vertices.map((corner) => ({ ...corner, ...turnedPlace(corner, turn) }))
  return new Map(
    corners.flatMap((then) => {
      const now = nearestTo(then, after.vertices)
      return nearestTo(now, corners) === then ? [[then.id, now.id]] : []
    }),
  )
}

const nearestTo = (place: PlanPoint, corners: readonly SpecVertex[]) =>
  corners.reduce((one, other) => (dist(place, other) < dist(place, one) ? other : one))

/** The turns are remembered, since every photo asks again. */
const turns = new WeakMap<RoomSpec, { before: RoomSpec; turn: Turn }>()

/** Lays the former outline on the new one. */
export function turnOnto(after: RoomSpec, before: RoomSpec): Turn {
  const known = turns.get(after)
  if (known?.before === before) return known.turn
  const turn = nearestTurn(before, after)
  turns.set(after, { before, turn })
  return turn
}

/** Of equal turns the one that keeps the first corner: most people begin there again. Last digits decide nothing. */
function nearestTurn(before: RoomSpec, after: RoomSpec): Turn {
  const [outline, outlineNow] = [roomOutline(before), roomOutline(after)]
  const longest = linesOf(before).sort((one, other) => dist(...other) - dist(...one))
  const [nearest] = longest
    .slice(0, MOST_WALLS)
    .flatMap((line) => linesOf(after, before).map((now) => turnBetween(line, now)))
    .map((turn) => {
      const places = outline.map((place) => turnedPlace(place, turn))
      const apartM = distanceBetween(places, outlineNow)
      const isTurned = before.winding === after.winding && Math.abs(turn.degrees) > LEAST_TURN_DEG
      const [first, firstNow] = [places[0], outlineNow[0]] as [PlanPoint, PlanPoint]
      return {
        turn,
        // An outline that is turned has to lie nearer by a quarter and 5 mm.
        apartM: toMillimetre(isTurned ? apartM / 0.75 + 0.005 : apartM),
        firstM: toMillimetre(dist(first, firstNow)),
      }
    })
    .sort((one, other) => one.apartM - other.apartM || one.firstM - other.firstM)
  return nearest?.turn ?? NO_TURN
}

/** A mean of roots: one wall that has gone far must not outweigh all that have stayed. */
function distanceBetween(one: PlanPoint[], other: PlanPoint[]): number {
  const metres = [
    ...someOf(one).map((place) => distanceToBoundary(place, other)),
    ...someOf(other).map((place) => distanceToBoundary(place, one)),
  ]
  return (metres.reduce((sum, away) => sum + Math.sqrt(away), 0) / metres.length) ** 2
}

const someOf = (outline: PlanPoint[]) =>
  outline.filter((_place, index) => index % Math.ceil(outline.length / MOST_PLACES) === 0)
