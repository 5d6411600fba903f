// The walls of the open project as the scene draws them: measured in an estimate, drawn in the project, or
// not yet a room at all while somebody still moves its corners.

import type { PlanPoint, RoomSpec } from '../../../core/room-spec/index.ts'
import { dist, lerp, polygonEdges } from '../../../core/room-spec/polygons.ts'
import {
  openingFits,
  overlapsOpening,
  type ProjectRoom,
  roomSpecOf,
} from '../../../core/three-d-project/index.ts'
import type { ProjectOpening, StraightWall } from '../../../core/three-d-room/index.ts'
import {
  describeRoomScene,
  type RoomScene,
  type WallFace,
} from '../../../scene/room-scene/index.ts'

export interface RoomShape {
  /** Null while the contour can't be a room: it may cross itself. */
  spec: RoomSpec | null
  description: RoomScene
  walls: StraightWall[]
  openings: ShownOpening[]
}

/** A door or window on its wall. */
export interface ShownOpening extends Pick<ProjectOpening, 'id' | 'width' | 'height' | 'sill'> {
  isDoor: boolean
  wall: StraightWall
  /** From the wall's start to the middle of the opening. */
  offset: number
}

/** A narrower piece of wall is no more than rounding. */
const THINNEST_M = 0.01
const SHORTEST_WALL_M = 0.001

export function shapeOf(room: ProjectRoom): RoomShape {
  const spec = roomSpecOf(room)
  return spec ? measuredShape(spec) : drawnShape(room)
}

function measuredShape(spec: RoomSpec): RoomShape {
  const walls = spec.walls.flatMap(({ id, index }): StraightWall[] => {
    const [a, b] = [spec.vertices[index], spec.vertices[(index + 1) % spec.vertices.length]]
    return a && b ? [{ id, a, b }] : []
  })
  const openings = spec.openings.flatMap((opening): ShownOpening[] => {
    const { id, type, wallId, offset, width, height, sill } = opening
    const wall = walls.find((one) => one.id === wallId)
    const middle = offset + width / 2
    return wall ? [{ id, width, height, sill, isDoor: type === 'door', wall, offset: middle }] : []
  })
  return { spec, description: describeRoomScene(spec), walls, openings }
}

function drawnShape(room: ProjectRoom): RoomShape {
  const walls = polygonEdges(room.contour).map(([a, b], index) => ({ id: `v${index + 1}`, a, b }))
  const openings = standingOpenings(room, walls)
  return {
    spec: null,
    walls,
    openings,
    description: {
      schemaVersion: 1,
      fingerprint: null,
      floor: { layer: 'architecture', tag: 'floor', id: 'floor', y: 0, polygon: [...room.contour] },
      wallFaces: walls.flatMap((wall) => facesOf(wall, openings, room.height)),
      ceilings: [],
      steps: [],
      openings: [],
      obstacles: [],
    },
  }
}

/** The openings that are drawn: of two that overlap, the first along its wall. */
function standingOpenings(room: ProjectRoom, walls: readonly StraightWall[]): ShownOpening[] {
  const accepted: ProjectOpening[] = []
  for (const opening of room.openings.toSorted((one, other) => one.offset - other.offset))
    if (openingFits(opening, room) && !overlapsOpening(opening, accepted)) accepted.push(opening)
  return accepted.flatMap(({ wallIndex, type, ...opening }) => {
    const wall = walls[wallIndex]
    return wall ? [{ ...opening, isDoor: type === 'door', wall }] : []
  })
}

function facesOf(
  wall: StraightWall,
  openings: readonly ShownOpening[],
  height: number,
): WallFace[] {
  const { id: wallId, a, b } = wall
  const length = dist(a, b)
  if (length < SHORTEST_WALL_M) return []
  const at = (distance: number): PlanPoint => lerp(a, b, distance / length)
  const face = (from: number, to: number, y0: number, y1: number): WallFace[] =>
    to - from > THINNEST_M && y1 - y0 > THINNEST_M
      ? [
          {
            layer: 'architecture',
            tag: 'wall',
            id: `wall:${wallId}`,
            wallId,
            a: at(from),
            b: at(to),
            y0,
            y1,
            inward: null,
          },
        ]
      : []
  const own = openings.filter((opening) => opening.wall === wall)
  const starts = [0, ...own.map(({ offset, width }) => offset + width / 2)]
  const ends = [...own.map(({ offset, width }) => offset - width / 2), length]
  return starts.flatMap((from, index) => {
    const opening = own[index]
    const to = ends[index] ?? length
    if (!opening) return face(from, to, 0, height)
    const right = opening.offset + opening.width / 2
    const top = opening.sill + opening.height
    return [
      ...face(from, to, 0, height),
      ...face(to, right, 0, opening.sill),
      ...face(to, right, top, height),
    ]
  })
}
