// Solves systems of linear equations of any kind, by elimination. Slow but sure: the fit turns to it
// only where its own fast solver cannot tell whether a system has one solution.

/**
 * Gauss–Jordan elimination with partial pivoting. Unknowns whose column holds nothing above the
 * tolerance stay 0 and do not count for the rank.
 */
export function solveLinear(
  matrix: readonly ArrayLike<number>[],
  rightSide: ArrayLike<number>,
  pivotTolerance: number,
): { solution: number[]; rank: number } {
  const size = matrix.length
  const rows = matrix.map((row, index) =>
    Float64Array.from([...Array.from(row), rightSide[index] ?? 0]),
  )
  const pivotColumns: number[] = []
  for (let column = 0; column < size && pivotColumns.length < size; column++) {
    const target = pivotColumns.length
    const best = findPivotRow(rows, target, column)
    if (!(Math.abs(entry(rows, best, column)) > pivotTolerance)) continue
    swapRows(rows, target, best)
    clearColumn(rows, target, column)
    pivotColumns.push(column)
  }
  const solution = new Array<number>(size).fill(0)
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
    const factor = (row[column] as number) / (pivot[column] as number)
    if (row === pivot || factor === 0) continue
    for (let k = column; k < row.length; k++)
      row[k] = (row[k] as number) - factor * (pivot[k] as number)
  }
}
