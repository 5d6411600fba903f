// A hole keeps its place when the room is measured again, and may then be told, and cut, at other distances from its
// walls than were measured: whoever has done that is asked to look at it.

import type { EstimateRoom } from '../../../../core/estimate-model/types.ts'
import { withColumnsAsHoles } from '../../../../core/new-contour/as-holes.ts'
import { withCornersNamed } from '../../../../core/new-contour/corner-names.ts'
import { hasOtherDistances } from '../../../../core/new-contour/hole-distances.ts'
import { hasPlacedThings } from '../../../../core/new-contour/moved-things.ts'
import { showQuestion, withdrawQuestion } from '../../../../widgets/notices.ts'
import { state } from '../../state.ts'

const TEXT = {
  checkPlaces:
    'Контур построен заново. Проверьте вырезы, уровни и препятствия: они стоят там, где были на прежнем.',
}

let askedAbout = ''

export function askToCheckPlaces({ id }: EstimateRoom) {
  askedAbout = id
  showQuestion(TEXT.checkPlaces)
}

/** Withdraws the question about another room, once somebody has gone on to this one. */
export function leaveOtherPlaces({ id }: EstimateRoom) {
  if (id !== askedAbout) withdrawQuestion()
}

/** Asks to look at the holes, or no longer does, once the room has got another contour. */
export function checkPlaces(room: EstimateRoom) {
  if (hasHolesToCheck(room)) askToCheckPlaces(room)
  else if (!hasHolesToCheck(room, false)) withdrawQuestion()
}

/** A hole is at other distances than those at which it was placed; `isNew`: the last change has brought it there. */
export function hasHolesToCheck(room: EstimateRoom, isNew = true): boolean {
  const last = state.roomUndo.get(room.id)?.at(-1)
  if (!last) return false
  if (!last.placed) return hasPlacedThings(room)
  const holesOf = (former: EstimateRoom) =>
    withColumnsAsHoles(withCornersNamed(former, last.laterNames ?? new Map()))
  const [placed, before] = [holesOf(last.placed), holesOf(last.before)]
  return hasOtherDistances(placed, withColumnsAsHoles(room), isNew ? before : placed)
}
