// Furniture in a room that was measured anew: what stands in a wall or in another piece now goes to the nearest free
// place, and only what finds none goes out of the room.

import { keepsPassagesClear, planForAnalysis } from '../../furniture-plan/index.ts'
import { passageZones } from '../../furniture-plan/passages.ts'
import {
  type FurnitureItem,
  furnitureOverlaps,
  type ProjectItem,
} from '../../furniture-shapes/index.ts'
import { toMillimetre } from '../../numbers.ts'
import { itemCorners, rotatedRectanglesOverlap, turned } from '../../plan-items.ts'
import {
  dist,
  distanceToBoundary,
  distanceToSegment,
  polygonEdges,
} from '../../room-spec/polygons.ts'
import type { PlanPoint } from '../../room-spec/types.ts'
import { findFreePlace } from '../../three-d-room/index.ts'
import {
  ceilingAt,
  endingAtCeiling,
  fixedItems,
  itemFitsRoom,
  type ProjectRoom,
  planItems,
} from '../rules.ts'
import { AT_WALL_M, middleOfSide, SIDES, widenedBy } from './places.ts'
import { remeasured } from './room.ts'

/** A line of light moves no farther, either. */
export const FARTHEST_M = 0.5
/** So much farther off its wall a piece may get, where the wall has turned a little. */
const OFF_WALL_M = 0.02
/** And so much before a bend or a step that the wall has got. */
const OFF_BEND_M = 0.15
/** Places are rounded to the millimetre: so far a row at a slanted wall may overlap. */
const TOUCH_M = 0.005
/** A room full of corners must not hold up the service. */
const MOST_LINES = 80
const MOST_SPOTS = 250
const MOST_CELLS = 12
/** Of decimal numbers. */
const ERROR_M = 1e-9

type Items = readonly ProjectItem[]

/**
 * The furniture of `after`, which `before` has too, as it can stand there. Whatever was in the way before may stay
 * so: a chair reaches into its table.
 */
export function refurnished(before: ProjectRoom, after: ProjectRoom): readonly ProjectItem[] {
  const { obstacles } = after
  if (keepsForm(before, after)) return obstacles
  const judge = judgeOf(before, after)
  const isInside = (item: ProjectItem) => fits(after, item)
  let standing: Items = obstacles.filter(isInside)
  const displaced = [
    ...obstacles.filter((item) => !isInside(item)),
    ...standing.filter((item) => !judge.isClear(item, [])),
  ]
  for (const item of displaced)
    standing = withPlaced(item, without(standing, item), judge) ?? standing
  // Walls may have brought them together.
  for (const { id } of smallestFirst(standing)) {
    const item = standing.find((one) => one.id === id)
    const inItsWay = standing.filter((one) => item && one !== item && judge.overlap(one, item))
    if (item && inItsWay.length > 0) standing = parted(item, inItsWay, standing, judge)
  }
  // What went out since may have left a place.
  for (const item of obstacles)
    if (!standing.some(({ id }) => id === item.id))
      standing = withPlaced(item, standing, judge) ?? standing
  return obstacles.flatMap(({ id }) => standing.find((item) => item.id === id) ?? [])
}

/** What touches a wall may miss it by a hair: a room that kept its form moves nothing. */
export const keepsForm = (before: Pick<ProjectRoom, 'contour'>, after: typeof before) =>
  JSON.stringify(before.contour) === JSON.stringify(after.contour)

const smallestFirst = (items: Items) =>
  [...items].sort((one, other) => one.width * one.depth - other.width * other.depth)

const without = (items: Items, { id }: ProjectItem) => items.filter((item) => item.id !== id)

const fits = (room: ProjectRoom, item: ProjectItem) =>
  itemFitsRoom(room, endingAtCeiling(room, item))

// ---- What is in the way ----

interface Judge {
  room: ProjectRoom
  doors: ReturnType<typeof passageZones>
  /** So far from where it belongs a piece may go. */
  farthestM: number
  /** So much farther off its wall than before it may get. */
  offWallM: number
  /** How far off its wall a piece stood, and with which side; none of those that stood free. */
  atWalls: ReadonlyMap<string, { side: PlanPoint; awayM: number }>
  /** Whether one is in the way of the other, and was not so before. */
  overlap(one: ProjectItem, other: ProjectItem): boolean
  /** Whether they overlap by no more than a hair. */
  touch(one: ProjectItem, other: ProjectItem): boolean
  /** Of other things and the ways through the doors. */
  isClear(item: ProjectItem, others: Items): boolean
}

function judgeOf(before: ProjectRoom, after: ProjectRoom): Judge {
  const former = new Map(planItems(before).map((item) => [item.id, item]))
  const overlap = (one: Named, other: Named) => {
    if (!overlapIn(after, one, other)) return false
    const [oneThen, otherThen] = [former.get(one.id), former.get(other.id)]
    if (!oneThen || !otherThen || !overlapIn(before, oneThen, otherThen)) return true
    // What only touched may go on doing so, but no more.
    return !touchIn(after, one, other) && touchIn(before, oneThen, otherThen)
  }
  const fixed = fixedItems(after)
  const [planBefore, plan] = [planForAnalysis(before), planForAnalysis(after)]
  const stoodBeforeDoor = before.obstacles.filter(
    (item) => !leavesDoorsFree(item, without(before.obstacles, item), planBefore),
  )
  return {
    room: after,
    doors: passageZones(plan),
    farthestM: FARTHEST_M + remeasured(before, after).differenceM,
    offWallM: OFF_WALL_M,
    atWalls: new Map(
      before.obstacles.flatMap((item) => {
        const sides = SIDES.map((side) => ({ side, awayM: distanceToWall(before, item, side) }))
        const atWall = sides.find(({ awayM }) => awayM <= AT_WALL_M)
        return atWall ? [[item.id, atWall]] : []
      }),
    ),
    overlap,
    touch: (one, other) => touchIn(after, one, other),
    isClear: (item, others) =>
      !fixed.some((other) => overlap(item, other)) &&
      !others.some((other) => overlap(item, other)) &&
      (leavesDoorsFree(item, others, plan) || stoodBeforeDoor.some(({ id }) => id === item.id)),
  }
}

type Named = FurnitureItem & { id: string }

const overlapIn = (room: ProjectRoom, one: FurnitureItem, other: FurnitureItem) =>
  rotatedRectanglesOverlap(one, other) &&
  furnitureOverlaps(one, other, ceilingAt(room, one), ceilingAt(room, other))

const touchIn = (room: ProjectRoom, one: FurnitureItem, other: FurnitureItem) =>
  !overlapIn(room, widenedBy(-TOUCH_M, one), other)

/** One walks below a ceiling box. */
const leavesDoorsFree = (
  item: ProjectItem,
  others: Items,
  plan: ReturnType<typeof planForAnalysis>,
) =>
  item.type === 'box' ||
  keepsPassagesClear(
    item,
    others.filter(({ type }) => type !== 'box'),
    plan,
  )

const distanceToWall = ({ contour }: ProjectRoom, item: ProjectItem, side: PlanPoint) =>
  distanceToBoundary(middleOfSide(item, side), contour)

// ---- Where it can go ----

/** All that stands then; null: nothing can be done for it. */
const withPlaced = (item: ProjectItem, standing: Items, judge: Judge): Items | null =>
  atItsWall(item, standing, judge) ?? offItsWall(item, standing, judge)

/** Any of them makes way before the first one leaves its wall, or the room; for a hair none does. */
function parted(first: ProjectItem, inItsWay: Items, standing: Items, judge: Judge): Items {
  const ways = [first, ...inItsWay].map((item) => atItsWall(item, without(standing, item), judge))
  const all = leastMoved(standing, ways)
  if (all) return all
  if (inItsWay.every((item) => judge.touch(first, item))) return standing
  const others = without(standing, first)
  return offItsWall(first, others, judge) ?? others
}

function atItsWall(item: ProjectItem, standing: Items, judge: Judge): Items | null {
  const free = nearestPlace(item, standing, judge)
  const nearer = free ? { ...judge, farthestM: dist(item, free) } : judge
  const pushed = [0, 1, -1].map((side) =>
    pushedIn(item, turned({ x: side, z: 0 }, item.rotationY), standing, nearer),
  )
  return leastMoved([...standing, item], [free && [...standing, free], ...pushed])
}

/** Two pieces that touch by a hair must not send one of them across the room. */
function leastMoved(before: Items, ways: (Items | null)[]): Items | null {
  const movedM = (after: Items) =>
    after.reduce((sum, now) => sum + dist(before.find(({ id }) => id === now.id) ?? now, now), 0)
  const [least] = ways
    .flatMap((after) => (after ? { after, metres: movedM(after) } : []))
    .sort((one, other) => one.metres - other.metres)
  return least?.after ?? null
}

function offItsWall(item: ProjectItem, standing: Items, judge: Judge): Items | null {
  const near = atItsWall(item, standing, { ...judge, offWallM: OFF_BEND_M })
  if (near) return near
  const anywhere = { ...judge, farthestM: FARTHEST_M, offWallM: Number.POSITIVE_INFINITY }
  const free = nearestPlace(item, standing, anywhere)
  return free && [...standing, free]
}

/**
 * What is in its way makes way in its turn: a row of cupboards moves up. Only what stands `way` of it goes; without a
 * way all may.
 */
function pushedIn(item: ProjectItem, way: PlanPoint, standing: Items, judge: Judge): Items | null {
  const settled: ProjectItem[] = []
  const waiting = [item]
  let others = standing
  for (let next = waiting.shift(); next; next = waiting.shift()) {
    const { x, z } = next
    const staying = others.filter((one) => (one.x - x) * way.x + (one.z - z) * way.z < 0)
    const place = nearestPlace(next, [...settled, ...staying], judge)
    if (!place) return null
    settled.push(place)
    waiting.push(...others.filter((other) => judge.overlap(place, other)))
    others = others.filter((other) => !waiting.includes(other))
  }
  return [...others, ...settled]
}

function nearestPlace(item: ProjectItem, others: Items, judge: Judge): ProjectItem | null {
  const { room, doors, farthestM, isClear } = judge
  const isAtWall = wallTest(item, judge)
  // One for all places: a copy for each of thousands would take longer than their checks.
  const moved = { ...item }
  const stands = (place: PlanPoint) => {
    Object.assign(moved, place)
    return (
      dist(moved, item) <= farthestM &&
      isAtWall(moved) &&
      fits(room, moved) &&
      isClear(moved, others)
    )
  }
  const reach = farthestM + Math.hypot(item.width, item.depth) / 2
  const sides = [room.contour, ...[...fixedItems(room), ...others, ...doors].map(itemCorners)]
    .flatMap(polygonEdges)
    .map(([a, b]) => ({ ends: [a, b], awayM: distanceToSegment(item, a, b) }))
    .filter(({ awayM }) => awayM <= reach)
    .sort((one, other) => one.awayM - other.awayM)
  // Places are looked for along the item's own axes.
  const toOwn = (point: PlanPoint) => turned(point, -item.rotationY)
  const toPlan = (own: PlanPoint) => turned(own, item.rotationY)
  const target = toOwn(item)
  const around = { ...target, width: 2 * farthestM, depth: 2 * farthestM }
  const place = findFreePlace(itemCorners(around), {
    fits: (own) => stands(toPlan(own)) && stands(onMillimetre(toPlan(own))),
    target,
    turns: [0],
    size: item,
    blocks: sides.map(({ ends }) => ends.map(toOwn)),
    maxLines: MOST_LINES,
    maxSpots: MOST_SPOTS,
    maxCells: MOST_CELLS,
    now: () => 0, // What stays in the room must not hang on how busy the service is.
  })
  return place && { ...item, ...onMillimetre(toPlan(place)) }
}

/** Whether the item would stand at its wall, if it stood at one before. */
function wallTest(item: ProjectItem, { room, atWalls, offWallM }: Judge) {
  const atWall = atWalls.get(item.id)
  if (!atWall) return () => true
  const mostM = atWall.awayM + offWallM
  const toSide = middleOfSide({ ...item, x: 0, z: 0 }, atWall.side)
  let refused = { x: 0, z: 0, tooFarM: 0 }
  return ({ x, z }: PlanPoint) => {
    // Places come in groups, a hair from each other: most are as far from the wall as the one before.
    if (dist({ x, z }, refused) < refused.tooFarM) return false
    const awayM = distanceToBoundary({ x: x + toSide.x, z: z + toSide.z }, room.contour)
    if (awayM > mostM) refused = { x, z, tooFarM: awayM - mostM - ERROR_M }
    return awayM <= mostM
  }
}

const onMillimetre = ({ x, z }: PlanPoint) => ({ x: toMillimetre(x), z: toMillimetre(z) })
