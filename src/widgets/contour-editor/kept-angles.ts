// Which right angles stay marked when the outline changes.

import {
  isRightAngleConfirmed,
  setRightAngleConfirmed,
  withNeighbours,
} from '../../core/contour-measurement/index.ts'
import type { ContourMeasurement } from '../../core/contour-measurement/types.ts'
import type { Position } from '../../core/contour-sketch/index.ts'
import type { SketchPoint, UndoHistory } from '../../core/contour-sketch/types.ts'
import type { Drawing, EditorState } from './state.ts'

/** No finger puts a corner back into its wall more exactly, and a bay is pulled out farther. */
const SLIP_PX = 7

/**
 * A new corner that leaves its wall takes along the marks beside it: because of them the right lengths that are typed
 * next would be called wrong. Back in the wall, it brings them back. Whatever else is moved leaves them alone.
 */
export function keepTrueAngles(
  { history, scale }: EditorState,
  points: readonly SketchPoint[],
  measurement: ContourMeasurement,
): ContourMeasurement {
  const former = history.present.sketch.points
  const [marked, ...later] = sinceMarked(history)
  // A corner that has gone may have left its name to another one.
  const isMarked = ({ id }: SketchPoint) =>
    isRightAngleConfirmed(marked.measurement, id) &&
    later.every(({ sketch }) => sketch.points.some((point) => point.id === id))
  const isInWall = (place: Position, from: Position, to: Position) =>
    distanceToLine(place, from, to) <= SLIP_PX / scale
  // When the marks were made, it wasn't there yet, or in the middle of a wall.
  const isNew = ({ id }: SketchPoint) => {
    const [before, point, after] = around(id, marked.sketch.points)
    return !point || (!isMarked(point) && isInWall(point, before, after))
  }
  // The walls of a corner that was removed since still tell whether the next one is drawn square.
  const corners = marked.sketch.points
    .filter((point) => !isNew(point))
    .map((point) => former.find(({ id }) => id === point.id) ?? point)
  return points.filter(isMarked).reduce((kept, { id }) => {
    const newBeside = around(id, points).filter(isNew)
    const formerBeside = around(id, former).filter(isNew)
    if (JSON.stringify(newBeside) === JSON.stringify(formerBeside)) return kept
    const [before, corner, after] = around(id, corners)
    const isTrue = newBeside.every((point) =>
      [before, after].some((end) => isInWall(point, corner, end)),
    )
    return isTrue === isRightAngleConfirmed(kept, id)
      ? kept
      : setRightAngleConfirmed(kept, id, isTrue)
  }, measurement)
}

/** Only who says which corners are right changes the marks and not the outline. */
function sinceMarked({ past, present }: UndoHistory<Drawing>) {
  const drawings = [...past, present]
  const start = drawings.findLastIndex(({ sketch, measurement }, i) => {
    const former = drawings[i - 1]
    return !former || (sketch === former.sketch && measurement.angles !== former.measurement.angles)
  })
  return drawings.slice(start) as [Drawing, ...Drawing[]]
}

const around = (id: string, ring: readonly SketchPoint[]) =>
  withNeighbours(
    ring,
    ring.findIndex((point) => point.id === id),
  )

function distanceToLine(place: Position, from: Position, to: Position): number {
  const [x, y] = [to.x - from.x, to.y - from.y]
  return Math.abs(x * (place.y - from.y) - y * (place.x - from.x)) / Math.hypot(x, y)
}
