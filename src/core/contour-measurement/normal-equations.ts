// The linear equations behind each step of the fit. Their matrix is symmetric and mostly zeros, so
// it is kept packed (see unknowns.ts) and solved by Cholesky's method.
import { DERIVATIVES_PER_CONSTRAINT } from './constraints.ts'
import { hasFullRank } from './rank.ts'
import type { Unknowns } from './unknowns.ts'

/** A matrix taken apart into a triangle, with one over each entry of its diagonal. */
interface Factor {
  triangle: Float64Array
  inverseDiagonal: Float64Array
}

/** Share of the largest entry below which a pivot counts as none. */
const RANK_TOLERANCE = 1e-10

/** No measurement touches an unknown whose entry on the diagonal is no larger than this. */
const UNTOUCHED = 1e-28

/** Adds up what every constraint says about every pair of unknowns. */
export function buildMatrix(unknowns: Unknowns, derivatives: Float64Array): Float64Array {
  const { ofDerivative, rowStart, packedSize } = unknowns
  const matrix = new Float64Array(packedSize)
  for (let slot = 0; slot < derivatives.length; slot += DERIVATIVES_PER_CONSTRAINT) {
    for (let a = slot; a < slot + DERIVATIVES_PER_CONSTRAINT; a++) {
      const row = ofDerivative[a] as number
      if (row < 0) continue
      const start = rowStart[row] as number
      const derivative = derivatives[a] as number
      for (let b = slot; b < slot + DERIVATIVES_PER_CONSTRAINT; b++) {
        const column = ofDerivative[b] as number
        if (column < 0 || column > row) continue
        matrix[start + column] =
          (matrix[start + column] as number) + derivative * (derivatives[b] as number)
      }
    }
  }
  return matrix
}

/** Which way the misses grow: minus this is the right side of a step's equations. */
export function buildSlope(
  { count, ofDerivative }: Unknowns,
  derivatives: Float64Array,
  residuals: Float64Array,
): Float64Array {
  const slope = new Float64Array(count)
  for (let slot = 0; slot < derivatives.length; slot++) {
    const unknown = ofDerivative[slot] as number
    if (unknown < 0) continue
    const residual = residuals[Math.floor(slot / DERIVATIVES_PER_CONSTRAINT)] as number
    slope[unknown] = (slope[unknown] as number) + (derivatives[slot] as number) * residual
  }
  return slope
}

/** Damping shortens the step, and unknowns that no measurement touches stay where they are. */
export function factoriseDamped(unknowns: Unknowns, matrix: Float64Array, damping: number): Factor {
  return factorise(unknowns, matrix, (diagonal, taken) => {
    const pivot = diagonal + damping * (diagonal + 1e-6) - taken
    return pivot > 0 && diagonal > UNTOUCHED ? 1 / Math.sqrt(pivot) : 0
  })
}

function factorise(
  unknowns: Unknowns,
  matrix: Float64Array,
  invertPivot: (diagonal: number, taken: number) => number,
): Factor {
  const { count, firstColumn, rowStart, packedSize } = unknowns
  const triangle = new Float64Array(packedSize)
  const inverseDiagonal = new Float64Array(count)
  for (let row = 0; row < count; row++) {
    const start = rowStart[row] as number
    const first = firstColumn[row] as number
    let taken = 0
    for (let column = first; column < row; column++) {
      const otherStart = rowStart[column] as number
      let sum = matrix[start + column] as number
      for (let k = Math.max(first, firstColumn[column] as number); k < column; k++)
        sum -= (triangle[start + k] as number) * (triangle[otherStart + k] as number)
      sum *= inverseDiagonal[column] as number
      triangle[start + column] = sum
      taken += sum * sum
    }
    inverseDiagonal[row] = invertPivot(matrix[start + row] as number, taken)
  }
  return { triangle, inverseDiagonal }
}

export function solveFactorised(
  { count, firstColumn, rowStart }: Unknowns,
  { triangle, inverseDiagonal }: Factor,
  rightSide: Float64Array,
): Float64Array {
  const solution = Float64Array.from(rightSide)
  for (let row = 0; row < count; row++) {
    const start = rowStart[row] as number
    let sum = solution[row] as number
    for (let column = firstColumn[row] as number; column < row; column++)
      sum -= (triangle[start + column] as number) * (solution[column] as number)
    solution[row] = sum * (inverseDiagonal[row] as number)
  }
  for (let row = count - 1; row >= 0; row--) {
    const start = rowStart[row] as number
    const value = (solution[row] as number) * (inverseDiagonal[row] as number)
    solution[row] = value
    for (let column = firstColumn[row] as number; column < row; column++)
      solution[column] = (solution[column] as number) - (triangle[start + column] as number) * value
  }
  return solution
}

/**
 * How far each unknown may stray per millimetre of measuring error, squared (the diagonal of the
 * inverse matrix), or null when the measurements leave the shape free to move.
 */
export function findVariances(unknowns: Unknowns, matrix: Float64Array): Float64Array | null {
  const { count, rowStart } = unknowns
  let scale = 1e-12
  for (let row = 0; row < count; row++)
    scale = Math.max(scale, matrix[(rowStart[row] as number) + row] as number)
  // Rounding can make a pivot negative; its unknown then counts as barely held.
  const factor = factorise(unknowns, matrix, (diagonal, taken) => {
    return 1 / Math.sqrt(Math.max(diagonal - taken, scale * Number.EPSILON))
  })
  const variances = invertDiagonal(unknowns, factor)
  // Where every direction is held this firmly, elimination in any order finds all its pivots. Nearer to the limit the
  // order matters, and elimination in walk order decides.
  const spread = variances.reduce((sum, variance) => sum + variance, 0)
  const isClearlyHeld = 1 / spread > scale * RANK_TOLERANCE * Math.sqrt(count)
  const isHeld =
    isClearlyHeld || hasFullRank(unpackInWalkOrder(unknowns, matrix), scale * RANK_TOLERANCE)
  return isHeld ? variances : null
}

function invertDiagonal(
  { count, firstColumn, rowStart }: Unknowns,
  { triangle, inverseDiagonal }: Factor,
): Float64Array {
  const column = new Float64Array(count)
  return Float64Array.from({ length: count }, (_, unknown) => {
    const own = inverseDiagonal[unknown] as number
    column[unknown] = own
    let sumOfSquares = own * own
    for (let row = unknown + 1; row < count; row++) {
      const start = rowStart[row] as number
      let sum = 0
      for (let k = Math.max(unknown, firstColumn[row] as number); k < row; k++)
        sum -= (triangle[start + k] as number) * (column[k] as number)
      sum *= inverseDiagonal[row] as number
      column[row] = sum
      sumOfSquares += sum * sum
    }
    return sumOfSquares
  })
}

function unpackInWalkOrder(unknowns: Unknowns, matrix: Float64Array): Float64Array[] {
  const { ofCoordinate, firstColumn, rowStart } = unknowns
  const inWalkOrder = Array.from(ofCoordinate.filter((unknown) => unknown >= 0))
  return inWalkOrder.map((a) =>
    Float64Array.from(inWalkOrder, (b) => {
      const row = Math.max(a, b)
      const column = Math.min(a, b)
      const isPacked = column >= (firstColumn[row] as number)
      return isPacked ? (matrix[(rowStart[row] as number) + column] as number) : 0
    }),
  )
}
