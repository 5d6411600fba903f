// Tells by plain elimination whether linear equations have a single solution. Slower than the fit's
// own solver, which asks here only when the answer is close.

/** Changes the rows. A column whose remaining entries all lie within the tolerance has no pivot. */
export function hasFullRank(rows: Float64Array[], tolerance: number): boolean {
  return rows.every((_, column) => {
    const pivotRow = takePivotRow(rows, column)
    const pivot = pivotRow[column] as number
    if (!(Math.abs(pivot) > tolerance)) return false
    for (let below = column + 1; below < rows.length; below++)
      subtractMultiple(rows[below] as Float64Array, pivotRow, column)
    return true
  })
}

/** Brings up the row with the largest entry in the column. */
function takePivotRow(rows: Float64Array[], column: number): Float64Array {
  let best = column
  for (let row = column + 1; row < rows.length; row++)
    if (sizeAt(rows, row, column) > sizeAt(rows, best, column)) best = row
  const pivotRow = rows[best] as Float64Array
  rows[best] = rows[column] as Float64Array
  rows[column] = pivotRow
  return pivotRow
}

function sizeAt(rows: readonly Float64Array[], row: number, column: number): number {
  return Math.abs(rows[row]?.[column] as number)
}

function subtractMultiple(row: Float64Array, pivotRow: Float64Array, column: number): void {
  const factor = (row[column] as number) / (pivotRow[column] as number)
  if (factor === 0) return
  for (let k = column; k < row.length; k++)
    row[k] = (row[k] as number) - factor * (pivotRow[k] as number)
}
