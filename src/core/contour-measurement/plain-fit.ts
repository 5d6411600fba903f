// The fit written down as plainly as it can be said, with dense matrices and general elimination.
// Far too slow for a phone: it only shows, in tests, that the fast fit gives the same answers.
import type { FitConstraint, XY } from './constraints.ts'
import type { FitResult } from './least-squares.ts'
import { fitWithinLimits } from './suspects.ts'

/**
 * A sparse row of the Jacobian. Coordinates are numbered flat: point i has its x at 2i and its y
 * at 2i + 1.
 */
type Row = [coordinate: number, derivative: number][]

export function plainLeastSquaresFit(
  initial: readonly XY[],
  constraints: readonly FitConstraint[],
): FitResult {
  let coordinates = calibrate(initial)
  // Coordinates 0, 1 and 3 stay pinned, or the whole figure could slide and spin without changing
  // a residual. Four points have 8 coordinates and leave 5 unknowns: 2, 4, 5, 6 and 7.
  const free = coordinates.map((_, index) => index).filter((index) => index === 2 || index > 3)
  let { residuals, rows } = measure(coordinates, constraints)
  let cost = sumOfSquares(residuals)
  let lambda = 1e-3
  let normal: number[][] = []
  for (let iteration = 0; iteration < 200; iteration++) {
    const jacobian = rows.map((row) => {
      const dense = free.map(() => 0)
      for (const [coordinate, derivative] of row) {
        // Pinned coordinates give -1 and drop out of the equations.
        const column = free.indexOf(coordinate)
        if (column >= 0) dense[column] = (dense[column] as number) + derivative
      }
      return dense
    })
    normal = free.map((_, a) => free.map((_, b) => dot(jacobian, a, b)))
    const slope = free.map((_, a) =>
      jacobian.reduce((sum, row, k) => sum + (row[a] as number) * (residuals[k] as number), 0),
    )
    let largestStep = Number.POSITIVE_INFINITY
    let isAccepted = false
    // Each refused step makes the damping four times stronger, so the next is shorter and nearer
    // to straight downhill. From 1e-3 it takes 25 refusals in a row to reach the limit.
    while (lambda < 1e12 && !isAccepted) {
      // The added 1e-6 gives some damping even to an unknown that no constraint touches, whose
      // diagonal entry is 0.
      const damped = normal.map((row, a) =>
        row.map((entry, b) => (a === b ? entry + lambda * (entry + 1e-6) : entry)),
      )
      const { solution } = solveLinear(
        damped,
        slope.map((value) => -value),
        1e-14,
      )
      const candidate = [...coordinates]
      free.forEach((coordinate, a) => {
        candidate[coordinate] = (candidate[coordinate] as number) + (solution[a] as number)
      })
      const measured = measure(candidate, constraints)
      // Strictly smaller: a NaN cost is refused, and a fit already at cost 0 accepts nothing more,
      // which ends the outer loop through isAccepted.
      if (sumOfSquares(measured.residuals) < cost) {
        coordinates = candidate
        residuals = measured.residuals
        rows = measured.rows
        cost = sumOfSquares(residuals)
        lambda = Math.max(lambda / 3, 1e-9)
        largestStep = Math.max(...solution.map(Math.abs))
        isAccepted = true
      } else lambda *= 4
    }
    if (!isAccepted || largestStep < 1e-3) break
  }
  // These are in the frame of calibrate, with the first point at the origin, not where the initial
  // points lay.
  const points = initial.map((_, index) => ({
    x: coordinates[2 * index] as number,
    y: coordinates[2 * index + 1] as number,
  }))
  return {
    points,
    residuals: Float64Array.from(residuals),
    cost,
    ...judge(normal, free, initial.length),
  }
}

/**
 * Gauss–Jordan elimination with partial pivoting. Unknowns whose column holds nothing above the
 * tolerance stay 0 and do not count for the rank.
 */
function solveLinear(
  matrix: readonly ArrayLike<number>[],
  rightSide: ArrayLike<number>,
  pivotTolerance: number,
): { solution: number[]; rank: number } {
  const size = matrix.length
  // Works on copies with the right side as an extra last column, since judge solves with the same
  // matrix again and again.
  const rows = matrix.map((row, index) =>
    Float64Array.from([...Array.from(row), rightSide[index] ?? 0]),
  )
  const pivotColumns: number[] = []
  for (let column = 0; column < size && pivotColumns.length < size; column++) {
    // A skipped column uses up no row, so the next column looks for its pivot from the same row
    // on.
    const target = pivotColumns.length
    const best = findPivotRow(rows, target, column)
    // Written as a negated comparison so that a NaN pivot is skipped too.
    if (!(Math.abs(entry(rows, best, column)) > pivotTolerance)) continue
    swapRows(rows, target, best)
    clearColumn(rows, target, column)
    pivotColumns.push(column)
  }
  const solution = new Array<number>(size).fill(0)
  // Each pivot column is cleared above and below, so no back substitution is needed. For 2x + y =
  // 3 and x + y = 2 the rows end as 2x = 2 and 0.5y = 0.5, giving 1 and 1.
  pivotColumns.forEach((column, row) => {
    solution[column] = entry(rows, row, size) / entry(rows, row, column)
  })
  return { solution, rank: pivotColumns.length }
}

function entry(rows: readonly Float64Array[], row: number, column: number): number {
  return rows[row]?.[column] ?? 0
}

function findPivotRow(rows: readonly Float64Array[], from: number, column: number): number {
  let best = from
  for (let row = from + 1; row < rows.length; row++)
    if (Math.abs(entry(rows, row, column)) > Math.abs(entry(rows, best, column))) best = row
  return best
}

function swapRows(rows: Float64Array[], a: number, b: number): void {
  const kept = rows[a] as Float64Array
  rows[a] = rows[b] as Float64Array
  rows[b] = kept
}

function clearColumn(rows: readonly Float64Array[], pivotRow: number, column: number): void {
  const pivot = rows[pivotRow] as Float64Array
  for (const row of rows) {
    // Taken before the inner loop, whose first step overwrites row[column].
    const factor = (row[column] as number) / (pivot[column] as number)
    if (row === pivot || factor === 0) continue
    for (let k = column; k < row.length; k++)
      row[k] = (row[k] as number) - factor * (pivot[k] as number)
  }
}

function judge(normal: number[][], free: number[], pointCount: number) {
  // Tolerances follow the largest diagonal entry, so rigidity does not hang on the size of the
  // numbers. The floor keeps the scale above 0 when there are no constraints.
  const scale = Math.max(1e-12, ...normal.map((row, a) => Math.abs(row[a] as number)))
  const zeros = free.map(() => 0)
  // Only the rank matters here, so the right side may be zeros.
  if (solveLinear(normal, zeros, scale * 1e-10).rank < free.length)
    return { rigid: false, sensitivity: Number.POSITIVE_INFINITY, sensitivityIndex: -1 }
  // Solving for a unit vector gives one column of the inverse, whose own entry is the variance of
  // that coordinate. Pivots do not depend on the right side, so those that passed the rank check
  // pass this looser limit too.
  const variances = new Map(
    free.map((coordinate, a) => {
      const unit = free.map((_, b) => (a === b ? 1 : 0))
      return [coordinate, solveLinear(normal, unit, scale * 1e-14).solution[a] as number]
    }),
  )
  const shifts = Array.from({ length: pointCount }, (_, index) => {
    // Pinned coordinates are not in the map and count as 0. Variances of 9 and 16 make a shift of
    // 5.
    const variance = (variances.get(2 * index) ?? 0) + (variances.get(2 * index + 1) ?? 0)
    return Math.sqrt(Math.max(0, variance))
  })
  const sensitivity = Math.max(...shifts)
  return { rigid: true, sensitivity, sensitivityIndex: shifts.indexOf(sensitivity) }
}

/**
 * Moves the first point to the origin and turns the second onto the positive x axis, without
 * mirroring. From (10, 10) and (10, 40) the second becomes (30, 0). Needs at least two points.
 */
function calibrate(initial: readonly XY[]): number[] {
  const [first, second] = initial as [XY, XY]
  const angle = Math.atan2(second.y - first.y, second.x - first.x)
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const coordinates = initial.flatMap(({ x, y }) => {
    const [dx, dy] = [x - first.x, y - first.y]
    return [dx * cos + dy * sin, dy * cos - dx * sin]
  })
  // The turn may leave a rounding remainder, and the fit never corrects a pinned coordinate.
  coordinates[0] = 0
  coordinates[1] = 0
  coordinates[3] = 0
  return coordinates
}

function measure(coordinates: readonly number[], constraints: readonly FitConstraint[]) {
  const point = (place: number): XY => ({
    x: coordinates[2 * place] as number,
    y: coordinates[2 * place + 1] as number,
  })
  const rows: Row[] = []
  // Each constraint adds one row and one residual in the same order; the slope pairs them by
  // index.
  const residuals = constraints.map((constraint) => {
    if (constraint.kind !== 'angle') {
      const { i, j } = constraint
      const [dx, dy] = [point(i).x - point(j).x, point(i).y - point(j).y]
      // Coinciding points would divide by zero; this way their derivatives come out as 0.
      const d = Math.hypot(dx, dy) || 1e-9
      rows.push([
        [2 * i, dx / d],
        [2 * i + 1, dy / d],
        [2 * j, -dx / d],
        [2 * j + 1, -dy / d],
      ])
      return d - constraint.lengthMm
    }
    const { p, v, q } = constraint
    const u = { x: point(p).x - point(v).x, y: point(p).y - point(v).y }
    const w = { x: point(q).x - point(v).x, y: point(q).y - point(v).y }
    const lu = Math.hypot(u.x, u.y) || 1e-9
    const lw = Math.hypot(w.x, w.y) || 1e-9
    const cos = (u.x * w.x + u.y * w.y) / (lu * lw)
    // Turns the cosine into something comparable with lengths: arms of 3000 and 2000 give 12500,
    // so a cosine of 0.01 counts as 125. The derivatives below treat the weight as constant, which
    // is exact at a right angle, where the cosine is 0.
    const weight = ((lu + lw) / 2) * 5
    const toP = (axis: 'x' | 'y') => weight * (w[axis] / (lu * lw) - (cos * u[axis]) / lu ** 2)
    const toQ = (axis: 'x' | 'y') => weight * (u[axis] / (lu * lw) - (cos * w[axis]) / lw ** 2)
    // Moving all three points together leaves the angle alone, so the derivatives at v are minus
    // the sum of the other two.
    rows.push([
      [2 * p, toP('x')],
      [2 * p + 1, toP('y')],
      [2 * q, toQ('x')],
      [2 * q + 1, toQ('y')],
      [2 * v, -toP('x') - toQ('x')],
      [2 * v + 1, -toP('y') - toQ('y')],
    ])
    return cos * weight
  })
  return { residuals, rows }
}

function dot(rows: number[][], a: number, b: number): number {
  return rows.reduce((sum, row) => sum + (row[a] as number) * (row[b] as number), 0)
}

function sumOfSquares(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value * value, 0)
}

/** Leaves out each constraint in turn, and gives up no fit early. */
export function plainSuspectSearch(
  constraints: readonly FitConstraint[],
  failedFit: { points: readonly XY[] },
): { constraint: FitConstraint; cost: number } | null {
  const candidates = constraints
    .flatMap((constraint) => {
      // Compared by identity, so an equal twin of the constraint stays in.
      const others = constraints.filter((other) => other !== constraint)
      const fit = plainLeastSquaresFit(failedFit.points, others)
      return fit.rigid && fitWithinLimits(fit, others) ? [{ constraint, cost: fit.cost }] : []
    })
    .sort((a, b) => a.cost - b.cost)
  const [best, second] = candidates
  // The best must stand out clearly: with a cost of 50, a second at 299 makes the answer null,
  // while one at 300 does not. A lone candidate needs no such lead.
  if (best && second && second.cost < 4 * best.cost + 100) return null
  return best ?? null
}
