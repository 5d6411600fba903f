// Whether somebody who looks at the room sees the lamps that were chosen: they may all hang above the head, behind the
// back or round a corner.

import { MathUtils, type PerspectiveCamera, Vector3 } from 'three'
import {
  type CeilingDesign,
  type Fixture,
  lampFootprint,
  type RoomPlacementContext,
} from '../../../core/design-commands/index.ts'
import { isHidden } from '../../../core/room-sight.ts'
import { polygonEdges } from '../../../core/room-spec/polygons.ts'
import type { PlanPoint } from '../../../core/room-spec/types.ts'

/** The middle share of the picture in which a lamp counts as seen: nobody notices what is cut off by the edge. */
const INSIDE = 0.95
/** The points of a lamp that are looked for, as shares of its length from its middle. */
const PARTS = [-0.5, -0.25, 0, 0.25, 0.5]
/** So many of these points must be seen: the very end of a line tells nobody what it is. */
const ENOUGH = 2

/** True also for a ceiling without lamps, which shines itself. */
export function seesLamps(
  camera: PerspectiveCamera,
  { items, drop }: Pick<CeilingDesign, 'items' | 'drop'>,
  { outline, ceilingAt }: Pick<RoomPlacementContext, 'outline' | 'ceilingAt'>,
): boolean {
  camera.updateMatrixWorld()
  const walls = polygonEdges(outline)
  const isSeen = (place: PlanPoint) => {
    const { x, y, z } = new Vector3(place.x, ceilingAt(place) - drop, place.z).project(camera)
    const isInPicture = Math.max(Math.abs(x), Math.abs(y)) < INSIDE && z < 1
    return isInPicture && !isHidden(place, camera.position, walls)
  }
  return items.length === 0 || items.some((lamp) => partsOf(lamp).filter(isSeen).length >= ENOUGH)
}

/** Points along the lamp, from end to end. */
export function partsOf(lamp: Fixture): PlanPoint[] {
  const { x, z, width, rotationY } = lampFootprint(lamp)
  const turn = MathUtils.degToRad(rotationY)
  return PARTS.map((share) => ({
    x: x + Math.cos(turn) * width * share,
    z: z - Math.sin(turn) * width * share,
  }))
}
