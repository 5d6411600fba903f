// Finds the shape that misses all typed numbers by the least sum of squares: damped Gauss–Newton
// steps (Levenberg–Marquardt) over all coordinates at once.
import {
  DERIVATIVES_PER_CONSTRAINT,
  type FitConstraint,
  fitResiduals,
  flatCoordinates,
  type XY,
} from './constraints.ts'
import {
  buildMatrix,
  buildSlope,
  factoriseDamped,
  findVariances,
  solveFactorised,
} from './normal-equations.ts'
import { arrangeUnknowns, type Unknowns } from './unknowns.ts'

const MAX_ITERATIONS = 200
const FIRST_DAMPING = 1e-3
const LEAST_DAMPING = 1e-9
const HOPELESS_DAMPING = 1e12
const CONVERGED_STEP_MM = 1e-3

/** A step this small that still does not help is rounding noise: damping it further gains nothing. */
const NOISE_STEP_MM = 1e-7

interface Stability {
  /** Whether the measurements fix the shape, or leave it hinged somewhere. */
  rigid: boolean
  /** How many millimetres a point may move per millimetre of measuring error. */
  sensitivity: number
  sensitivityIndex: number
}

export interface FitResult extends Stability {
  /** Not rounded; point 0 at the origin and point 1 on the x axis. */
  points: XY[]
  residuals: Float64Array
  cost: number
}

/** Where the steps ended, before anybody asked how firmly the shape is held there. */
export interface Settled {
  points: XY[]
  residuals: Float64Array
  cost: number
  /** Equations of the last step. */
  matrix: Float64Array
}

export function leastSquaresFit(
  initial: readonly XY[],
  constraints: readonly FitConstraint[],
): FitResult {
  const unknowns = arrangeUnknowns(initial.length, constraints)
  const { points, residuals, cost, matrix } = settle(initial, constraints, unknowns)
  const variances = findVariances(unknowns, matrix)
  return { points, residuals, cost, ...judgeStability(unknowns, variances) }
}

/** Judges this very shape, whether or not it meets the measurements. */
export function stabilityOf(
  points: readonly XY[],
  constraints: readonly FitConstraint[],
): Stability {
  const unknowns = arrangeUnknowns(points.length, constraints)
  const derivatives = new Float64Array(constraints.length * DERIVATIVES_PER_CONSTRAINT)
  fitResiduals(calibrate(points), constraints, derivatives)
  return judgeStability(unknowns, findVariances(unknowns, buildMatrix(unknowns, derivatives)))
}

/** Asked after every step that helped: is going on a waste of time? */
export type GiveUp = (
  fit: Pick<Settled, 'points' | 'residuals' | 'cost'>,
  stepsLeft: number,
) => boolean

export function settle(
  initial: readonly XY[],
  constraints: readonly FitConstraint[],
  unknowns: Unknowns,
  giveUp?: GiveUp,
): Settled {
  const derivatives = new Float64Array(constraints.length * DERIVATIVES_PER_CONSTRAINT)
  let shape = measureShape(calibrate(initial), constraints)
  let matrix: Float64Array = new Float64Array(unknowns.packedSize)
  let damping = FIRST_DAMPING
  for (let stepsLeft = MAX_ITERATIONS - 1; stepsLeft >= 0; stepsLeft--) {
    fitResiduals(shape.coordinates, constraints, derivatives)
    matrix = buildMatrix(unknowns, derivatives)
    const descent = buildSlope(unknowns, derivatives, shape.residuals).map((value) => -value)
    const step = stepDown(shape, constraints, unknowns, { matrix, descent, damping })
    if (!step) break
    shape = step.shape
    damping = Math.max(step.damping / 3, LEAST_DAMPING)
    if (step.largestMoveMm < CONVERGED_STEP_MM) break
    if (giveUp?.({ ...shape, points: toPoints(shape.coordinates) }, stepsLeft)) break
  }
  const { coordinates, residuals, cost } = shape
  return { points: toPoints(coordinates), residuals, cost, matrix }
}

interface Shape {
  coordinates: Float64Array
  residuals: Float64Array
  cost: number
}

interface Slope {
  matrix: Float64Array
  /** The direction in which the sum of squares falls fastest. */
  descent: Float64Array
  damping: number
}

/** Damps the step until it helps. No answer when none does: the shape is as good as it gets. */
function stepDown(
  shape: Shape,
  constraints: readonly FitConstraint[],
  unknowns: Unknowns,
  slope: Slope,
): { shape: Shape; damping: number; largestMoveMm: number } | null {
  for (let damping = slope.damping; damping < HOPELESS_DAMPING; damping *= 4) {
    const factor = factoriseDamped(unknowns, slope.matrix, damping)
    const step = solveFactorised(unknowns, factor, slope.descent)
    const moved = measureShape(moveBy(shape.coordinates, unknowns, step), constraints)
    const largestMoveMm = largestOf(step)
    if (moved.cost < shape.cost) return { shape: moved, damping, largestMoveMm }
    if (largestMoveMm < NOISE_STEP_MM) return null
  }
  return null
}

function measureShape(coordinates: Float64Array, constraints: readonly FitConstraint[]): Shape {
  const residuals = fitResiduals(coordinates, constraints)
  return { coordinates, residuals, cost: sumOfSquares(residuals) }
}

function toPoints(coordinates: Float64Array): XY[] {
  return Array.from({ length: coordinates.length / 2 }, (_, index) => ({
    x: coordinates[2 * index] as number,
    y: coordinates[2 * index + 1] as number,
  }))
}

/** The frame of the step-by-step solvers: first point at the origin, first side along the x axis. */
function calibrate(initial: readonly XY[]): Float64Array {
  const [first = { x: 0, y: 0 }, second = first] = initial
  const angle = Math.atan2(second.y - first.y, second.x - first.x)
  const cos = Math.cos(angle)
  const sin = Math.sin(angle)
  const coordinates = flatCoordinates(
    initial.map((point) => {
      const dx = point.x - first.x
      const dy = point.y - first.y
      return { x: dx * cos + dy * sin, y: dy * cos - dx * sin }
    }),
  )
  coordinates[0] = 0
  coordinates[1] = 0
  coordinates[3] = 0
  return coordinates
}

function moveBy(coordinates: Float64Array, { ofCoordinate }: Unknowns, step: Float64Array) {
  return coordinates.map((value, coordinate) => {
    const unknown = ofCoordinate[coordinate] as number
    return unknown < 0 ? value : value + (step[unknown] as number)
  })
}

function judgeStability({ ofCoordinate }: Unknowns, variances: Float64Array | null): Stability {
  if (!variances)
    return { rigid: false, sensitivity: Number.POSITIVE_INFINITY, sensitivityIndex: -1 }
  const varianceOf = (coordinate: number) => variances[ofCoordinate[coordinate] as number] ?? 0
  let sensitivity = 0
  let sensitivityIndex = 0
  for (let index = 0; 2 * index < ofCoordinate.length; index++) {
    const shift = Math.sqrt(varianceOf(2 * index) + varianceOf(2 * index + 1))
    if (shift <= sensitivity) continue
    sensitivity = shift
    sensitivityIndex = index
  }
  return { rigid: true, sensitivity, sensitivityIndex }
}

function sumOfSquares(values: Float64Array): number {
  let sum = 0
  for (const value of values) sum += value * value
  return sum
}

function largestOf(values: Float64Array): number {
  let largest = 0
  for (const value of values) largest = Math.max(largest, Math.abs(value))
  return largest
}
