// Whether a model of the catalogue may stand, hang or be fixed where somebody puts it. The plan rules
// of furniture come along, so that whoever asks about places asks here.

import type { CatalogModel, Point3 } from './catalog-model/types.ts'
import type { CatalogPlacement, RoomPlacementContext } from './design-commands/types.ts'
import { describeFurniture } from './furniture-shapes/shape.ts'
import type { FurnitureItem } from './furniture-shapes/types.ts'
import { itemCorners, type PlanItem, rotatedRectanglesOverlap, turned } from './plan-items.ts'
import { dist, distanceToSegment, lerp } from './room-spec/polygons.ts'
import type { PlanPoint, SpecObstacle, SpecOpening } from './room-spec/types.ts'
import { toDegrees } from './vectors.ts'

export * from './plan-items.ts'

/**
 * An upright box with a turned footprint: `rotationY` turns the rectangle only, while both heights
 * are in the room's own coordinates.
 */
export interface PlacementBox extends Required<PlanItem> {
  /** Above the floor. */
  bottom: number
  top: number
}

type Model = Pick<CatalogModel, 'bounds' | 'mount'>
type Room = Pick<
  RoomPlacementContext,
  | 'footprintInside'
  | 'lowestCeilingOver'
  | 'ceilingAt'
  | 'placementWalls'
  | 'spec'
  | 'sceneObstacles'
>
interface Span {
  bottom: number
  top: number
}

/**
 * Slack for rounding: things may touch or sink into each other by 2 mm and still pass.
 */
const TOLERANCE_M = 0.002
/**
 * Cosine between a model's mount direction and the wall's inward normal; with unit vectors, about
 * 2.5 degrees of slant are still allowed.
 */
const INTO_THE_WALL = -0.999
/** Nothing stands closer to a door or window. */
const FREE_BEFORE_OPENING_M = 0.1
/** Furniture ends this far under the canvas. */
const UNDER_CANVAS_M = 0.004

/**
 * The model's mount point, not its middle, lands on `position`, so the box's centre has to be
 * worked out from the offset between them. Throws where the model has no bounds.
 */
export function placementBox(
  { position, rotationY, scale }: CatalogPlacement,
  { bounds, mount }: Model,
): PlacementBox {
  if (!bounds) throw new Error('A model without bounds can’t be placed')
  const { min, max } = bounds
  const anchor: Point3 = mount.point
  // Scaled first, then turned, because the scale belongs to the model's own axes. With x from 0 to
  // 1, the anchor at 0 and a turn of 90 degrees, the offset of 0.5 along x becomes -0.5 along z.
  const centre = turned(
    {
      x: ((min.x + max.x) / 2 - anchor.x) * scale.x,
      z: ((min.z + max.z) / 2 - anchor.z) * scale.z,
    },
    rotationY,
  )
  return {
    x: position.x + centre.x,
    z: position.z + centre.z,
    width: (max.x - min.x) * scale.x,
    depth: (max.z - min.z) * scale.z,
    rotationY,
    bottom: position.y + (min.y - anchor.y) * scale.y,
    top: position.y + (max.y - anchor.y) * scale.y,
  }
}

/** `drop`: from the existing ceiling down to the new canvas. */
export function placementFitsRoom(
  placement: CatalogPlacement,
  model: Model,
  room: Room,
  drop: number,
): boolean {
  const box = placementBox(placement, model)
  const corners = itemCorners(box)
  // All conditions must hold. The ceiling is taken at its lowest over the whole footprint, so a
  // box under a slope is measured against the low side.
  return (
    room.footprintInside(corners) &&
    box.bottom >= -TOLERANCE_M &&
    box.top <= room.lowestCeilingOver(corners) - drop + TOLERANCE_M &&
    isMounted(placement, model, room, drop) &&
    !room.spec.openings.some((opening) => blocksOpening(box, opening, room)) &&
    !room.spec.obstacles.some((obstacle) => hitsObstacle(box, obstacle)) &&
    !room.sceneObstacles.some((item) => hitsFurniture(box, item, room, drop))
  )
}

function isMounted(
  { position, rotationY }: CatalogPlacement,
  { mount }: Model,
  room: Room,
  drop: number,
): boolean {
  // Compares the mount point, not the bottom of the box, with the floor.
  if (mount.type === 'floor') return Math.abs(position.y) <= TOLERANCE_M
  if (mount.type === 'ceiling')
    return Math.abs(position.y - (room.ceilingAt(position) - drop)) <= TOLERANCE_M
  const direction = turned(mount.direction, rotationY)
  // Curved walls never count. Only the plan distance is compared here; the height of a wall model
  // is limited by the floor and ceiling checks of `placementFitsRoom`.
  return room.placementWalls.some(
    ({ arc, inward, segments }) =>
      !arc &&
      segments.some(({ a, b }) => distanceToSegment(position, a, b) <= TOLERANCE_M) &&
      direction.x * inward.x + direction.z * inward.z < INTO_THE_WALL,
  )
}

function blocksOpening(
  box: PlacementBox,
  { wallId, offset, width, sill, height }: SpecOpening,
  { placementWalls }: Room,
): boolean {
  // What ends below the sill or begins above the opening leaves it free: with a sill at 0.9, a box
  // 0.85 high may stand under the window.
  if (box.top <= sill + TOLERANCE_M || box.bottom >= sill + height - TOLERANCE_M) return false
  const wall = placementWalls.find(({ id }) => id === wallId)
  // `offset` runs along the whole wall, so an opening may span several segments, each with its own
  // strip. With segments of 2 and 3 m, an offset of 1.5 and a width of 1, the strips cover 1.5 to
  // 2 on the first and 0 to 0.5 on the second.
  let walked = 0
  for (const { a, b } of wall?.segments ?? []) {
    const length = dist(a, b)
    const from = Math.max(0, offset - walked)
    const to = Math.min(length, offset + width - walked)
    walked += length
    // Also skips a segment of no length, by which the next line would divide.
    if (!wall || to <= from) continue
    const middle = lerp(a, b, (from + to) / 2 / length)
    // Moved inwards by half its depth, the strip reaches from the wall into the room. Its angle is
    // negated because `turned` leads the x axis towards negative z.
    const strip: PlanItem = {
      x: middle.x + (wall.inward.x * FREE_BEFORE_OPENING_M) / 2,
      z: middle.z + (wall.inward.z * FREE_BEFORE_OPENING_M) / 2,
      width: to - from,
      depth: FREE_BEFORE_OPENING_M,
      rotationY: -toDegrees(Math.atan2(b.z - a.z, b.x - a.x)),
    }
    if (rotatedRectanglesOverlap(box, strip)) return true
  }
  return false
}

const collides = (box: PlacementBox, item: PlanItem, { bottom, top }: Span) =>
  box.top > bottom + TOLERANCE_M &&
  box.bottom < top - TOLERANCE_M &&
  rotatedRectanglesOverlap(box, item)

function hitsObstacle(box: PlacementBox, obstacle: SpecObstacle): boolean {
  const { attach, ceiling, height } = obstacle
  // An obstacle on the ceiling hangs down by its height; any other stands on the floor.
  const span =
    attach === 'ceiling' ? { bottom: ceiling - height, top: ceiling } : { bottom: 0, top: height }
  return collides(box, { ...obstacle, rotationY: -obstacle.rotation }, span)
}

function hitsFurniture(box: PlacementBox, item: FurnitureItem, room: Room, drop: number): boolean {
  // The plan first: shaping a piece and asking for the ceiling over it cost far more.
  if (!rotatedRectanglesOverlap(box, item)) return false
  // Measured over the piece itself, not over the box, since its shape may depend on the ceiling
  // above it.
  const ceiling = room.lowestCeilingOver(itemCorners(item)) - drop - UNDER_CANVAS_M
  const parts = describeFurniture(item, { ceiling })
  if (!parts.length) return false
  // `at` is the middle of a part, so half its size is taken off or added. The span begins at the
  // lowest part, which leaves the space under a hanging piece free.
  const bottom = Math.min(...parts.map(({ at, size }) => at[1] - size[1] / 2))
  const top = Math.max(...parts.map(({ at, size }) => at[1] + size[1] / 2))
  return collides(box, item, { bottom, top })
}

/** A wall model comes to the nearest straight wall, its back to it; whether it fits there is another question. */
export function snapWallPlacement(
  placement: CatalogPlacement,
  { mount }: Model,
  { placementWalls }: Pick<Room, 'placementWalls'>,
): CatalogPlacement {
  if (mount.type !== 'wall') return placement
  let nearest: { point: PlanPoint; inward: PlanPoint; away: number } | null = null
  for (const { arc, inward, segments } of placementWalls) {
    if (arc) continue
    for (const { a, b } of segments) {
      const length = dist(a, b)
      if (!length) continue
      const { x, z } = placement.position
      // Share of the way from `a` to `b`, clamped below: on a wall from x = 0 to 4, a model at x =
      // 5 gives 1.25 and comes to the end at 4.
      const along = ((x - a.x) * (b.x - a.x) + (z - a.z) * (b.z - a.z)) / length ** 2
      const point = lerp(a, b, Math.max(0, Math.min(1, along)))
      const away = dist(placement.position, point)
      // At equal distances the earlier wall stays.
      if (!nearest || away < nearest.away) nearest = { point, inward, away }
    }
  }
  if (!nearest) return placement
  const { point, inward } = nearest
  // Turning by `rotationY` lowers the angle that `atan2` gives, so the turn is the direction's own
  // angle less that of the way into the wall.
  const turn = toDegrees(
    Math.atan2(mount.direction.z, mount.direction.x) - Math.atan2(-inward.z, -inward.x),
  )
  // The height is kept. The turn is brought into the range from -180 to below 180, so 270 becomes
  // -90; adding 540 keeps the remainder from being negative.
  return {
    ...placement,
    position: { ...placement.position, x: point.x, z: point.z },
    rotationY: ((turn + 540) % 360) - 180,
  }
}
