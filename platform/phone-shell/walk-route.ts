// Where the simulated phone's guided walk leads: into two corners for the whole room, and to where each wall
// is in sight. The camera stands just as its record tells.

import { projectPoint } from '../../src/core/camera-solve/index.ts'
import { pointInPolygon } from '../../src/core/room-spec/index.ts'
import type { PlanPoint, RoomSpec, SpecVertex } from '../../src/core/room-spec/types.ts'

export const PHOTO_SIZE = { width: 1600, height: 1200 }
const ASPECT = PHOTO_SIZE.width / PHOTO_SIZE.height
/** Degrees: a phone's wide lens, held a little upwards. */
const FOV = 76
const ELEVATION = 5
/** Metres. */
const FROM_CORNER = 0.35
const EYE_HEIGHT = 1.5
const SIGHT_SAMPLES = 40

const TEXT = {
  whole: (from: string, to: string) => `Общий вид ${from}–${to}`,
  wall: (from: string, to: string) => `Стена ${from}–${to}`,
}

export type Waypoint = ReturnType<typeof waypointsOf>[number]

export function waypointsOf({ vertices, height }: RoomSpec) {
  const seen = (from: PlanPoint, to: PlanPoint) => isInSight(from, to, vertices)
  const [first] = vertices
  const opposite = first && farthest(vertices, first, (corner) => seen(first, corner))
  const overviews = [
    [first, opposite],
    [opposite, first],
  ].flatMap(([stand, aim], index) =>
    stand && aim
      ? [
          {
            waypointId: `overview-${index + 1}`,
            waypointType: 'OVERVIEW',
            waypointLabel: TEXT.whole(stand.label, aim.label),
            ...viewFrom(stand, aim, { vertices, height }),
            target: { kind: 'overview', standAtVertexId: stand.id, aimAtVertexId: aim.id },
          },
        ]
      : [],
  )
  const walls = vertices.flatMap((from, index) => {
    const to = vertices[(index + 1) % vertices.length] ?? from
    const middle = { x: (from.x + to.x) / 2, z: (from.z + to.z) / 2 }
    const stand = farthest(vertices, middle, (corner) => corner !== from && seen(corner, middle))
    if (!stand) return []
    return [
      {
        waypointId: `wall-${from.id}`,
        waypointType: 'WALL',
        waypointLabel: TEXT.wall(from.label, to.label),
        ...viewFrom(stand, middle, { vertices, height }),
        target: { kind: 'wall', standAtVertexId: stand.id, wallVertexIds: [from.id, to.id] },
      },
    ]
  })
  return [...overviews, ...walls].map(({ visible, ...waypoint }) => ({
    ...waypoint,
    target: { ...waypoint.target, expectedVisibleVertexIds: visible },
  }))
}

function farthest(
  vertices: readonly SpecVertex[],
  from: PlanPoint,
  mayStand: (corner: SpecVertex) => boolean,
): SpecVertex | undefined {
  const away = ({ x, z }: PlanPoint) => Math.hypot(x - from.x, z - from.z)
  return vertices.filter(mayStand).toSorted((one, other) => away(other) - away(one))[0]
}

function isInSight(from: PlanPoint, to: PlanPoint, outline: readonly PlanPoint[]): boolean {
  return Array.from({ length: SIGHT_SAMPLES - 1 }, (_, index) => {
    const share = (index + 1) / SIGHT_SAMPLES
    return { x: from.x + (to.x - from.x) * share, z: from.z + (to.z - from.z) * share }
  }).every((place) => pointInPolygon(place, [...outline]))
}

/** A step out of the corner, towards what is photographed. */
function viewFrom(
  stand: PlanPoint,
  aim: PlanPoint,
  { vertices, height }: Pick<RoomSpec, 'vertices' | 'height'>,
) {
  const distance = Math.hypot(aim.x - stand.x, aim.z - stand.z)
  const step = FROM_CORNER / distance
  const [x, z] = [stand.x + (aim.x - stand.x) * step, stand.z + (aim.z - stand.z) * step]
  const rise = (distance - FROM_CORNER) * Math.tan((ELEVATION * Math.PI) / 180)
  const position = { x, y: EYE_HEIGHT, z }
  const view = {
    position,
    forward: { x: aim.x - x, y: rise, z: aim.z - z },
    fov: FOV,
    aspect: ASPECT,
  }
  const isShown = (corner: PlanPoint) => {
    const place = projectPoint(view, { x: corner.x, y: height, z: corner.z })
    const isInPhoto = place.visible && Math.abs(place.x) < 1 && Math.abs(place.y) < 1
    return isInPhoto && isInSight({ x, z }, corner, vertices)
  }
  return {
    /** Metres, y up. */
    position: [x, EYE_HEIGHT, z] as const,
    lookAt: [aim.x, EYE_HEIGHT + rise, aim.z] as const,
    camera: { ...PHOTO_SIZE, fovYDeg: FOV, elevationDeg: ELEVATION, rollDeg: 0 },
    visible: vertices.filter(isShown).map(({ id }) => id),
  }
}
