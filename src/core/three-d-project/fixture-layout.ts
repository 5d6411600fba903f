// Where a room's lamps hang: spread over the ceiling, away from walls, cut-outs and whatever reaches up to
// it, and as many as were chosen.

import { designRoom } from '../design-commands/context.ts'
import { layoutItems } from '../design-commands/layout.ts'
import { FURNITURE_CLEARANCE_M, LIMITS } from '../design-commands/tables.ts'
import type { RoomPlacementContext } from '../design-commands/types.ts'
import { ownSpots } from '../design-commands/variants.ts'
import { lightLineFootprint, pointInOrNearItem, pointInPolygon } from '../plan-items.ts'
import type { PlanPoint } from '../room-spec/index.ts'
import {
  centreOf,
  dist,
  distanceToBoundary,
  distanceToSegment,
  gridOver,
} from '../room-spec/polygons.ts'
import { lampKind } from './lamp-kinds.ts'
import {
  blocksCeilingLighting,
  contourBounds,
  nicheSides,
  type ProjectRoom,
  planItems,
  roomSpecOf,
  tallFurniture,
} from './rules.ts'
import type { ProjectDesign } from './types.ts'
import { normaliseFixturePositions } from './values.ts'

const CLEARANCE_M = 0.35
const BETWEEN_LAMPS_M = 0.55
const CELLS = 18
const DECIMAL_ERROR = 0.000001
/** Places are kept to the centimetre: one that was just far enough may be a little nearer afterwards. */
const ROUNDING_M = 0.01
/** How far from furniture a place must be before it is rounded to the centimetre. */
const NEW_PLACE_M = FURNITURE_CLEARANCE_M + ROUNDING_M
/** How far lamps hang from a step of the ceiling; the edge of a niche is one, too. */
const BESIDE_STEP_M = LIMITS.stepClearance - ROUNDING_M

/** Where light lines or the niche are not given, they are in no lamp's way. */
type LitRoom = ProjectRoom & Partial<Pick<ProjectDesign, 'lightLines' | 'curtainNiche'>>

interface LayoutWish {
  /** What the project has kept; used as long as nothing stands in its way. */
  kept: readonly PlanPoint[]
  count: number
  /** Of the lamp that was chosen. */
  category?: string | undefined
}

type PlaceTest = (point: PlanPoint) => boolean

/** The lamps' places as the employee sees them, and as they are saved. */
export function fixturePositionsFor(room: LitRoom, wish: LayoutWish): PlanPoint[] {
  const { kept, count, category } = wish
  if (lampKind(category).isAlone) return centralPosition(room, kept)
  if (count === 0) return []
  if (areUsable(room, kept, count)) return [...kept]
  const places = spreadPositions(room, count, newPlaceTest(room))
  return places.length > 0 ? places : clientPlaces(room, count)
}

/**
 * Places for lamps that come under another ceiling: if one was kept where a new layout would never hang it, all are
 * laid out anew.
 */
export function checkedPositionsFor(room: LitRoom, wish: LayoutWish): PlanPoint[] {
  const isSound = wish.kept.every(ceilingTest(room))
  return fixturePositionsFor(room, isSound ? wish : { ...wish, kept: [] })
}

/**
 * Whether furniture has come to stand under lamps, or close beside them, that it left free before. Those that hung
 * above a piece already are the employee's own business.
 */
export const isNewInTheWay = (before: LitRoom, after: LitRoom, lamps: readonly PlanPoint[]) =>
  [0, FURNITURE_CLEARANCE_M].some((clearance) => {
    const [wasFree, isFree] = [furnitureTest(before, clearance), furnitureTest(after, clearance)]
    return lamps.some((lamp) => wasFree(lamp) && !isFree(lamp))
  })

/** Where a project's lamps hang, as it keeps them: the editor and the service ask here alike. */
export function lampPlaces(
  design: ProjectDesign & ProjectRoom,
  category: LayoutWish['category'],
  layOut = fixturePositionsFor,
): PlanPoint[] {
  const { fixturePositions: kept, spots: count } = design
  return normaliseFixturePositions(layOut(design, { kept, count, category }))
}

/** Whether a published room has the spots where the project has them; else it lays them out by itself. */
export function keepsPlacesForClient(design: ProjectDesign & ProjectRoom): boolean {
  const client = clientRoom(design)
  return !client || ownSpots(design, furnishedRoom(client, design.obstacles)) !== null
}

// ---- What is in the way ----

/** Cut-outs and things at the ceiling are looked up once for all places. */
function placeTest(room: ProjectRoom, clearance = CLEARANCE_M): PlaceTest {
  const cutouts = (room.roomSpec?.cutouts ?? []).map(({ polygon }) => polygon)
  const blocking = planItems(room).filter((item) => blocksCeilingLighting(room, item))
  return (point) =>
    pointInPolygon(point, room.contour) &&
    distanceToBoundary(point, room.contour) >= clearance &&
    !cutouts.some(
      (polygon) =>
        pointInPolygon(point, polygon) ||
        distanceToBoundary(point, polygon) <= clearance + DECIMAL_ERROR,
    ) &&
    !blocking.some((item) => pointInOrNearItem(point, item, clearance))
}

/**
 * The client's page refuses a lamp on a step of the ceiling or above a tall cupboard. It knows neither the
 * niche nor the project's own lines and wardrobes, where no lamp can hang either.
 */
function ceilingTest(room: LitRoom): PlaceTest {
  const { lightLines = [], curtainNiche } = room
  const lines = lightLines.map((line) => lightLineFootprint(line))
  const niche = curtainNiche ? nicheSides(room, curtainNiche) : []
  const fromWall = (curtainNiche?.depth ?? 0) + BESIDE_STEP_M
  const client = clientRoom(room)
  const isBesideFurniture = furnitureTest(room)
  return (point) =>
    (!client || client.fits(point)) &&
    !niche.some(([a, b]) => distanceToSegment(point, a, b) < fromWall) &&
    !lines.some((line) => pointInOrNearItem(point, line, BESIDE_STEP_M)) &&
    isBesideFurniture(point)
}

function furnitureTest(room: ProjectRoom, clearance = FURNITURE_CLEARANCE_M): PlaceTest {
  const tall = tallFurniture(room, room.obstacles)
  return (point) => !tall.some((item) => pointInOrNearItem(point, item, clearance - DECIMAL_ERROR))
}

/** Clients' rooms, made once for each height: a measured room and a drawn contour are new values when they change. */
const clientRooms = new WeakMap<object, { height: number; client: RoomPlacementContext | null }>()

function clientRoom(room: ProjectRoom): RoomPlacementContext | null {
  const { height } = room
  const key = room.roomSpec ?? room.contour
  const known = clientRooms.get(key)
  if (known?.height === height) return known.client
  const spec = roomSpecOf(room)
  const client = spec ? designRoom(spec) : null
  clientRooms.set(key, { height, client })
  return client
}

const furnishedRooms = new WeakMap<object, RoomPlacementContext>()

function furnishedRoom(client: RoomPlacementContext, obstacles: ProjectRoom['obstacles']) {
  const known = furnishedRooms.get(obstacles)
  if (known?.spec === client.spec) return known
  const room = { ...client, sceneObstacles: [...obstacles] }
  furnishedRooms.set(obstacles, room)
  return room
}

/**
 * The layout of the client's page comes nearer to the walls: a room too narrow for any other may have places by it.
 * Beside lines of light that page shows no spots.
 */
function clientPlaces(room: LitRoom, spotCount: number): PlanPoint[] {
  const client = clientRoom(room)
  if (!client || room.lightLines?.length) return []
  const isBesideFurniture = furnitureTest(room, NEW_PLACE_M)
  const fits: PlaceTest = (point) => client.fits(point) && isBesideFurniture(point)
  return normaliseFixturePositions(layoutItems('spots', { ...client, fits }, { spotCount }))
}

// ---- Kept places ----

function areUsable(room: ProjectRoom, kept: readonly PlanPoint[], count: number): boolean {
  const areApart = kept.every((point, index) =>
    kept.slice(index + 1).every((other) => dist(point, other) >= BETWEEN_LAMPS_M - ROUNDING_M),
  )
  return (
    kept.length > 0 &&
    areApart &&
    kept.every(placeTest(room, CLEARANCE_M - ROUNDING_M)) &&
    (kept.length === count || (kept.length < count && isFull(room, kept)))
  )
}

/** Whether fewer lamps hang than were wished because there is no place for another one. */
const isFull = (room: ProjectRoom, lamps: readonly PlanPoint[]) =>
  !usableCells(room, placeTest(room)).some((cell) =>
    lamps.every((lamp) => dist(cell, lamp) >= BETWEEN_LAMPS_M + ROUNDING_M),
  )

// ---- New places ----

const middleOf = ({ contour }: ProjectRoom) => centreOf(contourBounds(contour))

const toStored = (point: PlanPoint) => normaliseFixturePositions([point])[0] ?? point

/** Where a new lamp may hang: the place is judged as it will be kept. */
function newPlaceTest(room: LitRoom): PlaceTest {
  const isFree = placeTest(room)
  const isSound = ceilingTest(room)
  return (point) => isFree(point) && isSound(toStored(point))
}

/** The usable places of a grid, in its order: among equally good ones the first counts. */
const usableCells = ({ contour }: ProjectRoom, isUsable: PlaceTest): PlanPoint[] =>
  gridOver(contourBounds(contour), CELLS).filter(isUsable)

/** The first lamp hangs as far from the middle as can be, each next one as far from all others. */
function spreadPositions(room: LitRoom, count: number, isUsable: PlaceTest): PlanPoint[] {
  const chosen: PlanPoint[] = []
  let cells = usableCells(room, isUsable)
  while (chosen.length < count && cells.length > 0) {
    const others = chosen.length > 0 ? chosen : [middleOf(room)]
    const next = bestOf(cells, (cell) => Math.min(...others.map((other) => dist(cell, other))))
    chosen.push(next)
    cells = cells.filter((cell) => dist(cell, next) >= BETWEEN_LAMPS_M)
  }
  return normaliseFixturePositions(chosen)
}

/** A project keeps its chandelier in the middle of the ceiling, though a new one would not hang beside a step there. */
function centralPosition(room: LitRoom, kept: readonly PlanPoint[]): PlanPoint[] {
  const [place] = kept
  const [middle] = centralCell(room, placeTest(room))
  const isKept = place && middle && dist(place, middle) < ROUNDING_M
  return isKept ? [place] : centralCell(room, newPlaceTest(room))
}

function centralCell(room: ProjectRoom, isUsable: PlaceTest): PlanPoint[] {
  const middle = middleOf(room)
  if (isUsable(middle)) return [middle]
  const cells = usableCells(room, isUsable)
  return cells.length > 0 ? [bestOf(cells, (cell) => -dist(cell, middle))] : []
}

/** Corners of a room are equally good but for the last digit: the first of them counts. */
function bestOf(cells: readonly PlanPoint[], score: (cell: PlanPoint) => number): PlanPoint {
  const scored = cells.map((cell) => ({ cell, score: score(cell) }))
  return scored.reduce((best, next) => (next.score > best.score + DECIMAL_ERROR ? next : best)).cell
}
