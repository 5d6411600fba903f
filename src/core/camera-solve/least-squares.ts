// Damped least squares (Levenberg–Marquardt) for a handful of unknowns, whatever they mean.

const MAX_PASSES = 100
const MAX_TRIALS = 14
const FIRST_DAMPING = 0.01
const LEAST_DAMPING = 1e-9
const DERIVATIVE_STEP = 0.00001
/** Keeps an unknown that no residual depends on from making the equations unsolvable. */
const DIAGONAL_ADDITION = 0.000000001
const LEAST_GAIN = 1e-15
const EXACT_COST = 1e-13
const SINGULAR_PIVOT = 1e-12

export interface Fit<Params> {
  params: Params
  residuals: number[]
  cost: number
  /** The pass in which nothing helped any more. */
  iterations: number
}

export function leastSquaresFit<Params extends readonly number[]>(
  start: Params,
  residualsAt: (params: Params) => number[],
  keepInBounds = (params: Params) => params,
): Fit<Params> {
  const measure = (params: Params) => {
    const residuals = residualsAt(params)
    return { params, residuals, cost: costOf(residuals) }
  }
  let best = measure(start)
  let damping = FIRST_DAMPING
  for (let iterations = 0; iterations < MAX_PASSES; iterations++) {
    const slopes = derivatives(residualsAt, best.params, best.residuals)
    const normal = slopes.map((one) => slopes.map((other) => dot(one, other)))
    const descent = slopes.map((slope) => -dot(slope, best.residuals))
    let better: typeof best | null = null
    for (let trial = 0; trial < MAX_TRIALS && !better; trial++) {
      const step = solveLinearSystem(damped(normal, damping), descent)
      const moved = step && measure(keepInBounds(plus(best.params, step)))
      if (moved && moved.cost < best.cost - LEAST_GAIN) better = moved
      damping = better ? Math.max(damping / 3, LEAST_DAMPING) : damping * 4
    }
    if (!better) return { ...best, iterations }
    best = better
    if (best.cost < EXACT_COST) return { ...best, iterations }
  }
  return { ...best, iterations: MAX_PASSES }
}

/** One list for each unknown: how every residual changes with it. */
export function derivatives<Params extends readonly number[]>(
  residualsAt: (params: Params) => number[],
  params: Params,
  residuals: readonly number[],
): number[][] {
  return params.map((_, unknown) => {
    const beside = params.map((_, k) => (k === unknown ? DERIVATIVE_STEP : 0))
    return residualsAt(plus(params, beside)).map(
      (value, k) => (value - (residuals[k] ?? 0)) / DERIVATIVE_STEP,
    )
  })
}

/** Null when the equations do not determine every unknown. */
export function solveLinearSystem(
  matrix: readonly (readonly number[])[],
  vector: readonly number[],
): number[] | null {
  const size = vector.length
  const rows = matrix.map((row, index) => [...row, vector[index] ?? 0])
  for (let column = 0; column < size; column++) {
    if (!(bringUpPivot(rows, column, column) >= SINGULAR_PIVOT)) return null
    clearBelow(rows, column, column)
  }
  const solution = Array<number>(size).fill(0)
  for (let index = size - 1; index >= 0; index--) {
    const row = rows[index] as number[]
    // Only the unknowns after this one are found; the others still stand at 0.
    solution[index] = ((row[size] as number) - dot(solution, row)) / (row[index] as number)
  }
  return solution
}

/** How many unknowns the rows determine; entries below the tolerance count as none. */
export function rankOf(matrix: readonly (readonly number[])[], tolerance: number): number {
  const rows = matrix.map((row) => [...row])
  let rank = 0
  for (let column = 0; column < (rows[0]?.length ?? 0); column++) {
    if (!(bringUpPivot(rows, rank, column) >= tolerance)) continue
    clearBelow(rows, rank, column)
    rank += 1
  }
  return rank
}

export function costOf(residuals: readonly number[]): number {
  return dot(residuals, residuals)
}

function plus<Params extends readonly number[]>(params: Params, step: readonly number[]): Params {
  return params.map((value, k) => value + (step[k] ?? 0)) as readonly number[] as Params
}

function damped(normal: readonly (readonly number[])[], damping: number): number[][] {
  return normal.map((row, index) =>
    row.map((value, k) => (k === index ? value * (1 + damping) + DIAGONAL_ADDITION : value)),
  )
}

/** Over the shorter list's length. */
function dot(a: readonly number[], b: readonly number[]): number {
  let sum = 0
  for (let k = 0; k < a.length && k < b.length; k++) sum += (a[k] as number) * (b[k] as number)
  return sum
}

/** Swaps the largest entry of the column, from the row on, into the row; answers its size. */
function bringUpPivot(rows: number[][], from: number, column: number): number {
  const sizeAt = (row: number) => Math.abs(rows[row]?.[column] ?? 0)
  let best = from
  for (let row = from + 1; row < rows.length; row++) if (sizeAt(row) > sizeAt(best)) best = row
  const pivotRow = rows[best]
  if (!pivotRow) return 0
  rows[best] = rows[from] as number[]
  rows[from] = pivotRow
  return Math.abs(pivotRow[column] as number)
}

function clearBelow(rows: number[][], pivotIndex: number, column: number): void {
  const pivotRow = rows[pivotIndex] as number[]
  for (const row of rows.slice(pivotIndex + 1)) {
    const factor = (row[column] as number) / (pivotRow[column] as number)
    for (let k = column; k < row.length; k++)
      row[k] = (row[k] as number) - factor * (pivotRow[k] as number)
  }
}
