// A rectangle typed in numbers calls its corners A to D, whatever the drawing called them. The seam, doors,
// holes and ceiling levels know the room's walls by these names, and have to learn the new ones.

import type { EstimateRoom } from '../estimate-model/types.ts'
import type { ContourVertex } from '../measurement-plan/types.ts'

/** What corners are called now, by the names that they had. */
export type CornerNames = ReadonlyMap<string, string>

/** What the corners of one contour are called in another that has them in the same order. */
export const namesIn = (
  after: readonly ContourVertex[],
  before: readonly ContourVertex[],
): CornerNames => new Map(before.map(({ id }, index) => [id, after[index]?.id ?? id]))

/**
 * What the corners are called in a drawing that may begin with another one, and in which some were drawn anew between
 * their former neighbours. Null: other corners have come or gone.
 */
export function namesInDrawing(
  after: readonly ContourVertex[],
  before: readonly ContourVertex[],
): CornerNames | null {
  const kept = before.filter(({ id }) => after.some((corner) => corner.id === id))
  if (kept.length < 2 || after.length !== before.length) return null
  const isRight = (names: CornerNames) => kept.every(({ id }) => names.get(id) === id)
  const turned = after.map((_first, place) => [...after.slice(place), ...after.slice(0, place)])
  return turned.map((corners) => namesIn(corners, before)).find(isRight) ?? null
}

export const namesBefore = (names: CornerNames): CornerNames =>
  new Map([...names].map(([before, after]) => [after, before]))

/** The same room, with other names for its corners. */
export function withCornersNamed(room: EstimateRoom, names: CornerNames): EstimateRoom {
  const named = (id: string) => names.get(id) ?? id
  const { measurement, production, openings, ceilingZones } = room
  const { vertices, cutouts } = measurement
  const seamEdgeId = production?.seamEdgeId
  return {
    ...room,
    measurement: {
      ...measurement,
      vertices: vertices.map((vertex) => ({ ...vertex, id: named(vertex.id) })),
      ...(cutouts && {
        cutouts: cutouts.map((cutout) => ({
          ...cutout,
          ...(cutout.anchorEdgeIds && { anchorEdgeIds: cutout.anchorEdgeIds.map(named) }),
        })),
      }),
    },
    ...(production &&
      seamEdgeId && { production: { ...production, seamEdgeId: named(seamEdgeId) } }),
    ...(openings && {
      openings: openings.map((opening) => ({
        ...opening,
        wallId: named(opening.wallId),
        ...(opening.fromVertexId && { fromVertexId: named(opening.fromVertexId) }),
      })),
    }),
    ...(ceilingZones && {
      ceilingZones: ceilingZones.map((zone) => ({
        ...zone,
        boundary: zone.boundary.map((point) =>
          'vertexId' in point ? { vertexId: named(point.vertexId) } : point,
        ),
      })),
    }),
  }
}
