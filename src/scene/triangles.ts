// A flat shape on the plan as triangles that all look up or all look down.

import earcut from 'earcut'
import type { PlanPoint } from '../core/room-spec/index.ts'

type Polygon = readonly PlanPoint[]

/** Corners as numbers of the outline's points, then of the holes' points in their order. */
export function triangulate(
  outline: Polygon,
  { holes = [], faceUp }: { holes?: readonly Polygon[]; faceUp: boolean },
): number[] {
  const points = [outline, ...holes].flat()
  let start = outline.length
  const starts = holes.map((hole) => {
    const at = start
    start += hole.length
    return at
  })
  const corners = earcut(
    points.flatMap(({ x, z }) => [x, z]),
    starts,
  )
  const index: number[] = []
  for (let at = 0; at < corners.length; at += 3) {
    const [i = 0, j = 0, k = 0] = corners.slice(at, at + 3)
    const [p, q, r] = [points[i], points[j], points[k]]
    if (!p || !q || !r) continue
    const looksUp = (q.z - p.z) * (r.x - p.x) - (q.x - p.x) * (r.z - p.z) > 0
    index.push(i, ...(looksUp === faceUp ? [j, k] : [k, j]))
  }
  return index
}
