// Stands in for the AI that recognises furniture on photos. It looks at them: what is neither wall nor
// floor nor ceiling becomes a row of the list, with the place and the size that the photo's view gives it.

import {
  ANALYSIS_KINDS,
  type AnalysisKind,
  type AnalysisPlan,
  MAX_WALL_ITEMS,
  type PlanWall,
  type WallItemRow,
  wallLeftIsFrom,
} from '../../../src/core/furniture-plan/index.ts'
import { wallFrame } from '../../../src/core/furniture-plan/plan.ts'
import { FURNITURE_COLORS, MOUNTED_TYPES } from '../../../src/core/furniture-shapes/index.ts'
import { toHundredth } from '../../../src/core/numbers.ts'
import { dist, distanceToSegment } from '../../../src/core/room-spec/polygons.ts'
import type { PlanPoint } from '../../../src/core/room-spec/types.ts'
import type { ReferencePhoto } from '../../../src/core/three-d-project/types.ts'
import { channelsOf } from '../demo/vectors.ts'
import { type AnalysedRoom, type RoomView, viewOfPhoto } from './photo-camera.ts'
import { findPatches, gap, type Patch } from './photo-patches.ts'
import { type Foot, footOf, wallHit } from './sight-lines.ts'

interface AnalysedPhoto extends ReferencePhoto {
  bytes: Uint8Array
}

/** A narrower thing at the photo's edge is cut off, and could be anything. */
const NARROWEST_AT_EDGE = 0.12
const SMALLEST_M = 0.25
const FLATTEST_M = 0.12
const LARGEST_M = 5
/** What reaches so near to the ceiling belongs to the room: a column, a beam, a curtain. */
const BELOW_CEILING_M = 0.3
const TABLE_DEPTH_M = 0.7
const AT_THE_WALL_M = 0.45
const SAME_PLACE_M = 0.9
/** Cosine of the angle to the wall up to which one sees how wide its furniture is. */
const FRONTAL = 0.6

/** A piece of furniture as one photo shows it, in metres. */
interface Sight {
  kind: AnalysisKind
  /** Its middle on the plan. */
  place: PlanPoint
  wall: PlanWall
  width: number
  height: number
  elevation: number
  color: Patch['color']
  photo: number
  share: number
  isGuessed: boolean
}

/** The list of an empty room is empty. */
export async function findFurniture(
  photos: readonly AnalysedPhoto[],
  room: AnalysedRoom,
): Promise<WallItemRow[]> {
  const sights: Sight[] = []
  for (const [index, photo] of photos.entries()) {
    const seen = await findPatches(photo.bytes)
    const view = viewOfPhoto(photo, seen, room)
    for (const patch of seen.patches) {
      const sight = sightOf(patch, view, room, index + 1)
      if (sight) sights.push(sight)
    }
  }
  return withoutRepeats(sights)
    .slice(0, MAX_WALL_ITEMS)
    .map((sight, index) => rowOf(sight, `item-${index + 1}`))
}

function sightOf(patch: Patch, view: RoomView, room: AnalysedRoom, photo: number): Sight | null {
  const { left, right, bottom, color, share } = patch
  if ((left === 0 || right === 1) && right - left < NARROWEST_AT_EDGE) return null
  const { plan } = room
  const foot = footOf(view, { x: (left + right) / 2, y: bottom }, plan)
  if (!foot || isOpening(view, patch, foot, plan) || isMeasured(foot.place, room)) return null
  const { width, height } = seenSize(patch, view, foot)
  const { elevation } = foot
  const isFurniture =
    width >= SMALLEST_M &&
    width <= LARGEST_M &&
    height >= FLATTEST_M &&
    elevation + height <= plan.height - BELOW_CEILING_M
  if (!isFurniture) return null
  const kind = kindOf({ width, height, elevation, color })
  const [usualWidth, depth] = ANALYSIS_KINDS[kind].size
  const { x, z } = view.ahead
  // The foot lies below the front of a piece, or, at a wall, below its back.
  const reach = (foot.isAtWall ? -depth : depth) / 2 / (Math.hypot(x, z) || 1)
  const place = { x: foot.place.x + x * reach, z: foot.place.z + z * reach }
  const wall = nearestWall(place, plan)
  if (!wall) return null
  const isFrontal = Math.abs(x * wall.inward.x + z * wall.inward.z) > FRONTAL
  return {
    kind,
    place,
    wall,
    height,
    elevation,
    color,
    photo,
    share,
    width: isFrontal ? width : usualWidth,
    isGuessed: view.isGuessed,
  }
}

function seenSize({ left, right, top }: Patch, view: RoomView, { place, elevation }: Foot) {
  const { position, ahead, widthAhead } = view
  const away = (place.x - position.x) * ahead.x + (place.z - position.z) * ahead.z
  const rise = view.rayAt({ x: (left + right) / 2, y: top }).y
  // One looks down on a table: the upper edge in the photo is its far one.
  const topAway = rise < 0 ? away + TABLE_DEPTH_M : away
  return {
    width: (right - left) * widthAhead * away,
    height: position.y + rise * topAway - elevation,
  }
}

const BESIDE_OPENING_M = 0.25
const BEFORE_THE_WALL_M = 0.7
const LOWEST_OPENING_TOP_M = 1.5
/** Where nobody knows the camera, a door may seem to stand anywhere, but keeps its size. */
const GUESSED_BESIDE_M = 0.6
const GUESSED_TALLER_M = 0.35

/** Doors and windows are known from the plan. */
function isOpening(view: RoomView, patch: Patch, foot: Foot, { openings, ...plan }: AnalysisPlan) {
  const middle = (patch.left + patch.right) / 2
  const hit = wallHit(view, { x: middle, y: (patch.top + patch.bottom) / 2 }, plan)
  const top = wallHit(view, { x: middle, y: patch.top }, plan)
  if (!hit || !top || top.y < LOWEST_OPENING_TOP_M) return false
  const isFlat = foot.isAtWall || dist(foot.place, hit.place) < BEFORE_THE_WALL_M
  const along = hit.along * dist(hit.wall.from, hit.wall.to)
  const beside = view.isGuessed ? GUESSED_BESIDE_M : BESIDE_OPENING_M
  const seenWidth = (patch.right - patch.left) * view.widthAhead * hit.away
  return openings.some(({ wall, from, width, height }) => {
    const isThere =
      wall === hit.wall.label && along > from - beside && along < from + width + beside
    const hasItsSize =
      Math.abs(top.y - height) < GUESSED_TALLER_M && seenWidth < width + GUESSED_BESIDE_M
    return (isFlat && isThere) || (view.isGuessed && foot.elevation === 0 && hasItsSize)
  })
}

/** Columns and the like were measured with the room. */
const isMeasured = (place: PlanPoint, { roomSpec }: AnalysedRoom) =>
  (roomSpec?.obstacles ?? []).some(
    ({ x, z, width, depth }) => dist(place, { x, z }) < Math.max(width, depth),
  )

/** The kind whose usual size and colour are the nearest. */
function kindOf({
  width,
  height,
  elevation,
  color,
}: Pick<Sight, 'width' | 'height' | 'elevation' | 'color'>): AnalysisKind {
  const hangs = elevation > 0
  const kinds = Object.keys(ANALYSIS_KINDS) as AnalysisKind[]
  const unlike = (kind: AnalysisKind) => {
    const { type, size } = ANALYSIS_KINDS[kind]
    const [usualWidth, , usualHeight] = size
    return (
      Math.abs(Math.log(width / usualWidth)) +
      1.5 * Math.abs(Math.log(height / usualHeight)) +
      gap(color, channelsOf(FURNITURE_COLORS[type]) as [number, number, number]) / 100
    )
  }
  return kinds
    .filter((kind) => MOUNTED_TYPES.includes(ANALYSIS_KINDS[kind].type) === hangs)
    .reduce((best, kind) => (unlike(kind) < unlike(best) ? kind : best))
}

/** A row of the list can be tied to a straight wall only. */
const nearestWall = (place: PlanPoint, { walls }: AnalysisPlan): PlanWall | undefined =>
  walls
    .filter(({ arc }) => !arc)
    .sort(
      (one, other) =>
        distanceToSegment(place, one.from, one.to) - distanceToSegment(place, other.from, other.to),
    )[0]

/** Several photos show the same sofa; the one that shows most of it counts. */
function withoutRepeats(sights: readonly Sight[]): Sight[] {
  const kept: Sight[] = []
  for (const sight of [...sights].sort((one, other) => other.share - one.share)) {
    const isKnown = kept.some(
      ({ place, photo, elevation }) =>
        photo !== sight.photo &&
        elevation > 0 === sight.elevation > 0 &&
        dist(place, sight.place) < SAME_PLACE_M,
    )
    if (!isKnown) kept.push(sight)
  }
  return kept
}

const percent = (share: number) => Math.round(Math.min(1, Math.max(0, share)) * 100)

function rowOf(sight: Sight, id: string): WallItemRow {
  const { kind, place, wall, width, height, elevation, color, photo, isGuessed } = sight
  const { u, length } = wallFrame(wall)
  const along = (place.x - wall.from.x) * u.x + (place.z - wall.from.z) * u.z
  const middle = wallLeftIsFrom(wall) ? along / length : 1 - along / length
  const [, depth] = ANALYSIS_KINDS[kind].size
  const distance = distanceToSegment(place, wall.from, wall.to) - depth / 2
  const from = Math.min(percent(middle - width / length / 2), 99)
  return {
    id,
    kind,
    label: ANALYSIS_KINDS[kind].label,
    wall: wall.label,
    from,
    to: Math.max(from + 1, percent(middle + width / length / 2)),
    distance: distance < AT_THE_WALL_M ? 0 : toHundredth(distance),
    width: toHundredth(width),
    depth,
    height: toHundredth(height),
    elevation: toHundredth(elevation),
    color: `#${color.map((value) => Math.round(value).toString(16).padStart(2, '0')).join('')}`,
    orientation: 'along',
    faces: 'room',
    photo,
    confidence: isGuessed ? 'low' : 'medium',
  }
}
