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

/** Of the picture's half: nobody notices what is cut off by its edge. */
const INSIDE = 0.95
/** As shares of a lamp's length, from its middle. */
const PARTS = [-0.5, -0.25, 0, 0.25, 0.5]
/** Of these parts: the very end of a line tells nobody what it is. */
const ENOUGH = 2

/** True also where the ceiling has none: then it shines itself. */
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

/** Some of its points, from end to end. */
export function partsOf(lamp: Fixture): PlanPoint[] {
  const { x, z, width, rotationY } = lampFootprint(lamp)
  const turn = MathUtils.degToRad(rotationY)
  return PARTS.map((share) => ({
    x: x + Math.cos(turn) * width * share,
    z: z - Math.sin(turn) * width * share,
  }))
}
