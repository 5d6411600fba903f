// The diagonals that, together with the sides, fix the shape of a room: with them a workshop can
// lay out the same ceiling from a tape measure alone.

import { contourHasArcs, contourOrientation, crossProduct, direction, vertexAt } from './contour.ts'
import { pointInRing, ringSegments, segmentsIntersect } from './crossings.ts'
import type { ContourVertex, Point } from './types.ts'

export type Diagonal = [lowerIndex: number, higherIndex: number]

/** Cuts off one ear after another. A room with arcs gets none: its chords and sagittas fix the shape. */
export function triangulationDiagonals(
  vertices: readonly ContourVertex[],
  { mayTouchCorners = true } = {},
): Diagonal[] {
  if (!Array.isArray(vertices) || vertices.length < 4 || contourHasArcs(vertices)) return []
  const diagonals: Diagonal[] = []
  let ring = vertices.map((_, index) => index)
  while (ring.length > 3) {
    const ear = ring.findIndex((_, position) => isEar(vertices, ring, position, mayTouchCorners))
    if (ear < 0) break
    const [previous, , next] = triple(ring, ear)
    diagonals.push([Math.min(previous, next), Math.max(previous, next)])
    ring = ring.toSpliced(ear, 1)
  }
  return diagonals
}

/**
 * The diagonals by which a canvas is cut. Lengths on paper are rounded, and flat triangles would make centimetres of
 * it, so that two of them take the other diagonal of their four corners. A diagonal that runs through a further corner
 * would only repeat the lengths on its way. The ends of an arc are corners like any other.
 */
export function cuttingDiagonals(vertices: readonly ContourVertex[]): Diagonal[] {
  const corners = vertices.map(({ id, xMm, yMm }) => ({ id, xMm, yMm }))
  let diagonals = triangulationDiagonals(corners, { mayTouchCorners: false })
  // Each round leaves fewer flat triangles; corners that only arcs keep apart might never come to an end.
  for (let round = 0; round < corners.length; round += 1) {
    const before = diagonals
    for (const ends of before) diagonals = withoutFlat(corners, diagonals, ends)
    if (diagonals === before) break
  }
  return diagonals
}

/** Whether a tape reaches from one corner to the other through the room, past walls and further corners. */
export function isInnerDiagonal(corners: readonly Point[], a: number, b: number): boolean {
  if ([0, 1, corners.length - 1].includes(Math.abs(a - b))) return false
  const [from, to] = [vertexAt(corners, a), vertexAt(corners, b)]
  const walls = ringSegments(corners)
  const middle = { xMm: (from.xMm + to.xMm) / 2, yMm: (from.yMm + to.yMm) / 2 }
  return (
    pointInRing(middle, walls) &&
    walls.every(
      (wall) =>
        [wall.from, wall.to].some((end) => end === from || end === to) ||
        !segmentsIntersect(from, to, wall.from, wall.to),
    )
  )
}

function withoutFlat(corners: readonly ContourVertex[], diagonals: Diagonal[], ends: Diagonal) {
  const isLinked = (a: number, b: number) =>
    [1, corners.length - 1].includes(Math.abs(a - b)) ||
    diagonals.some((diagonal) => diagonal.includes(a) && diagonal.includes(b))
  const [one, other] = [...corners.keys()].filter(
    (corner) => !ends.includes(corner) && ends.every((end) => isLinked(corner, end)),
  )
  if (one === undefined || other === undefined) return diagonals
  const isFlat = angleAt(corners, one, ends) + angleAt(corners, other, ends) > Math.PI + 1e-6
  if (!isFlat) return diagonals
  return diagonals.map((diagonal): Diagonal => (diagonal === ends ? [one, other] : diagonal))
}

function angleAt(corners: readonly ContourVertex[], corner: number, [a, b]: Diagonal): number {
  const from = direction(vertexAt(corners, corner), vertexAt(corners, a))
  const to = direction(vertexAt(corners, corner), vertexAt(corners, b))
  return Math.acos(Math.max(-1, Math.min(1, from.x * to.x + from.y * to.y)))
}

function triple(ring: number[], position: number): [number, number, number] {
  return [vertexAt(ring, position - 1), vertexAt(ring, position), vertexAt(ring, position + 1)]
}

function isEar(
  vertices: readonly ContourVertex[],
  ring: number[],
  position: number,
  mayTouchCorners: boolean,
): boolean {
  const corners = triple(ring, position)
  const orientation = contourOrientation(vertices)
  const turn = (o: number, a: number, b: number) =>
    orientation * crossProduct(vertexAt(vertices, o), vertexAt(vertices, a), vertexAt(vertices, b))
  const [a, b, c] = corners
  if (turn(a, b, c) <= 0) return false
  const isInTheWay = (p: number) => {
    const depth = Math.min(turn(a, b, p), turn(b, c, p), turn(c, a, p))
    return mayTouchCorners ? depth > 0 : depth >= 0
  }
  return !ring.some((index) => !corners.includes(index) && isInTheWay(index))
}
