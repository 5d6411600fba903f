// Closing and reopening the outline; with right angles on, the last point is moved to fit.

import { copyPoints, MIN_POINTS_TO_CLOSE } from './points.ts'
import { distance, type Position } from './snapping.ts'
import type { ContourSketch } from './types.ts'

const TEXT = {
  tooFew: `Нужно минимум ${MIN_POINTS_TO_CLOSE} точки, чтобы замкнуть контур.`,
  tooFewForRightAngles: 'Для контура с прямыми углами нужно минимум 4 точки.',
  oddCount:
    'У контура с прямыми углами должно быть чётное число точек. Добавьте ещё одну точку или отключите прямые углы.',
  skewCorner: 'В наброске есть угол, отличный от 90°. Исправьте точку или отключите прямые углы.',
  cannotClose:
    'Последняя сторона не может замкнуться под прямым углом. Передвиньте последнюю точку или отключите прямые углы.',
  emptySide: 'После выравнивания одна из сторон имеет нулевую длину. Передвиньте последнюю точку.',
}

/**
 * Measured in sketch units; it serves both for two corners that coincide and for the gap between
 * parallel lines.
 */
const SAME_PLACE = 1e-6
/**
 * The largest cosine a drawn corner may have: about 0.00006° away from 90°, enough for rounding
 * but not for a hand-placed slant.
 */
const MAX_RIGHT_ANGLE_COSINE = 1e-6

export type CloseAnswer =
  | { ok: true; sketch: ContourSketch }
  /** With the code, a plain `closeSketch` of the same sketch may succeed. */
  | { ok: false; error: string; code?: 'retry-without-snap' }

/**
 * The count is checked first, so even a sketch marked closed is refused with two points. An
 * already closed one comes back as the same object.
 */
export function closeSketch(sketch: ContourSketch): CloseAnswer {
  const points = copyPoints(sketch)
  if (points.length < MIN_POINTS_TO_CLOSE) return { ok: false, error: TEXT.tooFew }
  if (sketch.closed) return { ok: true, sketch }
  return { ok: true, sketch: { points, closed: true, nextSeq: sketch.nextSeq } }
}

export function reopenSketch(sketch: ContourSketch): ContourSketch {
  if (!sketch.closed) return sketch
  return { points: copyPoints(sketch), closed: false, nextSeq: sketch.nextSeq }
}

/**
 * Only the last point may move: it goes where the side leaving the second-last point at 90° meets
 * the line through the first point at 90° to the first side. With (0,0), (100,0), (100,50),
 * (10,50) the last point becomes (0,50).
 */
export function closeOrthogonalSketch(sketch: ContourSketch): CloseAnswer {
  const points = copyPoints(sketch)
  const [first, second] = points
  const [thirdLast, secondLast, last] = points.slice(-3)
  if (points.length < 4 || !first || !second || !thirdLast || !secondLast || !last)
    return { ok: false, error: TEXT.tooFewForRightAngles }
  if (sketch.closed) return { ok: true, sketch }
  // Sides that turn by 90° at every corner alternate between two directions, so the outline can
  // only come round with an even count.
  if (points.length % 2 === 1) return retryWithoutSnap(TEXT.oddCount)
  if (!drawnCornersAreRight(points)) return retryWithoutSnap(TEXT.skewCorner)

  const target = meetingPoint(
    { from: secondLast, along: perpendicular(thirdLast, secondLast) },
    { from: first, along: perpendicular(first, second) },
    last,
  )
  if (!target) return retryWithoutSnap(TEXT.cannotClose)
  // A corner landing on either neighbour would leave a side without length.
  if (distance(target, secondLast) <= SAME_PLACE || distance(target, first) <= SAME_PLACE)
    return { ok: false, error: TEXT.emptySide }
  // The moved point keeps its id, so whatever is stored under that id still belongs to it.
  const moved = [...points.slice(0, -1), { id: last.id, ...target }]
  return closeSketch({ points: moved, closed: false, nextSeq: sketch.nextSeq })
}

function retryWithoutSnap(error: string): CloseAnswer {
  return { ok: false, error, code: 'retry-without-snap' }
}

/** The first and the last corner only arise with the closing side. */
function drawnCornersAreRight(points: Position[]): boolean {
  return points.slice(2).every((c, index) => {
    const [a, b] = points.slice(index, index + 2) as [Position, Position]
    const lengths = distance(a, b) * distance(b, c)
    const dot = (b.x - a.x) * (c.x - b.x) + (b.y - a.y) * (c.y - b.y)
    // Dot over lengths is the cosine of the turn: 0 at a right angle, ±1 on a straight run or
    // reversal. The length test comes first because an empty side would divide by zero.
    return lengths >= 1e-9 && Math.abs(dot) / lengths <= MAX_RIGHT_ANGLE_COSINE
  })
}

interface Line {
  from: Position
  along: Position
}

/** Where the last corner must stand; where both lines are one, it may stay as `drawn`. */
function meetingPoint(side: Line, closing: Line, drawn: Position): Position | null {
  const apart = { x: closing.from.x - side.from.x, y: closing.from.y - side.from.y }
  const slant = cross(side.along, closing.along)
  // Parallel lines have no single crossing, and dividing by a slant near zero would throw the
  // point far away.
  if (Math.abs(slant) < 1e-8) {
    const gap = Math.abs(cross(apart, side.along)) / Math.hypot(side.along.x, side.along.y)
    return gap > SAME_PLACE ? null : { x: drawn.x, y: drawn.y }
  }
  // Counted in multiples of `along`, which is not of unit length: in the example above −10000 /
  // −5000 gives 2, and 100 − 50 · 2 gives x = 0.
  const reach = cross(apart, closing.along) / slant
  return { x: side.from.x + side.along.x * reach, y: side.from.y + side.along.y * reach }
}

/**
 * A quarter turn that keeps the length: (100, 0) becomes (0, 100).
 */
function perpendicular(from: Position, to: Position): Position {
  return { x: -(to.y - from.y), y: to.x - from.x }
}

function cross(a: Position, b: Position): number {
  return a.x * b.y - a.y * b.x
}
