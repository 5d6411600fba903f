// The room points that an employee can find on a photo: corners of the contour, ends of doors and
// windows. A click is stored under the point's id.

import { dist, signedArea } from '../room-spec/polygons.ts'
import type { PlanPoint, RoomSpec, SpecVertex } from '../room-spec/types.ts'
import type { ProjectOpening } from '../three-d-room/types.ts'
import type { PoolPoint, RoomShape } from './types.ts'

export const REFERENCE_TARGET_ID_PATTERN =
  /^(?:(?:ceiling|floor)-corner-\d{1,2}|opening-[0-9a-f-]{36}-[tb][lr])$/i

const SAME_PLACE = 0.000001

const TEXT = {
  ceilingCorner: (corner: string) => `Потолок, угол ${corner}`,
  floorCorner: (corner: string) => `Пол, угол ${corner}`,
  opening: (type: string, corner: string) => `${type === 'door' ? 'Дверь' : 'Окно'}, ${corner}`,
}

export type MeasuredRoom = Pick<RoomSpec, 'vertices' | 'walls'>

interface PoolRoom extends RoomShape {
  openings: readonly ProjectOpening[]
  /** Without a measured room corners carry numbers, and all have the room's height. */
  roomSpec?: MeasuredRoom | null | undefined
}

export function referencePointPool({ contour, height, openings, roomSpec }: PoolRoom): PoolPoint[] {
  return [
    ...contour.flatMap((point, index) => cornerPoints(point, index, height, roomSpec)),
    ...openings.flatMap((opening) => openingPoints(opening, contour)),
  ]
}

/** The point may lie beyond the wall's ends: openings are drawn by the same rule. */
export function wallPoint(
  contour: readonly PlanPoint[],
  wallIndex: number,
  offset: number,
): PlanPoint {
  const from = contour[wallIndex]
  const to = contour[(wallIndex + 1) % contour.length]
  if (!from || !to) throw new RangeError(`The contour has no wall ${wallIndex}`)
  const share = offset / (dist(from, to) || 1)
  return { x: from.x + (to.x - from.x) * share, z: from.z + (to.z - from.z) * share }
}

export function resolveReferencePoint(
  pool: readonly PoolPoint[],
  targetId: string,
): PoolPoint | null {
  return pool.find(({ id }) => id === targetId) ?? null
}

/** The contour also holds the points of arcs, so a corner has another number there. */
export function referenceTargetForVertex(
  vertexId: unknown,
  roomSpec: Pick<RoomSpec, 'vertices'> | null | undefined,
  contour: readonly PlanPoint[],
  kind: 'ceiling' | 'floor' = 'ceiling',
): string | null {
  const vertex = roomSpec?.vertices.find(({ id }) => id === vertexId)
  const index = vertex ? contour.findIndex((point) => dist(point, vertex) < SAME_PLACE) : -1
  return index < 0 ? null : `${kind}-corner-${index}`
}

function cornerPoints(
  point: PlanPoint,
  index: number,
  roomHeight: number,
  roomSpec: MeasuredRoom | null | undefined,
): PoolPoint[] {
  const { x, z } = point
  const vertexIndex = roomSpec?.vertices.findIndex((at) => dist(at, point) < SAME_PLACE) ?? -1
  const vertex: SpecVertex | undefined = roomSpec?.vertices[vertexIndex]
  const height = roomSpec?.walls[vertexIndex]?.segments[0]?.height ?? roomHeight
  const letter = vertex?.label || String(index + 1)
  const origin = { letter, ...(vertex && { vertexId: vertex.id }) }
  const ceiling = { id: `ceiling-corner-${index}`, x, y: height, z }
  const floor = { id: `floor-corner-${index}`, x, y: 0, z }
  return [
    { ...ceiling, label: TEXT.ceilingCorner(letter), ...origin },
    { ...floor, label: TEXT.floorCorner(letter), ...origin },
  ]
}

function openingPoints(opening: ProjectOpening, contour: readonly PlanPoint[]): PoolPoint[] {
  const { id, type, wallIndex, offset, width, height, sill } = opening
  const left = wallPoint(contour, wallIndex, offset - width / 2)
  const right = wallPoint(contour, wallIndex, offset + width / 2)
  const point = (corner: string, { x, z }: PlanPoint, y: number, name: string) => ({
    id: `opening-${id}-${corner}`,
    x,
    y,
    z,
    label: TEXT.opening(type, name),
  })
  // Whoever stands in a room that was measured the other way round has the wall's start on the right.
  const isMirrored = signedArea(contour) < 0
  const [start, end] = isMirrored ? ['право', 'лево'] : ['лево', 'право']
  return [
    point('tl', left, sill + height, `верх-${start}`),
    point('tr', right, sill + height, `верх-${end}`),
    point('bl', left, sill, `низ-${start}`),
    point('br', right, sill, `низ-${end}`),
  ]
}
