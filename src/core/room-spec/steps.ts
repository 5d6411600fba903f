// The vertical seams between ceilings of different heights inside the room.

import {
  crossingParams,
  dist,
  EPS,
  leftNormal,
  lerp,
  type Polygon,
  pointInPolygon,
  polygonEdges,
  uniqueSorted,
} from './polygons.ts'
import type { CeilingStep, PlanPoint } from './types.ts'
import { beside, heightAt, type Level } from './zones.ts'

const SHORTEST_STEP = 1e-6

export function findSteps(
  levels: readonly Level[],
  baseHeight: number,
  outline: Polygon,
): CeilingStep[] {
  const steps: CeilingStep[] = []
  const known = new Set<string>()
  const roomEdges = polygonEdges(outline)
  for (const level of levels) {
    const others = levels.filter((other) => other !== level)
    const lines = [...roomEdges, ...others.flatMap((other) => polygonEdges(other.boundary))]
    for (const [a, b] of polygonEdges(level.boundary)) {
      if (dist(a, b) < SHORTEST_STEP) continue
      for (const [from, to] of stretches(a, b, lines)) {
        const sides = heightsBeside(from, to, levels, baseHeight, outline)
        // Two levels that share an edge have one seam.
        const key = [placeKey(from), placeKey(to)].sort().join('|')
        if (!sides || known.has(key)) continue
        known.add(key)
        steps.push({ zoneId: level.id, a: from, b: to, ...sides })
      }
    }
  }
  return steps
}

/** The pieces of a → b between the places where other lines meet it. */
function stretches(a: PlanPoint, b: PlanPoint, lines: readonly [PlanPoint, PlanPoint][]) {
  const cuts = uniqueSorted(lines.flatMap(([c, d]) => crossingParams(a, b, c, d)))
  return cuts
    .slice(1)
    .map((to, index): [PlanPoint, PlanPoint] => [lerp(a, b, cuts[index] ?? 0), lerp(a, b, to)])
}

/** Null where the line runs along a wall or where both ceilings are equally high. */
function heightsBeside(
  a: PlanPoint,
  b: PlanPoint,
  levels: readonly Level[],
  baseHeight: number,
  outline: Polygon,
): Pick<CeilingStep, 'low' | 'high' | 'lowSide'> | null {
  const middle = lerp(a, b, 0.5)
  const toLeft = leftNormal(a, b)
  const toRight = leftNormal(b, a)
  const [left, right] = [beside(middle, toLeft), beside(middle, toRight)]
  if (!pointInPolygon(left, outline) || !pointInPolygon(right, outline)) return null
  const leftHeight = heightAt(levels, baseHeight, left)
  const rightHeight = heightAt(levels, baseHeight, right)
  if (Math.abs(leftHeight - rightHeight) < EPS) return null
  return {
    low: Math.min(leftHeight, rightHeight),
    high: Math.max(leftHeight, rightHeight),
    lowSide: leftHeight < rightHeight ? toLeft : toRight,
  }
}

function placeKey({ x, z }: PlanPoint): string {
  // A hair below zero is written "-0.00000", which would make a second seam of the same one.
  const write = (value: number) => value.toFixed(5).replace('-0.00000', '0.00000')
  return `${write(x)},${write(z)}`
}
