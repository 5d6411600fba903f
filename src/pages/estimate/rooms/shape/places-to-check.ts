// A hole keeps its place when the room is measured again, and may then be told, and cut, at other distances from its
// walls than were measured: whoever has done that is asked to look at it.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { cutoutAnchorDistances } from '../../../../core/measurement-plan/index.ts'
import type { Cutout } from '../../../../core/measurement-plan/types.ts'
import { obstacleAsHole } from '../../../../core/new-contour/as-holes.ts'
import { wallsOfColumn } from '../../../../core/new-contour/at-walls.ts'
import { hasOtherDistances } from '../../../../core/new-contour/hole-distances.ts'
import { hasPlacedThings } from '../../../../core/new-contour/moved-things.ts'
import { showQuestion, withdrawQuestion } from '../../../../widgets/notices.ts'
import { state } from '../../state.ts'
import { placedRooms, roomBefore, strangeContours } from './placed-things.ts'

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

/** Once the room has got another contour. */
export function checkPlaces(room: EstimateRoom) {
  if (hasHolesToCheck(room)) askToCheckPlaces(room)
  else if (holesElsewhere(room).length === 0) withdrawQuestion()
}

/** The last change has brought a hole to other distances than those at which it was placed. */
export function hasHolesToCheck(room: EstimateRoom): boolean {
  const last = state.roomUndo.get(room.id)?.at(-1)
  if (last && strangeContours.has(last)) return hasPlacedThings(room)
  const before = roomBefore(room)
  return holesElsewhere(room).some(({ id, anchorEdgeIds }) => {
    const hole = holesIn(before).find((one) => one.id === id)
    return hole !== undefined && isMoved({ ...hole, anchorEdgeIds }, before, room)
  })
}

/** As they were placed. */
const holesElsewhere = (room: EstimateRoom): Cutout[] =>
  placedRooms(room).flatMap((placed) =>
    toldHoles(placed).filter((hole) => isMoved(hole, placed, room)),
  )

const isMoved = (hole: Cutout, before: EstimateRoom, room: EstimateRoom) =>
  hasOtherDistances(
    { vertices: before.measurement.vertices, cutouts: [hole] },
    { vertices: room.measurement.vertices, cutouts: holesIn(room) },
  )

/** Columns go through the canvas, too. */
const holesIn = ({ measurement, obstacles = [] }: EstimateRoom): Cutout[] => [
  ...(measurement.cutouts ?? []),
  ...obstacles.map((obstacle) => obstacleAsHole(obstacle)),
]

/** With the walls that tell where they are. A column at a wall goes along with that. */
function toldHoles(room: EstimateRoom): Cutout[] {
  const { vertices, cutouts = [] } = room.measurement
  const isTold = (hole: Cutout) =>
    cutouts.includes(hole) || wallsOfColumn(hole, vertices).length === 0
  return holesIn(room)
    .filter(isTold)
    .map((hole) => {
      const walls = cutoutAnchorDistances(vertices, hole)
      return { ...hole, anchorEdgeIds: walls.flatMap((wall) => vertices[wall.edgeIndex]?.id ?? []) }
    })
}
