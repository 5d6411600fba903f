// Rooms for this folder's tests.

import { built, vertices } from '../../room-spec/sample-rooms.ts'
import { linkedProjectGeometry } from '../../three-d-room/index.ts'

/** A room whose corners have these names: a list of names, or a text with a letter for each corner. */
export function named(plan: string, names: ArrayLike<string>, arcs = {}) {
  const corners = vertices(plan, arcs, names)
  const roomSpec = built({ measurement: { mode: 'contour', vertices: corners } })
  return { ...linkedProjectGeometry(roomSpec), roomSpec }
}
