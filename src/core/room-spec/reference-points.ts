// Room points that a person can also find on a photo: corners, ends of openings, seams between
// ceilings. Their ids rest on lasting ids, so they stay when the contour gains or loses a corner.

import { formatQuantity } from '../estimate-calculation/index.ts'
import { isText } from './feature-rules.ts'
import { pointOnWall, roomOutline } from './outline.ts'
import { dist, distanceToBoundary, EPS, type Polygon, pointInPolygon } from './polygons.ts'
import type {
  PlanPoint,
  ReferencePoint,
  RoomSpec,
  SpecCeilingLevel,
  SpecOpening,
  SpecVertex,
} from './types.ts'

const SAME_PLACE = 1e-6
/** How the editor's photo matching names corners: by their place in the contour. */
const CORNER_BY_PLACE = /^(ceiling|floor)-corner-(\d{1,2})$/

const TEXT = {
  floorCorner: (vertex: string) => `Пол, угол ${vertex}`,
  ceilingCorner: (vertex: string) => `Потолок, угол ${vertex}`,
  ceilingCornerAt: (height: number, vertex: string) =>
    `Потолок ${formatQuantity(height, 2).replace('.', ',')} м, угол ${vertex}`,
  opening: ({ type, wallLabel }: SpecOpening, corner: string) =>
    `${type === 'window' ? 'Окно' : 'Дверь'} на стене ${wallLabel}, ${corner}`,
  seam: (zoneId: string, pointId: string, side: string) =>
    `Шов уровня «${zoneId}», точка ${pointId}, ${side}`,
}

/**
 * Zones of another kind than 'zone' give no seam points. The outline is worked out once here, as
 * every zone is tested against it.
 */
export function referencePoints(spec: RoomSpec): ReferencePoint[] {
  const outline = roomOutline(spec)
  return [
    ...spec.vertices.flatMap((vertex, index) => cornerPoints(spec, vertex, index)),
    ...spec.openings.flatMap((opening) => openingPoints(spec, opening)),
    ...spec.ceilingZones.flatMap((zone) =>
      zone.kind === 'zone' ? seamPoints(spec, zone, outline) : [],
    ),
  ]
}

/**
 * An exact id is tried first, and only then a corner's place. The place counts from 0:
 * 'ceiling-corner-2' takes the third vertex and looks up `ceiling:` with that vertex's id. A place
 * beyond the last vertex gives null.
 */
export function resolveReferencePoint(spec: RoomSpec, targetId: unknown): ReferencePoint | null {
  const points = referencePoints(spec)
  const find = (id: unknown) => points.find((point) => point.id === id) ?? null
  // Anything but text becomes an empty string, which the pattern does not match, so `kind` and
  // `place` stay undefined.
  const [, kind, place] = CORNER_BY_PLACE.exec(isText(targetId) ? targetId : '') ?? []
  const vertex = place === undefined ? undefined : spec.vertices[Number(place)]
  return find(targetId) ?? (vertex ? find(`${kind}:${vertex.id}`) : null)
}

/**
 * Two walls meet at a corner and may carry different ceilings there. Equal heights give one
 * ceiling point; with 2.7 before and 2.5 after, `ceiling:id` lies at 2.5 and `ceiling:id:prev` at
 * 2.7.
 */
function cornerPoints(spec: RoomSpec, vertex: SpecVertex, index: number): ReferencePoint[] {
  const { id, label, x, z } = vertex
  // For the first vertex `at(-1)` wraps round to the last wall, whose final segment ends at this
  // corner. Where a wall or segment is absent the room's height stands in.
  const before = spec.walls.at(index - 1)?.segments.at(-1)?.height ?? spec.height
  const after = spec.walls[index]?.segments[0]?.height ?? spec.height
  const floor = { id: `floor:${id}`, x, y: 0, z, label: TEXT.floorCorner(label) }
  const ceiling = { id: `ceiling:${id}`, x, y: after, z }
  if (Math.abs(before - after) < EPS)
    return [floor, { ...ceiling, label: TEXT.ceilingCorner(label) }]
  return [
    floor,
    { ...ceiling, label: TEXT.ceilingCornerAt(after, label) },
    { id: `ceiling:${id}:prev`, x, y: before, z, label: TEXT.ceilingCornerAt(before, label) },
  ]
}

function openingPoints(spec: RoomSpec, opening: SpecOpening): ReferencePoint[] {
  const { id, wallId, offset, width, sill, height } = opening
  // Left is the edge nearer the wall's start vertex.
  const left = pointOnWall(spec, wallId, offset)
  const right = pointOnWall(spec, wallId, offset + width)
  // `pointOnWall` answers null for an unknown wall or an arc, and the opening then gives no points
  // at all rather than some of its four.
  if (!left || !right) return []
  const point = (corner: string, { x, z }: PlanPoint, y: number, name: string) => ({
    id: `opening:${id}:${corner}`,
    x,
    y,
    z,
    label: TEXT.opening(opening, name),
  })
  return [
    point('tl', left, sill + height, 'верх-лево'),
    point('tr', right, sill + height, 'верх-право'),
    point('bl', left, sill, 'низ-лево'),
    point('br', right, sill, 'низ-право'),
  ]
}

/** Only free points inside the room: one on a wall is no seam that a photo shows. */
function seamPoints(spec: RoomSpec, zone: SpecCeilingLevel, outline: Polygon): ReferencePoint[] {
  return zone.boundary.flatMap((point) => {
    // Boundary points tied to a vertex are left out; `cornerPoints` already covers the room's
    // vertices.
    if ('vertexId' in point || !pointInPolygon(point, outline)) return []
    // The inside test may go either way for a point right on the outline, so the distance settles
    // those.
    if (distanceToBoundary(point, outline) < SAME_PLACE) return []
    const meeting = spec.steps.filter(
      ({ a, b }) => dist(a, point) <= SAME_PLACE || dist(b, point) <= SAME_PLACE,
    )
    // Several seams can end in one point, so the lowest and highest of all levels meeting there
    // are taken. A zone at 2.5 with a step from 2.5 to 2.7 gives points at 2.5 and 2.7.
    const heights = [zone.height, ...meeting.flatMap(({ low, high }) => [low, high])]
    const [low, high] = [Math.min(...heights), Math.max(...heights)]
    const { id, x, z } = point
    const at = (level: string, y: number, side: string) => ({
      id: `zone:${zone.id}:${id}:${level}`,
      x,
      y,
      z,
      label: TEXT.seam(zone.id, id, side),
    })
    // Without a difference in height only the 'low' point remains, so that id exists for each
    // point that gets this far.
    return [at('low', low, 'низ'), ...(high - low > EPS ? [at('high', high, 'верх')] : [])]
  })
}
