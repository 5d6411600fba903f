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
  factorise,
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

export interface FitResult {
  /** Not rounded; point 0 at the origin and point 1 on the x axis. */
  points: XY[]
  residuals: Float64Array
  /** Whether the measurements fix the shape, or leave it hinged somewhere. */
  rigid: boolean
  cost: number
  /** How many millimetres a point may move per millimetre of measuring error. */
  sensitivity: number
  sensitivityIndex: number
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
  let coordinates = calibrate(initial)
  let residuals = fitResiduals(coordinates, constraints, derivatives)
  let cost = sumOfSquares(residuals)
  let matrix = buildMatrix(unknowns, derivatives)
  let damping = FIRST_DAMPING
  for (let iteration = 0; iteration < MAX_ITERATIONS; iteration++) {
    if (iteration > 0) {
      fitResiduals(coordinates, constraints, derivatives)
      matrix = buildMatrix(unknowns, derivatives)
    }
    const descent = buildSlope(unknowns, derivatives, residuals).map((value) => -value)
    let largestStepMm = Number.POSITIVE_INFINITY
    let isBetter = false
    while (!isBetter && damping < HOPELESS_DAMPING && !(largestStepMm < NOISE_STEP_MM)) {
      const step = solveFactorised(unknowns, factorise(unknowns, matrix, damping), descent)
      largestStepMm = largestOf(step)
      const moved = moveBy(coordinates, unknowns, step)
      const movedResiduals = fitResiduals(moved, constraints)
      const movedCost = sumOfSquares(movedResiduals)
      isBetter = movedCost < cost
      if (isBetter) {
        coordinates = moved
        residuals = movedResiduals
        cost = movedCost
        damping = Math.max(damping / 3, LEAST_DAMPING)
      } else damping *= 4
    }
    if (!isBetter || largestStepMm < CONVERGED_STEP_MM) break
    const stepsLeft = MAX_ITERATIONS - iteration - 1
    if (giveUp?.({ points: toPoints(coordinates), residuals, cost }, stepsLeft)) break
  }
  return { points: toPoints(coordinates), residuals, cost, matrix }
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

function judgeStability({ ofCoordinate }: Unknowns, variances: Float64Array | null) {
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
