// Which corners of a room are which after a new measurement. They keep their names as long as the contour is only
// changed; one that is typed or dictated anew has other names for them, or the same names for others.

import { roomOutline } from '../../room-spec/outline.ts'
import { dist, distanceToBoundary, polygonEdges } from '../../room-spec/polygons.ts'
import type { PlanPoint, RoomSpec } from '../../room-spec/types.ts'
import { type Line, NO_TURN, runTheSameWay, type Turn, turnBetween, turnedPlace } from './turn.ts'

/** Counted from wherever the dictation began. */
const DICTATED = /^w(\d+|c\d+_\d+)$/
/** Farther off, nobody would take a corner for the former one. */
const SAME_CORNER_M = 0.5
/** So near each other lie corners that were only measured twice. */
export const MEETING_M = 0.05
/** Turned by more, the first wall is another one. */
const OTHER_WALL_DEG = 45
/** A smaller difference between outlines is an error of measuring, and no reason to turn a room. */
const NEARER_M = 0.02
/** A room full of niches must not hold up the service. */
const MOST_WALLS = 8

/** The former room with its corners called as they are now; those that are gone get names that no other has. */
export function namedAs(after: RoomSpec, before: RoomSpec): RoomSpec {
  const isSameWay = before.winding === after.winding
  const ids = new Set(after.vertices.map(({ id }) => id))
  if (isSameWay && before.vertices.some(({ id }) => ids.has(id) && !DICTATED.test(id)))
    return before
  const isInOrder = haveSameForm(before, after) && !beginsElsewhere(before, after)
  const names = isInOrder ? namesInOrder(before, after) : namesByPlace(before, after)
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

type Names = ReadonlyMap<string, string>

/** Its walls, as whoever measured `other` went along them. */
export const linesOf = (room: RoomSpec, other = room): Line[] =>
  polygonEdges(room.vertices).map(([from, to]) =>
    room.winding === other.winding ? [from, to] : [to, from],
  )

/** However far its walls have gone. */
const haveSameForm = (before: RoomSpec, after: RoomSpec) =>
  before.vertices.length === after.vertices.length &&
  linesOf(before).every((line, index) => runTheSameWay(line, linesOf(after)[index] ?? line))

/** Each rectangle has the form of any other, though its first wall may be another one now. */
const beginsElsewhere = (before: RoomSpec, after: RoomSpec) =>
  Math.abs(turnOfMostCorners(before, after)?.degrees ?? 0) > OTHER_WALL_DEG

const namesInOrder = (before: RoomSpec, after: RoomSpec): Names =>
  new Map(before.vertices.map(({ id }, index) => [id, after.vertices[index]?.id ?? id]))

/** The nearest ones belong together. */
function namesByPlace(before: RoomSpec, after: RoomSpec): Names {
  const turn = turnOfMostCorners(before, after)
  if (!turn) return new Map()
  const pairs = before.vertices
    .flatMap((then) => {
      const place = turnedPlace(then, turn)
      return after.vertices.map((now) => ({ then, now, awayM: dist(place, now) }))
    })
    .filter(({ awayM }) => awayM <= SAME_CORNER_M)
    .sort((one, other) => one.awayM - other.awayM)
  const names = new Map<string, string>()
  for (const { then, now } of pairs)
    if (!names.has(then.id) && ![...names.values()].includes(now.id)) names.set(then.id, now.id)
  return names
}

/**
 * Who measures a room again may begin in another corner, or go the other way round: most corners meet once a wall is laid
 * on the same one. Null: it was the other way round, and too few of them meet.
 */
export function turnOfMostCorners(
  before: RoomSpec,
  after: RoomSpec,
  nearM = MEETING_M,
): Turn | null {
  const isSameWay = before.winding === after.winding
  const longest = linesOf(before).sort((one, other) => dist(...other) - dist(...one))
  const turns = longest.slice(0, MOST_WALLS).flatMap((line) =>
    linesOf(after, before)
      .filter((now) => Math.abs(dist(...now) - dist(...line)) <= nearM)
      .map((now) => turnBetween(line, now)),
  )
  const meets = (place: PlanPoint) => after.vertices.some((now) => dist(place, now) <= nearM)
  const counted = (isSameWay ? [NO_TURN, ...turns] : turns)
    .map((turn) => ({
      turn,
      met: before.vertices.filter((corner) => meets(turnedPlace(corner, turn))).length,
    }))
    .sort((a, b) => b.met - a.met || Math.abs(a.turn.degrees) - Math.abs(b.turn.degrees))
  const most = counted[0]?.met ?? 0
  const best = counted.filter(({ met }) => met === most).map(({ turn }) => turn)
  const corners = Math.min(before.vertices.length, after.vertices.length)
  if (isSameWay) return most > corners / 2 ? nearestOutline(best, before, after) : NO_TURN
  // Two of a rectangle's corners meet where one of its sizes was corrected, none where both had been typed by eye.
  if (most >= corners / 2) return nearestOutline(best, before, after)
  return nearM < SAME_CORNER_M ? turnOfMostCorners(before, after, SAME_CORNER_M) : null
}

/** Corners alone don't tell at which end of a rectangle its round wall is. */
function nearestOutline(turns: readonly Turn[], before: RoomSpec, after: RoomSpec): Turn | null {
  const [outline, outlineNow] = [roomOutline(before), roomOutline(after)]
  const measured = turns.map((turn) => {
    const turned = outline.map((place) => turnedPlace(place, turn))
    return { turn, awayM: meanDistance(turned, outlineNow) + meanDistance(outlineNow, turned) }
  })
  const nearestM = Math.min(...measured.map(({ awayM }) => awayM))
  return measured.find(({ awayM }) => awayM <= nearestM + NEARER_M)?.turn ?? null
}

const meanDistance = (places: readonly PlanPoint[], outline: PlanPoint[]) =>
  places.reduce((sum, place) => sum + distanceToBoundary(place, outline), 0) / places.length
