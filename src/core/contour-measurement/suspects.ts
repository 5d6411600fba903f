// Which single measurement is most likely wrong: the one without which all the others agree.
import {
  constraintAngleDeg,
  DERIVATIVES_PER_CONSTRAINT,
  type FitConstraint,
  type XY,
} from './constraints.ts'
import { type GiveUp, settle } from './least-squares.ts'
import { findVariances } from './normal-equations.ts'
import { arrangeUnknowns, type Unknowns } from './unknowns.ts'

const FIT_ABS_LIMIT_MM = 30
const FIT_REL_LIMIT = 0.01
const FIT_MAX_LIMIT_MM = 100
const ANGLE_FIT_LIMIT_DEG = 1.5

export interface Suspect {
  constraint: FitConstraint
  /** Millimetres, or degrees for an angle, that the other measurements give. */
  expected: number
  cost: number
}

/** The largest correction that is still the tape's error and not a wrong number. */
export function fitLimitMm(lengthMm: number): number {
  return Math.min(FIT_MAX_LIMIT_MM, Math.max(FIT_ABS_LIMIT_MM, FIT_REL_LIMIT * lengthMm))
}

export function fitWithinLimits(
  fit: { points: readonly XY[]; residuals: ArrayLike<number> },
  constraints: readonly FitConstraint[],
): boolean {
  return constraints.every((constraint, index) => {
    if (constraint.kind !== 'angle')
      return Math.abs(fit.residuals[index] as number) <= fitLimitMm(constraint.lengthMm)
    const angleDeg = constraintAngleDeg(fit.points, constraint)
    return angleDeg !== null && Math.abs(angleDeg - 90) <= ANGLE_FIT_LIMIT_DEG
  })
}

export function findSuspectMeasurement(
  constraints: readonly FitConstraint[],
  failedFit: { points: readonly XY[] },
): Suspect | null {
  const unknowns = arrangeUnknowns(failedFit.points.length, constraints)
  const candidates = constraints
    .flatMap((constraint, index): Suspect[] => {
      const others = constraints.filter((other) => other !== constraint)
      const remaining = withoutConstraint(unknowns, index)
      const fit = settle(failedFit.points, others, remaining, hopeless(others))
      if (!fitWithinLimits(fit, others) || !findVariances(remaining, fit.matrix)) return []
      return [{ constraint, expected: valueAt(fit.points, constraint), cost: fit.cost }]
    })
    .sort((a, b) => a.cost - b.cost)
  const [best, second] = candidates
  // Two that explain the misfit about equally well: naming either would send the measurer astray.
  if (best && second && second.cost < 4 * best.cost + 100) return null
  return best ?? null
}

/** A fit that creeps along with a length far out of its limit would only waste its remaining steps. */
function hopeless(constraints: readonly FitConstraint[]): GiveUp | undefined {
  if ((globalThis as any).__full) return undefined
  const limits = constraints.map((constraint) =>
    constraint.kind === 'angle' ? Number.POSITIVE_INFINITY : fitLimitMm(constraint.lengthMm),
  )
  return (residuals, reachableMm) =>
    residuals.some((residual, index) => Math.abs(residual) - (limits[index] as number) > reachableMm)
}

function withoutConstraint(unknowns: Unknowns, index: number): Unknowns {
  const slot = index * DERIVATIVES_PER_CONSTRAINT
  const ofDerivative = unknowns.ofDerivative.filter(
    (_, place) => place < slot || place >= slot + DERIVATIVES_PER_CONSTRAINT,
  )
  return { ...unknowns, ofDerivative }
}

function valueAt(points: readonly XY[], constraint: FitConstraint): number {
  if (constraint.kind === 'angle') return constraintAngleDeg(points, constraint) ?? 0
  const { x, y } = points[constraint.i] as XY
  const other = points[constraint.j] as XY
  return Math.hypot(x - other.x, y - other.y)
}
