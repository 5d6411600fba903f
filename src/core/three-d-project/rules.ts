// What a project's room says of its ceilings and of the things that stand in it. A room is drawn in the
// project itself, with one height, or measured in an estimate, with levels, cut-outs and fixed things.

import {
  type FurnitureItem,
  furnitureOverlaps,
  type ProjectItem,
} from '../furniture-shapes/index.ts'
import { rounded, toMillimetre } from '../numbers.ts'
import {
  itemCorners,
  itemFitsPolygon,
  type PlanItem,
  rotatedRectanglesOverlap,
} from '../plan-items.ts'
import { affectsCeilingPlan, leavesNoRoomForLamps } from '../room-rules.ts'
import {
  buildRoomSpec,
  ceilingHeightAt,
  ceilingPolygons,
  type PlanPoint,
  type RoomSpec,
  wallPolyline,
} from '../room-spec/index.ts'
import { areaOf, boxOf, dist, polygonEdges } from '../room-spec/polygons.ts'
import {
  type CeilingEdge,
  type CeilingPiece,
  ceilingCutouts,
  ceilingEdges,
  type FixedItem,
  legacyProjectRoom,
  specObstacleItems,
} from '../three-d-room/index.ts'
import type { CurtainNiche, ProjectDesign } from './types.ts'
import { clamp } from './values.ts'

/** The design's members that make a room, and what was measured of it, if anything was. */
export type ProjectRoom = Readonly<
  Pick<ProjectDesign, 'contour' | 'height' | 'openings' | 'obstacles'>
> & { readonly roomSpec?: RoomSpec | undefined }

interface CeilingHeight {
  height: number
  polygons: PlanPoint[][]
}

const SAME_HEIGHT_M = 0.001

/** A drawn room as it would have been measured; undefined: nobody could build it. */
export const roomSpecOf = (room: ProjectRoom): RoomSpec | undefined =>
  room.roomSpec ?? buildRoomSpec(legacyProjectRoom(room).room).spec

// ---- The plan ----

export { areaOf, boxOf as contourBounds }

type Plan = Pick<ProjectRoom, 'contour' | 'roomSpec'>

/** The perimeter as in the estimate: an arc is longer than the sides that it is drawn with. */
export const roomPerimeter = ({ contour, roomSpec }: Plan) =>
  roomSpec?.perimeter ?? polygonEdges(contour).reduce((sum, [a, b]) => sum + dist(a, b), 0)

/** The corners that people count: an arc has none between its ends. */
export const roomCorners = ({ contour, roomSpec }: Plan): readonly PlanPoint[] =>
  roomSpec?.vertices ?? contour

/** The measured wall behind each side of the contour: an arc has several sides. */
export const wallsOfSides = (spec: RoomSpec): string[] =>
  spec.walls.flatMap(({ id, index }) => Array(wallPolyline(spec, index).length - 1).fill(id))

/** For each side of the contour the number of its wall, from 1. */
export function wallNumbers({ contour, roomSpec }: Plan): number[] {
  if (!roomSpec) return contour.map((_corner, index) => index + 1)
  const ids = roomSpec.walls.map(({ id }) => id)
  return wallsOfSides(roomSpec).map((id) => ids.indexOf(id) + 1)
}

/** The first side of the wall whose number was typed; it stands for all sides of that wall. */
export function sideOfWall(plan: Plan, typed: unknown): number {
  const walls = wallNumbers(plan)
  return walls.indexOf(Math.round(clamp(typed, 1, walls.at(-1) ?? 1, 1)))
}

// ---- Ceilings ----

/** The height of the main ceiling. */
export const roomHeight = ({ roomSpec, height }: ProjectRoom) => roomSpec?.height ?? height

/** Over a whole item the lowest ceiling counts. */
export function ceilingAt(
  room: Pick<ProjectRoom, 'height' | 'roomSpec'>,
  place: PlanPoint & Partial<PlanItem>,
): number {
  const { roomSpec } = room
  if (!roomSpec) return room.height
  const { x, z, width, depth, rotationY = 0 } = place
  const corners = width && depth ? itemCorners({ x, z, width, depth, rotationY }) : []
  return Math.min(...[place, ...corners].map((point) => ceilingHeightAt(roomSpec, point)))
}

/** Cutting a measured room into its ceilings takes long, and each change of furniture asks for them. */
const measured = new WeakMap<RoomSpec, { levels: CeilingHeight[]; edges: CeilingEdge[] }>()

function ceilingsOf(spec: RoomSpec) {
  const known = measured.get(spec) ?? { levels: ceilingPolygons(spec), edges: ceilingEdges(spec) }
  measured.set(spec, known)
  return known
}

/** The main ceiling first; a level may have no piece left. */
export const ceilingLevels = (room: ProjectRoom): CeilingHeight[] =>
  room.roomSpec
    ? ceilingsOf(room.roomSpec).levels
    : [{ height: room.height, polygons: [room.contour] }]

/** Where profile, skirting and LED run. */
export const perimeterEdges = (room: ProjectRoom): CeilingEdge[] =>
  room.roomSpec
    ? ceilingsOf(room.roomSpec).edges
    : polygonEdges(room.contour).map(([a, b], index) => ({
        a,
        b,
        height: room.height,
        wallId: `v${index + 1}`,
      }))

/** The pieces of the new ceiling, with holes where a wardrobe goes up through it. */
export function ceilingPieces(room: ProjectRoom): { pieces: CeilingPiece[]; cutArea: number } {
  const inside = planItems(room).filter((item) => itemIsInside(room, item))
  return ceilingCutouts(ceilingLevels(room), inside)
}

/** Square metres of canvas. A measured room has the estimate's own area, its arcs included. */
export function ceilingCoverage(room: ProjectRoom) {
  const fullArea = room.roomSpec?.area ?? areaOf(room.contour)
  const cutArea = room.roomSpec
    ? (room.roomSpec.cutoutArea || 0) + ceilingPieces(room).cutArea
    : room.obstacles
        .filter((item) => cutsCeiling(room, item))
        .reduce((sum, { width, depth }) => sum + width * depth, 0)
  // In metres a difference may lie a hair below the half that the estimate rounds up: both count in millimetres.
  return { fullArea, cutArea, materialArea: rounded(fullArea - cutArea, 6) }
}

// ---- Things in the room ----

/** Things that were measured in the room: they take their place, but nobody moves them. */
export const fixedItems = ({ roomSpec }: ProjectRoom): FixedItem[] => specObstacleItems(roomSpec)

/** The project's own things first, so that an index among them is one here too. */
export const planItems = (room: ProjectRoom) => [...room.obstacles, ...fixedItems(room)]

const itemIsInside = ({ contour }: ProjectRoom, item: PlanItem) => itemFitsPolygon(item, contour)

/** What hangs must also stay below the ceiling. */
export function itemFitsRoom(
  room: ProjectRoom,
  item: PlanItem & Partial<Pick<FurnitureItem, 'height' | 'elevation'>>,
): boolean {
  const { elevation = 0, height = 0 } = item
  return (
    itemIsInside(room, item) &&
    (elevation <= 0 || elevation + height <= ceilingAt(room, item) + SAME_HEIGHT_M)
  )
}

const LEAST_HEIGHT_M = 0.2

/**
 * A wall cupboard that reached a ceiling measured lower since ends there, as long as enough of it is left. The stored
 * one keeps its height, since the ceiling may have been misread.
 */
export function endingAtCeiling(room: ProjectRoom, item: ProjectItem): ProjectItem {
  const { elevation, height } = item
  if (elevation <= 0) return item
  const left = toMillimetre(ceilingAt(room, item) - elevation)
  return left < height && left >= LEAST_HEIGHT_M ? { ...item, height: left } : item
}

/** For many candidates: what stands in the room is looked up once. */
export function overlapTest(room: ProjectRoom, ownIndex = -1): (item: FurnitureItem) => boolean {
  const others = planItems(room)
    .filter((_item, index) => index !== ownIndex)
    .map((item) => ({ item, ceiling: ceilingAt(room, item) }))
  return (candidate) =>
    others.some(
      ({ item, ceiling }) =>
        rotatedRectanglesOverlap(candidate, item) &&
        furnitureOverlaps(candidate, item, ceilingAt(room, candidate), ceiling),
    )
}

/** `ownIndex`: which of the plan's items is the candidate itself. */
export const overlapsOtherItem = (room: ProjectRoom, candidate: FurnitureItem, ownIndex = -1) =>
  overlapTest(room, ownIndex)(candidate)

export const cutsCeiling = (room: ProjectRoom, item: FurnitureItem) =>
  item.type === 'wardrobe' && blocksCeilingLighting(room, item)

/** Whether no lamp can hang where the item stands. */
export const blocksCeilingLighting = (room: ProjectRoom, item: FurnitureItem) =>
  affectsCeilingPlan(item, ceilingAt(room, item)) && itemIsInside(room, item)

/** What new lamps keep away from: the editor and the client's page ask here alike. */
export const tallFurniture = <Item extends FurnitureItem>(
  room: Pick<ProjectRoom, 'height' | 'roomSpec'>,
  items: readonly Item[],
): Item[] => items.filter((item) => leavesNoRoomForLamps(item, ceilingAt(room, item)))

// ---- Doors, windows and the niche ----

export { openingFits, overlapsOpening } from '../three-d-room/index.ts'

/** The sides that a niche runs along; none when its wall has gone. */
export function nicheSides(
  plan: Plan,
  { wallIndex }: CurtainNiche,
): [from: PlanPoint, to: PlanPoint][] {
  const walls = wallNumbers(plan)
  const wall = walls[wallIndex]
  return polygonEdges(plan.contour).filter(
    (_side, index) => wall !== undefined && walls[index] === wall,
  )
}
