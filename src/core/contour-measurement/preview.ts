// What the canvas shows while lengths are being typed: the solved room, or the drawing stretched to
// the lengths known so far. Only for the eye; no figure is ever taken from it.
import type { SketchPoint } from '../contour-sketch/types.ts'
import { type Turn, turnSigns } from './checks.ts'
import { evaluateMeasurement } from './evaluate.ts'
import { edgeKey, isRightAngleConfirmed, withNeighbours } from './record.ts'
import { isFullRound } from './right-angles.ts'
import { readableMeasurement, readablePoints } from './stored-input.ts'
import type { ContourMeasurement, MeasurementPreview } from './types.ts'

const MM_PER_UNIT = 20

interface Direction {
  cos: number
  sin: number
}

interface DrawnSide {
  drawn: number
  typedMm: number | null
  direction: Direction
}

export function measurementPreview(
  storedPoints: readonly SketchPoint[],
  closed: boolean,
  storedRecord: ContourMeasurement,
): MeasurementPreview | null {
  const points = readablePoints(storedPoints)
  if (!closed || points.length < 3) return null
  const record = readableMeasurement(storedRecord)
  const evaluation = evaluateMeasurement(storedPoints, closed, storedRecord)
  const sides = points.map((_, index) => describeSide(points, record, index))
  if (evaluation.solved) {
    const first = sides[0]?.direction ?? { cos: 1, sin: 0 }
    const solved = evaluation.solved.points.map(({ id, xMm, yMm }) => ({
      id,
      x: (xMm * first.cos - yMm * first.sin) / MM_PER_UNIT + 0,
      y: (xMm * first.sin + yMm * first.cos) / MM_PER_UNIT + 0,
    }))
    return { points: solved, exact: true, evaluation }
  }
  const mmPerDrawn = medianScale(sides)
  if (mmPerDrawn === null) return null
  const approximate = walkDrawing(points, sides, findSquareTurns(points, record), mmPerDrawn)
  return { points: approximate, exact: false, evaluation }
}

function describeSide(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  index: number,
): DrawnSide {
  const [, from, to] = withNeighbours(points, index)
  const angle = Math.atan2(to.y - from.y, to.x - from.x)
  return {
    drawn: Math.hypot(to.x - from.x, to.y - from.y),
    typedMm: record.edges[edgeKey(from.id, to.id)]?.lengthMm ?? null,
    direction: { cos: Math.cos(angle), sin: Math.sin(angle) },
  }
}

/** The middle one of the typed lengths' scales, so that one badly drawn wall does not set them all. */
function medianScale(sides: readonly DrawnSide[]): number | null {
  const scales = sides
    .flatMap(({ drawn, typedMm }) => (typedMm !== null && drawn > 1e-9 ? [typedMm / drawn] : []))
    .sort((a, b) => a - b)
  return scales[Math.floor(scales.length / 2)] ?? null
}

/** The turns of a room that is square all round; null when the drawing's own angles are to be kept. */
function findSquareTurns(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
): Turn[] | null {
  if (!points.every(({ id }) => isRightAngleConfirmed(record, id))) return null
  const turns = turnSigns(points)
  return turns.every((turn) => turn !== null) && isFullRound(turns) ? turns : null
}

function walkDrawing(
  points: readonly SketchPoint[],
  sides: readonly DrawnSide[],
  squareTurns: readonly Turn[] | null,
  mmPerDrawn: number,
): MeasurementPreview['points'] {
  let direction: Direction = { cos: 1, sin: 0 }
  let x = 0
  let y = 0
  return points.map(({ id }, index) => {
    const here = { id, x, y }
    const side = sides[index] as DrawnSide
    const turn = index > 0 ? squareTurns?.[index] : undefined
    direction = turn ? { cos: -turn * direction.sin, sin: turn * direction.cos } : side.direction
    const length = (side.typedMm ?? side.drawn * mmPerDrawn) / MM_PER_UNIT
    x += direction.cos * length
    y += direction.sin * length
    return here
  })
}
