// The diagonals that, together with the sides, fix the shape of a room: with them a workshop can
// lay out the same ceiling from a tape measure alone.

import { contourHasArcs, contourOrientation, crossProduct, vertexAt } from './contour.ts'
import type { ContourVertex } from './types.ts'

export type Diagonal = [lowerIndex: number, higherIndex: number]

/** Cuts off one ear after another; with arcs, chords and sagittas fix the shape instead. */
export function triangulationDiagonals(vertices: readonly ContourVertex[]): Diagonal[] {
  if (!Array.isArray(vertices) || vertices.length < 4 || contourHasArcs(vertices)) return []
  const diagonals: Diagonal[] = []
  let ring = vertices.map((_, index) => index)
  while (ring.length > 3) {
    const ear = ring.findIndex((_, position) => isEar(vertices, ring, position))
    if (ear < 0) break
    const [previous, , next] = triple(ring, ear)
    diagonals.push([Math.min(previous, next), Math.max(previous, next)])
    ring = ring.toSpliced(ear, 1)
  }
  return diagonals
}

function triple(ring: number[], position: number): [number, number, number] {
  return [vertexAt(ring, position - 1), vertexAt(ring, position), vertexAt(ring, position + 1)]
}

function isEar(vertices: readonly ContourVertex[], ring: number[], position: number): boolean {
  const corners = triple(ring, position)
  const orientation = contourOrientation(vertices)
  const turn = (o: number, a: number, b: number) =>
    orientation * crossProduct(vertexAt(vertices, o), vertexAt(vertices, a), vertexAt(vertices, b))
  const [a, b, c] = corners
  if (turn(a, b, c) <= 0) return false
  const isInside = (p: number) => turn(a, b, p) > 0 && turn(b, c, p) > 0 && turn(c, a, p) > 0
  return !ring.some((index) => !corners.includes(index) && isInside(index))
}
