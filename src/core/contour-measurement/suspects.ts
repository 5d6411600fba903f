// Which single measurement is most likely wrong: the one without which all the others agree.
import {
  constraintAngleDeg,
  DERIVATIVES_PER_CONSTRAINT,
  type FitConstraint,
  isTurnedAsDrawn,
  type XY,
} from './constraints.ts'
import { type FitResult, type GiveUp, settle } from './least-squares.ts'
import { findVariances } from './normal-equations.ts'
import { arrangeUnknowns, type Unknowns } from './unknowns.ts'

const FIT_ABS_LIMIT_MM = 30
const FIT_REL_LIMIT = 0.01
const FIT_MAX_LIMIT_MM = 100
const ANGLE_FIT_LIMIT_DEG = 1.5

/** Steps from which the pace of a fit is judged, and how much faster it may still become. */
const PACE_STEPS = 5
const PACE_MARGIN = 3

/** With no more measurements than this the search is short enough to let every fit run its course. */
const SHORT_SEARCH = 30

/** Nobody takes more numbers of one room, and a search among thousands would take too long. */
const MAX_SEARCHED = 300

export interface Suspect {
  constraint: FitConstraint
  /** Millimetres, or degrees for an angle, that the other measurements give. */
  expected: number
  cost: number
}

type Measured = Pick<FitResult, 'points' | 'residuals'>
type Fitted = Measured & Pick<FitResult, 'cost'>

/** The largest correction that is still the tape's error and not a wrong number. */
export function fitLimitMm(lengthMm: number): number {
  return Math.min(FIT_MAX_LIMIT_MM, Math.max(FIT_ABS_LIMIT_MM, FIT_REL_LIMIT * lengthMm))
}

/** A shape that folds a wall over meets all numbers, and still is not the room that was drawn. */
export function fitWithinLimits(fit: Measured, constraints: readonly FitConstraint[]): boolean {
  return (
    isWithinLimits(fit, constraints) &&
    constraints.every((constraint) => isTurnedAsDrawn(fit.points, constraint))
  )
}

export function isWithinLimits(fit: Measured, constraints: readonly FitConstraint[]): boolean {
  return constraints.every((constraint, index) => misfitShare(fit, constraint, index) <= 1)
}

export function findSuspectMeasurement(
  constraints: readonly FitConstraint[],
  failedFit: Fitted,
): Suspect | null {
  if (constraints.length > MAX_SEARCHED) return null
  const unknowns = arrangeUnknowns(failedFit.points.length, constraints)
  const candidates: Suspect[] = []
  for (const index of worstMisfitFirst(constraints, failedFit)) {
    const constraint = constraints[index] as FitConstraint
    const others = constraints.filter((other) => other !== constraint)
    const remaining = withoutConstraint(unknowns, index)
    const costToBeat = Math.min(...candidates.map(ambiguousBelow))
    const giveUp =
      constraints.length > SHORT_SEARCH ? watchPace(others, costToBeat, failedFit.cost) : undefined
    const fit = settle(failedFit.points, others, remaining, giveUp)
    // A corner that folds over without its mark would fit, and the measurer be asked to take the mark away.
    const isSound = fitWithinLimits(fit, others) && isTurnedAsDrawn(fit.points, constraint)
    if (!isSound || !findVariances(remaining, fit.matrix)) continue
    candidates.push({ constraint, expected: valueAt(fit.points, constraint), cost: fit.cost })
  }
  const [best, second] = candidates.sort((a, b) => a.cost - b.cost)
  return !best || (second && second.cost < ambiguousBelow(best)) ? null : best
}

/** A second candidate cheaper than this explains the misfit about as well: neither may be named. */
function ambiguousBelow(best: Suspect): number {
  return 4 * best.cost + 100
}

/** The culprit is mostly among the first. Once it is found, the others can be dismissed early. */
function worstMisfitFirst(constraints: readonly FitConstraint[], fit: Fitted): number[] {
  const shares = constraints.map((constraint, index) => misfitShare(fit, constraint, index))
  return [...shares.keys()].sort((a, b) => (shares[b] as number) - (shares[a] as number))
}

/** The misfit as a share of what is still the tape's error. */
function misfitShare(fit: Measured, constraint: FitConstraint, index: number): number {
  if (constraint.kind !== 'angle')
    return Math.abs(fit.residuals[index] as number) / fitLimitMm(constraint.lengthMm)
  const angleDeg = constraintAngleDeg(fit.points, constraint)
  return angleDeg === null
    ? Number.POSITIVE_INFINITY
    : Math.abs(angleDeg - 90) / ANGLE_FIT_LIMIT_DEG
}

/**
 * Most fits that leave out a right number creep along for hundreds of steps and still fail. Those that will come
 * neither within limits nor below the cost at which they would matter are ended here. A fit that has shed half of the
 * misfit may be without the culprit, and is left to run its course.
 */
function watchPace(
  constraints: readonly FitConstraint[],
  costToBeat: number,
  failedCost: number,
): GiveUp {
  const worstShares: number[] = []
  const costs: number[] = []
  return (fit, stepsLeft) => {
    const shares = constraints.map((constraint, index) => misfitShare(fit, constraint, index))
    worstShares.push(Math.max(...shares))
    costs.push(fit.cost)
    if (fit.cost < failedCost / 2) return false
    return isOutOfReach(worstShares, 1, stepsLeft) || isOutOfReach(costs, costToBeat, stepsLeft)
  }
}

function isOutOfReach(history: readonly number[], goal: number, stepsLeft: number): boolean {
  if (history.length <= PACE_STEPS) return false
  const recent = history.slice(-PACE_STEPS - 1)
  const pace = (Math.max(...recent) - Math.min(...recent)) / PACE_STEPS
  return Math.min(...recent) - PACE_MARGIN * pace * stepsLeft > goal
}

function withoutConstraint(unknowns: Unknowns, index: number): Unknowns {
  const slot = index * DERIVATIVES_PER_CONSTRAINT
  const all = unknowns.ofDerivative
  const ofDerivative = new Int32Array(all.length - DERIVATIVES_PER_CONSTRAINT)
  ofDerivative.set(all.subarray(0, slot))
  ofDerivative.set(all.subarray(slot + DERIVATIVES_PER_CONSTRAINT), slot)
  return { ...unknowns, ofDerivative }
}

function valueAt(points: readonly XY[], constraint: FitConstraint): number {
  if (constraint.kind === 'angle') return constraintAngleDeg(points, constraint) ?? 0
  const { x, y } = points[constraint.i] as XY
  const other = points[constraint.j] as XY
  return Math.hypot(x - other.x, y - other.y)
}
