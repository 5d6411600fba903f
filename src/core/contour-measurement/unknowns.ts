// Numbers the coordinates that the fit may move, so that points tied together by measurements stand
// close together. The rows of its equations then begin with long runs of zeros, which are skipped.
import { constrainedPoints, DERIVATIVES_PER_CONSTRAINT, type FitConstraint } from './constraints.ts'

export interface Unknowns {
  count: number
  /** The unknown behind each coordinate (x0, y0, x1, …); -1 for the three that hold the frame. */
  ofCoordinate: Int32Array
  /** The unknown behind each derivative of each constraint; -1 where there is none. */
  ofDerivative: Int32Array
  /** By row: the first column that can be other than zero. */
  firstColumn: Int32Array
  /** By row: where it lies in a packed matrix; column c of the row is at `rowStart + c`. */
  rowStart: Int32Array
  /** Entries of a packed matrix, which holds each row from its first column to the diagonal. */
  packedSize: number
}

export function arrangeUnknowns(
  pointCount: number,
  constraints: readonly FitConstraint[],
): Unknowns {
  const groups = constraints.map((constraint) => constrainedPoints(constraint))
  const ofCoordinate = new Int32Array(2 * pointCount).fill(-1)
  let count = 0
  for (const point of findCompactOrder(pointCount, groups)) {
    ofCoordinate[2 * point] = count++
    if (point !== 1) ofCoordinate[2 * point + 1] = count++
  }
  const ofDerivative = new Int32Array(constraints.length * DERIVATIVES_PER_CONSTRAINT).fill(-1)
  groups.forEach((group, index) => {
    group.forEach((point, place) => {
      const slot = index * DERIVATIVES_PER_CONSTRAINT + 2 * place
      ofDerivative[slot] = ofCoordinate[2 * point] as number
      ofDerivative[slot + 1] = ofCoordinate[2 * point + 1] as number
    })
  })
  return { count, ofCoordinate, ofDerivative, ...packRows(count, ofDerivative) }
}

function packRows(count: number, ofDerivative: Int32Array) {
  const firstColumn = Int32Array.from({ length: count }, (_, row) => row)
  for (let slot = 0; slot < ofDerivative.length; slot += DERIVATIVES_PER_CONSTRAINT) {
    const linked = ofDerivative
      .subarray(slot, slot + DERIVATIVES_PER_CONSTRAINT)
      .filter((unknown) => unknown >= 0)
    const first = Math.min(...linked)
    for (const row of linked) firstColumn[row] = Math.min(firstColumn[row] as number, first)
  }
  const rowStart = new Int32Array(count)
  let packedSize = 0
  firstColumn.forEach((first, row) => {
    rowStart[row] = packedSize - first
    packedSize += row - first + 1
  })
  return { firstColumn, rowStart, packedSize }
}

/** Tries a walk outward from every point (Cuthill–McKee) and keeps the order with the shortest rows. */
function findCompactOrder(pointCount: number, groups: readonly number[][]): number[] {
  const neighbours = linkPoints(pointCount, groups)
  let best: number[] = []
  let bestCost = Number.POSITIVE_INFINITY
  for (let start = 1; start < pointCount; start++) {
    const order = walkOutward(start, neighbours)
    const cost = solvingCost(order, neighbours)
    if (cost < bestCost) {
      best = order
      bestCost = cost
    }
  }
  return best
}

/** Point 0 holds the frame: it is never unknown and ties nothing together. */
function linkPoints(pointCount: number, groups: readonly number[][]): number[][] {
  const links = Array.from({ length: pointCount }, () => new Set<number>())
  for (const group of groups)
    for (const point of group)
      for (const other of group) if (other !== point && other !== 0) links[point]?.add(other)
  const degree = (point: number) => links[point]?.size ?? 0
  return links.map((others) => [...others].sort((a, b) => degree(a) - degree(b)))
}

function walkOutward(start: number, neighbours: readonly number[][]): number[] {
  const isSeen = new Uint8Array(neighbours.length)
  const order: number[] = []
  const visit = (point: number) => {
    if (isSeen[point]) return
    isSeen[point] = 1
    order.push(point)
  }
  let expanded = 0
  const expand = () => {
    while (expanded < order.length) neighbours[order[expanded++] as number]?.forEach(visit)
  }
  visit(start)
  expand()
  for (let point = 1; point < neighbours.length; point++) {
    visit(point)
    expand()
  }
  return order.reverse()
}

function solvingCost(order: readonly number[], neighbours: readonly number[][]): number {
  const placeOf = new Int32Array(neighbours.length)
  order.forEach((point, place) => {
    placeOf[point] = place
  })
  let cost = 0
  order.forEach((point, place) => {
    let first = place
    for (const other of neighbours[point] ?? []) first = Math.min(first, placeOf[other] as number)
    cost += (place - first) ** 2
  })
  return cost
}
