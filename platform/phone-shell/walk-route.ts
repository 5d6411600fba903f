// Where the simulated phone's guided walk leads: into two corners for the whole room, and to where each wall
// is in sight. The camera stands just as its record tells.

import { projectPoint } from '../../src/core/camera-solve/index.ts'
import { pointInPolygon } from '../../src/core/room-spec/index.ts'
import { dist } from '../../src/core/room-spec/polygons.ts'
import type { PlanPoint, RoomSpec, SpecVertex } from '../../src/core/room-spec/types.ts'

export const PHOTO_SIZE = { width: 1600, height: 1200 }
const ASPECT = PHOTO_SIZE.width / PHOTO_SIZE.height
/** Degrees: a phone's wide lens, held a little upwards. */
const FOV = 76
const ELEVATION = 5
/** Metres. */
const FROM_CORNER = 0.35
const EYE_HEIGHT = 1.5
/**
 * Steps along a line of sight; with both ends left out, 39 points are tested.
 */
const SIGHT_SAMPLES = 40

const TEXT = {
  whole: (from: string, to: string) => `Общий вид ${from}–${to}`,
  wall: (from: string, to: string) => `Стена ${from}–${to}`,
}

interface Shot {
  waypointId: string
  waypointType: 'OVERVIEW' | 'WALL'
  waypointLabel: string
  stand: SpecVertex
  aim: SpecVertex
  /** In the middle of the photo. */
  middle: PlanPoint
  /**
   * Set for wall views only; overviews leave the key out of their target altogether.
   */
  wallVertexIds?: string[]
}

export type Waypoint = ReturnType<typeof waypointOf>

export const waypointsOf = (spec: RoomSpec): Waypoint[] =>
  [...overviews(spec.vertices), ...wallViews(spec.vertices)].map((shot) => waypointOf(shot, spec))

/**
 * The first corner and the farthest one it sees make a pair, walked in both directions. The first
 * corner is itself among the candidates, but at distance 0 it sorts last. Without any candidate in
 * sight there are no overviews.
 */
function overviews(vertices: readonly SpecVertex[]): Shot[] {
  const [first] = vertices
  const opposite = first && farthest(vertices, first, vertices)
  if (!opposite) return []
  return [[first, opposite] as const, [opposite, first] as const].map(([stand, aim], index) => ({
    waypointId: `overview-${index + 1}`,
    waypointType: 'OVERVIEW',
    waypointLabel: TEXT.whole(stand.label, aim.label),
    stand,
    aim,
    middle: aim,
  }))
}

/**
 * Looks at the middle of each wall from the farthest corner that sees it. In a room of 4.2 by 3,
 * the wall from (0, 0) to (4.2, 0) has its middle at (2.1, 0); both opposite corners are 3.66
 * away, and the stable sort keeps the first in plan order, (4.2, 3). From there (0, 0) is the
 * farther end and becomes the aim.
 */
function wallViews(vertices: readonly SpecVertex[]): Shot[] {
  return vertices.flatMap((from, index) => {
    // The remainder closes the outline: the last corner's wall ends at the first corner.
    const to = vertices[(index + 1) % vertices.length] ?? from
    const middle = { x: (from.x + to.x) / 2, z: (from.z + to.z) / 2 }
    // The wall's own ends are left out, since from there it would be seen edge-on.
    const others = vertices.filter((corner) => corner !== from && corner !== to)
    const stand = farthest(others, middle, vertices)
    if (!stand) return []
    // Both ends come into the photo, the farther one nearer to its middle.
    const aim = dist(stand, from) > dist(stand, to) ? from : to
    const waypointLabel = TEXT.wall(from.label, to.label)
    const wallVertexIds = [from.id, to.id]
    return [
      {
        waypointId: `wall-${from.id}`,
        waypointType: 'WALL',
        waypointLabel,
        stand,
        aim,
        middle,
        wallVertexIds,
      },
    ]
  })
}

/** Only corners from which the place can be seen count. */
const farthest = (
  corners: readonly SpecVertex[],
  place: PlanPoint,
  outline: readonly PlanPoint[],
) =>
  corners
    .filter((corner) => isInSight(corner, place, outline))
    .toSorted((one, other) => dist(other, place) - dist(one, place))[0]

/**
 * Samples the straight line at 1/40 to 39/40 of its length and wants each point inside the
 * outline. The ends are skipped because corners lie on the outline itself.
 */
function isInSight(from: PlanPoint, to: PlanPoint, outline: readonly PlanPoint[]): boolean {
  return Array.from({ length: SIGHT_SAMPLES - 1 }, (_, index) => {
    const share = (index + 1) / SIGHT_SAMPLES
    return { x: from.x + (to.x - from.x) * share, z: from.z + (to.z - from.z) * share }
  }).every((place) => pointInPolygon(place, [...outline]))
}

/** The camera is held a step out of the corner. */
function waypointOf(
  { stand, aim, middle, wallVertexIds, ...names }: Shot,
  { vertices, height }: RoomSpec,
) {
  // Dividing by this length makes the step 0.35 long in any direction: from (4.2, 3) towards (2.1,
  // 0) it leads to about (4.0, 2.71).
  const away = dist(stand, middle)
  const [x, z] = [
    stand.x + ((middle.x - stand.x) * FROM_CORNER) / away,
    stand.z + ((middle.z - stand.z) * FROM_CORNER) / away,
  ]
  // The height gained over the remaining way keeps the tilt at 5 degrees whatever the distance:
  // 3.31 × tan 5° is about 0.29, so the camera looks at a height of 1.79.
  const rise = (away - FROM_CORNER) * Math.tan((ELEVATION * Math.PI) / 180)
  const forward = { x: middle.x - x, y: rise, z: middle.z - z }
  const view = { position: { x, y: EYE_HEIGHT, z }, forward, fov: FOV, aspect: ASPECT }
  // A corner counts when its ceiling end falls within the frame, whose edges are at -1 and 1, and
  // no wall stands between. Sight is measured from the camera, not from the corner it stands in.
  const isShown = (corner: PlanPoint) => {
    const place = projectPoint(view, { x: corner.x, y: height, z: corner.z })
    const isInPhoto = place.visible && Math.abs(place.x) < 1 && Math.abs(place.y) < 1
    return isInPhoto && isInSight({ x, z }, corner, vertices)
  }
  return {
    ...names,
    /** Metres, y up. */
    position: [x, EYE_HEIGHT, z] as const,
    lookAt: [middle.x, EYE_HEIGHT + rise, middle.z] as const,
    camera: { ...PHOTO_SIZE, fovYDeg: FOV, elevationDeg: ELEVATION, rollDeg: 0 },
    target: {
      kind: names.waypointType.toLowerCase(),
      standAtVertexId: stand.id,
      aimAtVertexId: aim.id,
      expectedVisibleVertexIds: vertices.filter(isShown).map(({ id }) => id),
      ...(wallVertexIds && { wallVertexIds }),
    },
  }
}
