// A flat shape on the plan as triangles that all look up or all look down.

import earcut from 'earcut'
import type { PlanPoint } from '../core/room-spec/index.ts'

/** Answers three numbers of the outline's points for each triangle. */
export function triangulate(
  outline: readonly PlanPoint[],
  { faceUp }: { faceUp: boolean },
): number[] {
  const corners = earcut(outline.flatMap(({ x, z }) => [x, z]))
  const index: number[] = []
  for (let at = 0; at < corners.length; at += 3) {
    const [i = 0, j = 0, k = 0] = corners.slice(at, at + 3)
    const [p, q, r] = [outline[i], outline[j], outline[k]]
    if (!p || !q || !r) continue
    const looksUp = (q.z - p.z) * (r.x - p.x) - (q.x - p.x) * (r.z - p.z) > 0
    index.push(i, ...(looksUp === faceUp ? [j, k] : [k, j]))
  }
  return index
}
