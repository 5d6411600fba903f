// How an employee may change the furniture of a project: walls stop it, other furniture never does while
// it is moved, and a new piece finds a free place by itself.

import type { ProjectItem } from '../furniture-shapes/index.ts'
import { toHundredth, toMillimetre } from '../numbers.ts'
import { itemCorners } from '../plan-items.ts'
import { dist, distanceToSegment, polygonEdges } from '../room-spec/polygons.ts'
import type { PlanPoint } from '../room-spec/types.ts'
import { findFreePlace } from '../three-d-room/index.ts'
import type { Checked } from '../unknown-values.ts'
import { PROJECT_LIMITS } from './design.ts'
import { endingAtCeiling, itemFitsRoom, overlapTest, type ProjectRoom, planItems } from './rules.ts'
import { type NewId, normaliseClientObstacle, normaliseDegrees } from './values.ts'

export interface ItemPlace extends PlanPoint {
  /** Missing: the item keeps its angle. */
  rotationY?: number | undefined
}

const HALVINGS = 18
/** An item this near stands at a wall; a shorter way is no movement. */
const AGAINST_WALL_M = 0.005

const TEXT = {
  full: `В одном проекте можно добавить до ${PROJECT_LIMITS.obstacles} предметов.`,
  halfAPlace:
    'Заполните и X, и Z — или очистите оба поля, тогда предмет сам встанет на свободное место.',
  noFreePlace:
    'Не удалось найти свободное место для предмета такого размера. Уменьшите размеры, уберите лишний предмет или впишите X и Z вручную.',
  outside: 'Предмет должен полностью оставаться внутри контура комнаты.',
  taken: 'Это место занято другим предметом.',
  findsItself: (reason: string) =>
    `${reason} Очистите поля X и Z — предмет сам встанет на свободное место.`,
}

// ---- Moving ----

/**
 * Where the item isn't moved its place is not rounded: rounded into the wall that has stopped it, it could neither go
 * along that wall nor turn.
 */
const askedPlace = (item: ProjectItem, { x, z, rotationY = item.rotationY }: ItemPlace) => ({
  x: x === item.x ? x : toHundredth(x),
  z: z === item.z ? z : toHundredth(z),
  rotationY: normaliseDegrees(rotationY),
})

/**
 * The item as it may stand at this place: it goes as far as the walls let it, and does not turn at all
 * when there is no room for the turn.
 */
export function movedItem(room: ProjectRoom, stored: ProjectItem, place: ItemPlace): ProjectItem {
  const item = endingAtCeiling(room, stored)
  const wanted = { ...item, ...askedPlace(item, place) }
  if (itemFitsRoom(room, wanted)) return wanted
  return wanted.rotationY === item.rotationY ? farthestOnTheWay(room, item, wanted) : item
}

/**
 * The item under a finger or the mouse, which no hand leads quite along a wall: where the wall at which it
 * stands lets it go no further, it goes on along that wall, as near to the hand as it can.
 */
export function pulledItem(room: ProjectRoom, stored: ProjectItem, place: PlanPoint): ProjectItem {
  const item = endingAtCeiling(room, stored)
  let nearest = movedItem(room, item, place)
  if (dist(nearest, item) > AGAINST_WALL_M) return nearest
  for (const [a, b] of wallsAt(room, item)) {
    const along = { x: (b.x - a.x) / dist(a, b), z: (b.z - a.z) / dist(a, b) }
    const way = (place.x - item.x) * along.x + (place.z - item.z) * along.z
    const target = { ...item, x: item.x + along.x * way, z: item.z + along.z * way }
    const slid = farthestOnTheWay(room, item, target)
    if (dist(slid, place) < dist(nearest, place)) nearest = slid
  }
  return nearest
}

/** Asked both ways round: a corner of the room may also touch the middle of a long cupboard. */
function wallsAt({ contour }: ProjectRoom, item: ProjectItem) {
  const corners = itemCorners(item)
  const isAt = (points: PlanPoint[], sides: [PlanPoint, PlanPoint][]) =>
    sides.some(([a, b]) => points.some((point) => distanceToSegment(point, a, b) < AGAINST_WALL_M))
  return polygonEdges(contour).filter(
    (wall) => isAt(corners, [wall]) || isAt(wall, polygonEdges(corners)),
  )
}

export function wasStopped(item: ProjectItem, place: ItemPlace): boolean {
  const asked = askedPlace(item, place)
  return item.x !== asked.x || item.z !== asked.z || item.rotationY !== asked.rotationY
}

function farthestOnTheWay(room: ProjectRoom, from: ProjectItem, to: ProjectItem): ProjectItem {
  const at = (share: number): ProjectItem => ({
    ...from,
    x: from.x + (to.x - from.x) * share,
    z: from.z + (to.z - from.z) * share,
  })
  let best = from
  let [near, far] = [0, 1]
  for (let halving = 0; halving < HALVINGS; halving += 1) {
    const middle = (near + far) / 2
    const tried = at(middle)
    if (itemFitsRoom(room, tried)) [best, near] = [tried, middle]
    else far = middle
  }
  // A wall at 2.5 m is met at 1.9 m, not at 1.8999996 m.
  const tidy = { ...best, x: toMillimetre(best.x), z: toMillimetre(best.z) }
  return best !== from && itemFitsRoom(room, tidy) ? tidy : best
}

/**
 * The item on whole millimetres, as people read its place: at a slanted wall the nearest ones may lie beyond it, so the
 * next ones count too. While it is moved it stays right at the wall, or it could not go along it.
 */
export function onMillimetres(room: ProjectRoom, item: ProjectItem): ProjectItem {
  const around = (metres: number) => [-0.001, 0, 0.001].map((way) => toMillimetre(metres + way))
  const places = around(item.x).flatMap((x) => around(item.z).map((z) => ({ ...item, x, z })))
  places.sort((one, other) => dist(one, item) - dist(other, item))
  return places.find((place) => itemFitsRoom(room, belowCeiling(room, item, place))) ?? item
}

/** Only an item that was too high before ends at the ceiling: others keep their height, and stop where it is lower. */
const belowCeiling = (room: ProjectRoom, before: ProjectItem, now: ProjectItem) =>
  endingAtCeiling(room, before) === before ? now : endingAtCeiling(room, now)

// ---- Changing ----

/** Takes over what was typed in the item's form; what that has no field for stays. */
export function changedItem(
  room: ProjectRoom,
  item: ProjectItem,
  typed: object,
  newId: NewId,
): Checked<ProjectItem> {
  const wanted = normaliseClientObstacle({ ...item, ...typed }, newId)
  const changed = belowCeiling(room, item, wanted)
  return itemFitsRoom(room, changed) ? { value: changed } : { error: TEXT.outside }
}

const GLASS_FRONTS = 'kitchen-wall-glass'

export const hasGlassFronts = ({ templateId }: ProjectItem) => templateId === GLASS_FRONTS

/** Only upper kitchen cabinets have a choice of fronts; another template of theirs is left alone. */
export function templateWithFronts(item: ProjectItem, isGlass: boolean): string | null {
  if (item.type !== 'kitchen_wall') return item.templateId
  if (isGlass) return GLASS_FRONTS
  return hasGlassFronts(item) ? null : item.templateId
}

// ---- Adding ----

export interface TypedItem {
  type: string
  /** Both empty: the item looks for a place itself. */
  x: string
  z: string
  width: string
  depth: string
  height: string
}

export function newItem(
  room: ProjectRoom,
  typed: TypedItem,
  newId: NewId,
): Checked<{ item: ProjectItem; foundItself: boolean }> {
  if (room.obstacles.length >= PROJECT_LIMITS.obstacles) return { error: TEXT.full }
  const [x, z] = [typed.x.trim(), typed.z.trim()]
  if ((x === '') !== (z === '')) return { error: TEXT.halfAPlace }
  const item = normaliseClientObstacle({ ...typed, x: x || 0, z: z || 0 }, newId)
  const overlaps = overlapTest(room)
  if (x === '') {
    const placed = inFreePlace(room, item, overlaps)
    return placed ? { value: { item: placed, foundItself: true } } : { error: TEXT.noFreePlace }
  }
  if (!itemFitsRoom(room, item)) return { error: TEXT.findsItself(TEXT.outside) }
  if (overlaps(item)) return { error: TEXT.findsItself(TEXT.taken) }
  return { value: { item, foundItself: false } }
}

/** Places the item as near to the middle of the room as can be. */
function inFreePlace(
  room: ProjectRoom,
  item: ProjectItem,
  overlaps: (item: ProjectItem) => boolean,
): ProjectItem | null {
  // One object for all places: a copy for each of thousands would take longer than their checks.
  const moved = { ...item }
  const place = findFreePlace(room.contour, {
    size: item,
    blocks: planItems(room).map(itemCorners),
    fits(spot) {
      Object.assign(moved, spot)
      return itemFitsRoom(room, moved) && !overlaps(moved)
    },
  })
  return place && { ...item, ...place }
}
