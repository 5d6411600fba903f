// A rectangle that is typed in numbers over another one is the same room, measured again: it runs the same way
// round from the same corner, so that holes stay inside, and each wall keeps what stands at it.

import { namesIn } from '../../../core/corner-names.ts'
import type { EstimateRoom } from '../../../core/estimate-model/types.ts'
import {
  buildRectangle,
  isLegacyLetterRename,
  metersToMm,
} from '../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../core/measurement-plan/types.ts'
import { rectangleDimsFromRoom } from '../facts.ts'
import { nameCorners, takeNames } from './contour-history.ts'

type Contour = readonly ContourVertex[]

const sizeOf = (vertices: Contour) =>
  rectangleDimsFromRoom({ measurement: { vertices: [...vertices] } })

/** Over any other shape it is built from scratch. */
export function typedRectangle(
  former: Contour,
  size: { lengthMm: number; widthMm: number },
): ContourVertex[] {
  const typed = buildRectangle(size)
  const [a, b, c] = former
  if (!a || !b || !c || !sizeOf(former)) return typed
  const along = Math.sign(b.xMm - a.xMm)
  const across = Math.sign(c.yMm - b.yMm)
  return typed.map(({ id, xMm, yMm }) => ({
    id,
    xMm: a.xMm + along * xMm,
    yMm: a.yMm + across * yMm,
  }))
}

/** Whether the contour is what numbers typed over the former one give. */
export function isTypedOver(former: Contour, vertices: Contour): boolean {
  const size = sizeOf(vertices)
  if (!size || !sizeOf(former)) return false
  const [lengthMm, widthMm] = [metersToMm(size.lengthM), metersToMm(size.widthM)]
  return isLegacyLetterRename(vertices, typedRectangle(former, { lengthMm, widthMm }))
}

/** To be called between keeping the room's contour and giving it the typed one. */
export function keepWalls(room: EstimateRoom, typed: Contour) {
  if (sizeOf(room.measurement.vertices)) nameCorners(room, typed)
}

/** The typed rectangle is about to give way to the contour that it was typed over. */
export function giveWallsBack(room: EstimateRoom, former: Contour) {
  const { vertices } = room.measurement
  if (isTypedOver(former, vertices)) takeNames(room, namesIn(former, vertices))
}
