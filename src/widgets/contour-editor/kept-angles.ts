// A right angle stays marked while the walls of its corner run along and across the outline, or as they ran when marks
// were last made. Each change is compared with the drawing of that moment: walls that turn back bring their marks back.

import {
  isRightAngleConfirmed,
  setRightAngleConfirmed,
  withNeighbours,
} from '../../core/contour-measurement/index.ts'
import type { ContourMeasurement } from '../../core/contour-measurement/types.ts'
import type { Position } from '../../core/contour-sketch/index.ts'
import type { SketchPoint, UndoHistory } from '../../core/contour-sketch/types.ts'
import type { Drawing, EditorState } from './state.ts'

/** A finger drops a corner so far beside its place. On a short wall less than that, a share of it, means a slant. */
const SLIP_PX = 8
const SLIP_SHARE = 1 / 7

export function keepTrueAngles(
  { history }: EditorState,
  points: readonly SketchPoint[],
  measurement: ContourMeasurement,
): ContourMeasurement {
  const former = lastMarked(history)
  const formerPoints = former.sketch.points
  const marked = formerPoints.filter(({ id }) => isRightAngleConfirmed(former.measurement, id))
  const along = longest(marked.flatMap((point) => wallsAt(point, formerPoints)))
  const across = { x: -along.y, y: along.x }
  const isTrue = (point: SketchPoint) => {
    const [one, other] = wallsAt(point, points, formerPoints)
    const ways = [[along, across], [across, along], wallsAt(point, formerPoints)] as const
    return ways.some(([way, otherWay]) => runsAlong(one, way) && runsAlong(other, otherWay))
  }
  return points.reduce((kept, point) => {
    const staysMarked = marked.some(({ id }) => id === point.id) && isTrue(point)
    return staysMarked === isRightAngleConfirmed(kept, point.id)
      ? kept
      : setRightAngleConfirmed(kept, point.id, staysMarked)
  }, measurement)
}

/** A step that changes the marks and not the outline is the measurer's own word on which corners are right. */
function lastMarked({ past, present }: UndoHistory<Drawing>): Drawing {
  const drawings = [...past, present]
  const isMarking = ({ sketch, measurement }: Drawing, index: number) => {
    const former = drawings[index - 1]
    return !former || (sketch === former.sketch && measurement.angles !== former.measurement.angles)
  }
  return drawings.findLast(isMarking) ?? present
}

/**
 * Both walls as seen from their corner. A new point in the middle of a wall leaves it whole: a short piece of a slanted
 * wall would pass for a straight one.
 */
function wallsAt(
  { id }: SketchPoint,
  points: readonly SketchPoint[],
  formerPoints = points,
): [Position, Position] {
  const [before, corner, after] = around(id, points)
  const [formerBefore, , formerAfter] = around(id, formerPoints)
  const wallTo = (end: Position) => ({ x: end.x - corner.x, y: end.y - corner.y })
  const wholeWall = (next: SketchPoint, formerEnd: SketchPoint) => {
    const piece = wallTo(next)
    const whole = wallTo(points.find((point) => point.id === formerEnd.id) ?? next)
    return runsAlong(piece, whole) ? whole : piece
  }
  return [wholeWall(before, formerBefore), wholeWall(after, formerAfter)]
}

const around = (id: string, points: readonly SketchPoint[]) =>
  withNeighbours(
    points,
    points.findIndex((point) => point.id === id),
  )

const lengthOf = ({ x, y }: Position) => Math.hypot(x, y)

const longest = (walls: readonly Position[]) =>
  walls.reduce((one, other) => (lengthOf(other) > lengthOf(one) ? other : one), { x: 0, y: 0 })

function runsAlong(wall: Position, way: Position): boolean {
  const missPx = Math.abs(way.x * wall.y - way.y * wall.x) / lengthOf(way)
  return missPx <= Math.min(SLIP_PX, lengthOf(wall) * SLIP_SHARE)
}
