// Rooms for this folder's tests.

import { built, vertices } from '../../room-spec/sample-rooms.ts'
import { linkedProjectGeometry } from '../../three-d-room/index.ts'

/** The corners have these names; a text names each by a letter. */
export function named(plan: string, names: ArrayLike<string>, arcs = {}) {
  const corners = vertices(plan, arcs, names)
  const roomSpec = built({ measurement: { mode: 'contour', vertices: corners } })
  return { ...linkedProjectGeometry(roomSpec), roomSpec }
}
