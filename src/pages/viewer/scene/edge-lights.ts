// Where the light of a floating ceiling comes from. A phone can draw few lights, so each wall has one as long as
// itself; what is left over goes to the curved walls, which one straight light can't follow.

import type { PlanPoint } from '../../../core/room-spec/index.ts'
import { dist } from '../../../core/room-spec/polygons.ts'
import type { CeilingEdge } from '../../../core/three-d-room/index.ts'

interface EdgeLight {
  a: PlanPoint
  b: PlanPoint
  /** Of the existing ceiling. */
  height: number
}

/** Groups the edges by their wall, which has several where it is curved, or where its ceiling has steps. */
export function edgesByWall(edges: readonly CeilingEdge[]): CeilingEdge[][] {
  const ids = [...new Set(edges.map(({ wallId }) => wallId))]
  return ids.map((id) => edges.filter(({ wallId }) => wallId === id))
}

const longestFirst = (edges: readonly CeilingEdge[]) =>
  edgesByWall(edges)
    .map((own) => ({ own, length: lengthOf(own), lights: 1 }))
    .sort((one, other) => other.length - one.length)

/** The ids of the walls for which no light is left. */
export const wallsWithoutLight = (edges: readonly CeilingEdge[], most: number): string[] =>
  longestFirst(edges)
    .slice(most)
    .flatMap(({ own }) => own.slice(0, 1).map(({ wallId }) => wallId))

export function edgeLights(edges: readonly CeilingEdge[], most: number): EdgeLight[] {
  const walls = longestFirst(edges).slice(0, most)
  const curved = walls.filter(({ own }) => isCurved(own))
  for (let spare = most - walls.length; spare > 0 && curved.length > 0; spare -= 1) {
    const darkest = curved.reduce((best, wall) =>
      wall.length / wall.lights > best.length / best.lights ? wall : best,
    )
    darkest.lights += 1
  }
  return walls.flatMap(({ own, lights }) => lightsAlong(own, lights))
}

function lightsAlong(edges: readonly CeilingEdge[], count: number): EdgeLight[] {
  const share = edges.length / count
  return Array.from({ length: count }, (_, index) => index).flatMap((index) => {
    const part = edges.slice(Math.round(index * share), Math.round((index + 1) * share))
    const [first, last] = [part[0], part.at(-1)]
    // At the highest part, the light comes down through a lower canvas; from a lower one it would not reach up.
    return first && last
      ? [{ a: first.a, b: last.b, height: Math.max(...part.map(({ height }) => height)) }]
      : []
  })
}

const lengthOf = (edges: readonly CeilingEdge[]) =>
  edges.reduce((sum, { a, b }) => sum + dist(a, b), 0)

function isCurved(edges: readonly CeilingEdge[]): boolean {
  const [first, last] = [edges[0], edges.at(-1)]
  return !!first && !!last && lengthOf(edges) > dist(first.a, last.b) * 1.001
}
