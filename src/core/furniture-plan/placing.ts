// Places furniture that an analysis names by plan metres: at its wall beside the doors, a little
// narrower if need be, or free nearby. Pieces are not tested against each other here.

import { clamp, toHundredth, toMillimetre } from '../numbers.ts'
import { itemFitsPolygon, type PlanItem, pointInPolygon } from '../plan-items.ts'
import { boxOf, dist, nearestFirst } from '../room-spec/polygons.ts'
import type { PlanPoint } from '../room-spec/types.ts'
import { cutText, type Fields, fieldsOf, listOf } from '../unknown-values.ts'
import { toDegrees } from '../vectors.ts'
import { ANALYSIS_KINDS, isAnalysisKind } from './kinds.ts'
import { keepsZonesClear, PASSAGE_MIN_FREE_M, type PassageZone, passageZones } from './passages.ts'
import { wallFrame, wallNamed } from './plan.ts'
import type { AnalysisKind, AnalysisPlan, FurnitureProposal, PlacedRow, PlanWall } from './types.ts'
import { numberOf } from './values.ts'

const MAX_LABEL_LENGTH = 60
/** Between a piece's back and its wall. */
export const BEHIND_M = 0.02
const BESIDE_DOOR_M = 0.03
const BESIDE_BALCONY_M = 0.01
/**
 * Added to half the depth to get the starting point of the search when a piece finds no place at
 * its wall.
 */
const OFF_THE_WALL_M = 0.3
const NEARBY_M = 1
/**
 * Three narrowings by 0.85 come to about 0.61 of the width, just above the 0.6 allowed; changing
 * one of these three constants shifts that balance.
 */
const WIDTH_ATTEMPTS = 4
const NARROWER = 0.85
const NARROWEST = 0.6
const SMALLEST_M = 0.3
const GRID_STEP_M = 0.1
/** An outline wider than any room gets a coarser grid, not an endless one. */
const MAX_GRID_LINES = 500
/**
 * Bounds the checks for one piece, as the grid itself may hold up to 500 × 500 points.
 */
const MAX_GRID_TRIES = 2500

type Rectangle = Required<PlanItem>

interface Size {
  width: number
  minWidth: number
  depth: number
  height: number
}

/**
 * The plan together with the state of one call, shared by all its rows.
 */
interface Room extends AnalysisPlan {
  zones: PassageZone[]
  isClear(item: PlanItem): boolean
  /** The room's places, the nearest first. */
  placesNear(target: PlanPoint): PlanPoint[]
}

/** One proposal for each row of a known kind, in their order. */
export function placeAnalysisItems(items: unknown, plan: AnalysisPlan): FurnitureProposal[] {
  // A plan without an outline gets one from the first corners of its walls.
  const polygon = plan.polygon.length > 0 ? plan.polygon : plan.walls.map(({ from }) => from)
  const zones = passageZones(plan)
  // Grows as rows find a place, and `isClear` reads it each time, so the order of rows matters. It
  // counts only towards the free part of a balcony door; overlaps between pieces aren't looked
  // for.
  const accepted: PlanItem[] = []
  let grid: PlanPoint[] | undefined
  const room: Room = {
    ...plan,
    polygon,
    zones,
    isClear: (item) => itemFitsPolygon(item, polygon) && keepsZonesClear(item, accepted, zones),
    placesNear(target) {
      // Built on first need and then kept for all rows. Which points lie inside doesn't depend on
      // the target, so only their order is worked out again for each piece.
      grid ??= interiorCandidates(polygon, target)
      return nearestFirst(grid, target)
    },
  }
  return listOf(items)
    .map(fieldsOf)
    .flatMap((row) => {
      if (!isAnalysisKind(row.kind)) return []
      const size = sizeOf(row, row.kind, plan.height)
      const { rectangle, wall, fits } = findPlace(row, size, room)
      // The unrounded rectangle is kept for later checks; rounding applies only to the proposal. A
      // piece without a place blocks nothing.
      if (fits) accepted.push(rectangle)
      const { confidence, note } = row as Pick<FurnitureProposal, 'confidence' | 'note'>
      return {
        kind: row.kind,
        type: ANALYSIS_KINDS[row.kind].type,
        label: labelOf(row.label) || ANALYSIS_KINDS[row.kind].label,
        confidence,
        note,
        wall,
        placement: 'plan',
        ...roundItem({ ...rectangle, height: size.height }),
        fits,
      }
    })
}

/**
 * An empty result makes the caller fall back on the kind's own label.
 */
const labelOf = (label: unknown) =>
  typeof label === 'string' ? cutText(label.trim(), MAX_LABEL_LENGTH) : ''

function sizeOf(row: Fields, kind: AnalysisKind, roomHeight: number): Size {
  const [width, depth, height] = ANALYSIS_KINDS[kind].size
  // `||` takes the typical width for 0 or NaN, while a negative one passes and is raised to 0.3.
  // Typical sizes are clamped as well: a curtain rail's depth of 0.2 becomes 0.3.
  const wide = clamp(numberOf(row.width) || width, SMALLEST_M, 6)
  return {
    width: wide,
    minWidth: Math.max(SMALLEST_M, NARROWEST * wide),
    depth: clamp(numberOf(row.depth) || depth, SMALLEST_M, 3),
    height: clamp(
      numberOf(row.height) || height,
      SMALLEST_M,
      Math.max(SMALLEST_M, roomHeight - 0.02),
    ),
  }
}

interface Place {
  rectangle: Rectangle
  /**
   * Set only for a piece that stands at its named wall, not for one placed nearby or merely turned
   * along a wall.
   */
  wall: string | null
  fits: boolean
}

/**
 * Tries the named wall first, then the exact point, then the grid around it. A piece that fits
 * nowhere is still returned, at the point asked for, with `fits` false.
 */
function findPlace(row: Fields, size: Size, room: Room): Place {
  const named = wallNamed(row.wall, room.walls)
  // `alignWall` decides only the turn of a free piece; without it the named wall does.
  const aligned = wallNamed(row.alignWall, room.walls) ?? named
  const given = { x: numberOf(row.x), z: numberOf(row.z) }
  // Both coordinates are needed; with one missing, the search starts from the first corner of the
  // outline.
  const isGiven = Number.isFinite(given.x) && Number.isFinite(given.z)
  let start = isGiven ? given : (room.polygon[0] ?? { x: 0, z: 0 })
  let reach = Number.POSITIVE_INFINITY
  // A curved wall has no single direction to stand against, so its pieces go straight to the free
  // search, with no limit on distance.
  if (named && !named.arc) {
    const { from, inward } = named
    const { u } = wallFrame(named)
    const along = numberOf(row.along)
    // Without `along`, the starting point is projected onto the wall. For a wall from (0, 0) along
    // x, the point (4.5, 2) gives 4.5.
    const wanted = Number.isFinite(along)
      ? along
      : (start.x - from.x) * u.x + (start.z - from.z) * u.z
    const rectangle = placeAtWall(named, wanted, size, room)
    if (rectangle) return { rectangle, wall: named.label, fits: true }
    // Goes on just in front of the wanted spot: a sofa 0.9 deep starts 0.45 + 0.3 = 0.75 m off the
    // wall and may move at most 1 m from there.
    start = pointBefore({ from, u, inward }, wanted, size.depth / 2 + OFF_THE_WALL_M)
    reach = NEARBY_M
  }
  const u = aligned && wallFrame(aligned).u
  // Lays the width parallel to the wall, without choosing which side faces it.
  const rotationY = u ? toDegrees(Math.atan2(-u.z, u.x)) : 0
  const { width, depth } = size
  const asked: Rectangle = { ...start, width, depth, rotationY }
  const free = room.isClear(asked) ? asked : placeNearby(asked, reach, room)
  return { rectangle: free ?? asked, wall: null, fits: free !== undefined }
}

/** `along` the wall from its first corner, `away` from it into the room. */
export const pointBefore = (
  { from, u, inward }: Pick<PlanWall, 'from' | 'inward'> & { u: PlanPoint },
  along: number,
  away: number,
): PlanPoint => ({
  x: from.x + u.x * along + inward.x * away,
  z: from.z + u.z * along + inward.z * away,
})

/** Stands a piece with its back to the wall, as near to the wanted place as the doors allow; narrower if need be. */
function placeAtWall(
  wall: PlanWall,
  wanted: number,
  { width: asked, minWidth, depth }: Size,
  { zones, isClear }: Room,
): Rectangle | undefined {
  const { from, inward, label } = wall
  const { u, length } = wallFrame(wall)
  // Turns the back, the piece's own +z, against `inward`. For an inward of (0, 1) that is half a
  // turn.
  const rotationY = toDegrees(Math.atan2(-inward.x, -inward.z))
  const longest = length - 2 * BEHIND_M
  let width = asked
  for (let attempt = 0; attempt < WIDTH_ATTEMPTS; attempt++) {
    width = Math.min(width, longest)
    // On the first attempt this means that the wall is too short even for the narrowest allowed
    // width; later widths don't go below the minimum.
    if (width < minWidth) return undefined
    const half = width / 2 + BEHIND_M
    // The places are clamped to the wall before sorting, so the order follows where the piece
    // would really stand. The wanted place wins whenever it is clear.
    const placed = [wanted, ...placesBesideDoors(zones, label, half)]
      .map((along) => clamp(along, half, length - half))
      .sort((one, other) => Math.abs(one - wanted) - Math.abs(other - wanted))
      .map((along) => ({
        ...pointBefore({ from, u, inward }, along, depth / 2 + BEHIND_M),
        width,
        depth,
        rotationY,
      }))
      .find(isClear)
    if (placed) return placed
    // Every narrower width gets new places, since these depend on half the width.
    width = Math.max(minWidth, width * NARROWER)
  }
  return undefined
}

function placesBesideDoors(zones: readonly PassageZone[], wall: string, half: number): number[] {
  // Only suggestions: the caller clamps them to the wall and tests each one. `half` already holds
  // the small gap. For a door from 2.05 to 2.95 and a half of 0.62 they are 1.4 and 3.6; a balcony
  // adds two places within its width that leave 0.6 m free at one end.
  return zones
    .filter((zone) => zone.wall === wall)
    .flatMap(({ kind, from, to }) => [
      from - half - BESIDE_DOOR_M,
      to + half + BESIDE_DOOR_M,
      ...(kind === 'balcony'
        ? [
            from + PASSAGE_MIN_FREE_M + half + BESIDE_BALCONY_M,
            to - PASSAGE_MIN_FREE_M - half - BESIDE_BALCONY_M,
          ]
        : []),
    ])
}

function placeNearby(asked: Rectangle, reach: number, room: Room): Rectangle | undefined {
  for (const place of room.placesNear(asked).slice(0, MAX_GRID_TRIES)) {
    // Places come nearest first, so once one is too far, all the rest are too.
    if (dist(place, asked) > reach) return undefined
    // Only the position changes; the turn and the full width stay, as pieces are narrowed only at
    // a wall.
    const moved = { ...asked, ...place }
    if (room.isClear(moved)) return moved
  }
  return undefined
}

export function interiorCandidates(polygon: PlanPoint[], target: PlanPoint): PlanPoint[] {
  const { minX, maxX, minZ, maxZ } = boxOf(polygon)
  const rows = gridLines(minZ, maxZ)
  // Every crossing of the grid lines over the bounding box; those outside the outline are dropped
  // next, which matters for rooms that aren't rectangles.
  const points = gridLines(minX, maxX).flatMap((x) => rows.map((z) => ({ x, z })))
  return nearestFirst(
    points.filter((point) => pointInPolygon(point, polygon)),
    target,
  )
}

function gridLines(from: number, to: number): number[] {
  // Up to 50 m the step stays at 0.1 m; a side of 60 m gets 60 / 500 = 0.12 m.
  const step = Math.max(GRID_STEP_M, (to - from) / MAX_GRID_LINES)
  const lines: number[] = []
  // Starting half a step in keeps points off the box's edges: 4 m gives 0.05, 0.15 and so on to
  // 3.95. The limit on the count ends the loop even where a number is so large that adding a step
  // no longer changes it.
  for (let line = from + step / 2; line < to && lines.length < MAX_GRID_LINES; line += step)
    lines.push(line)
  return lines
}

/** A turn is more than −180 and at most 180 degrees. */
export function roundTurn(degrees: number): number {
  const tenths = Math.round(degrees * 10) / 10
  // The second remainder is needed because `%` keeps the sign: −190 gives −10, then 350, then 170.
  const turn = ((((tenths + 180) % 360) + 360) % 360) - 180
  return turn === -180 ? 180 : turn
}

/**
 * Positions are kept to the millimetre, sizes to the centimetre and turns to a tenth of a degree.
 */
export const roundItem = (item: Rectangle & { height: number }) => ({
  x: toMillimetre(item.x),
  z: toMillimetre(item.z),
  width: toHundredth(item.width),
  depth: toHundredth(item.depth),
  height: toHundredth(item.height),
  rotationY: roundTurn(item.rotationY),
})

/** Only rounded numbers are stored, shown and compared. */
export const settled = (row: PlacedRow, reason: string): PlacedRow => ({
  ...row,
  ...roundItem(row),
  fits: reason === '',
  reason,
})

/** A piece's front is its own −z. */
export const turnTowards = (from: PlanPoint, to: PlanPoint) =>
  toDegrees(Math.atan2(from.x - to.x, from.z - to.z))
