// What stands in a room keeps its place when the room is measured again: whoever has done that is asked to look
// at it.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { circleDiameterMm } from '../../../../core/measurement-plan/index.ts'
import type { ContourVertex } from '../../../../core/measurement-plan/types.ts'
import { placedAsHoles } from '../../../../core/new-contour/as-holes.ts'
import { hasOtherDistances } from '../../../../core/new-contour/hole-distances.ts'
import { hasPlacedThings } from '../../../../core/new-contour/moved-things.ts'
import { showQuestion, withdrawQuestion } from '../../../../widgets/notices.ts'
import { rectangleDimsFromRoom } from '../../facts.ts'

const TEXT = {
  checkPlaces:
    'Контур построен заново. Проверьте вырезы, уровни и препятствия: они стоят там, где были на прежнем.',
}

let askedAbout = ''

export function askToCheckPlaces({ id }: EstimateRoom) {
  askedAbout = id
  showQuestion(TEXT.checkPlaces)
}

/** Somebody has gone on to this room. */
export function leaveOtherPlaces({ id }: EstimateRoom) {
  if (id !== askedAbout) withdrawQuestion()
}

/** Once the sizes of a rectangle or a circle have been typed over the room's `former` contour. */
export function hasPlacesToCheck(room: EstimateRoom, former: ContourVertex[]): boolean {
  const { vertices } = room.measurement
  if (shapeOf(vertices) !== shapeOf(former)) return hasPlacedThings(room)
  // Its corners stand in the same order, but may have had other names.
  const renamed = former.map((corner, index) => ({ ...corner, id: vertices[index]?.id ?? '' }))
  return standsElsewhere({ ...room, measurement: { ...room.measurement, vertices: renamed } }, room)
}

/** Something is at another distance from a wall than in the `former` room. */
export const standsElsewhere = (former: EstimateRoom, room: EstimateRoom): boolean =>
  hasOtherDistances(
    { vertices: former.measurement.vertices, cutouts: placedAsHoles(former) },
    { vertices: room.measurement.vertices, cutouts: placedAsHoles(room) },
  )

function shapeOf(vertices: ContourVertex[]) {
  if (rectangleDimsFromRoom({ measurement: { vertices } })) return 'rectangle'
  return circleDiameterMm(vertices) === null ? 'other' : 'circle'
}
