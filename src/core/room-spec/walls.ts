// The room's walls with the ceiling height along each of them.

import { pointOnCircle } from '../measurement-plan/contour.ts'
import { edgeLabel } from '../measurement-plan/index.ts'
import type { ArcGeometry, ContourEdge } from '../measurement-plan/types.ts'
import type { Checked } from '../unknown-values.ts'
import { toPlan } from './outline.ts'
import {
  boxesOverlap,
  boxOf,
  crossingParams,
  distanceToSegment,
  EPS,
  insideConvex,
  leftNormal,
  lerp,
  polygonEdges,
  segmentsCross,
  uniqueSorted,
} from './polygons.ts'
import type { PlanPoint, SpecWall, WallSegment } from './types.ts'
import { beside, heightAt, type Level } from './zones.ts'

/**
 * One chord per degree strays from the arc by about 0.04 mm for each metre of radius, little
 * beside the 1 mm that counts as touching.
 */
const ARC_STEP_RAD = Math.PI / 180
const MIN_ARC_PARTS = 8
const TOUCHES_ARC = 1e-3
const FAR_FROM_ARC = 0.1
const ARC_INSIDE_TOLERANCE = -1e-6

const touchesArc = (levelId: string, wallLabel: string) =>
  `Уровень потолка «${levelId}» касается стены-дуги ${wallLabel} — в этой версии уровень другой высоты не может примыкать к дуге.`

interface Ceilings {
  levels: readonly Level[]
  baseHeight: number
}

/**
 * Either all walls or one error: a level that touches an arc refuses the whole result, because an
 * arc wall carries a single height.
 */
export function buildWalls(
  edges: readonly ContourEdge[],
  winding: number,
  ceilings: Ceilings,
): Checked<SpecWall[]> {
  const walls = edges.map((edge) => buildWall(edge, edges.length, winding, ceilings))
  const touching = edges.flatMap(({ arc, index }) => {
    if (!arc) return []
    const line = arcLine(arc)
    return ceilings.levels
      .filter((level) => levelTouchesArc(level, line))
      .map((level) => touchesArc(level.id, edgeLabel(index, edges.length)))
  })
  // With several touches the last one is reported, in the order of the walls and then of the
  // levels.
  const error = touching.at(-1)
  return error === undefined ? { value: walls } : { error }
}

function buildWall(
  { index, from, to, arc, lengthMm }: ContourEdge,
  count: number,
  winding: number,
  ceilings: Ceilings,
): SpecWall {
  const [a, b] = [toPlan(from), toPlan(to)]
  const length = lengthMm / 1000
  // The left of a → b faces the room for one winding only; for the other the ends are swapped.
  const inward = winding > 0 ? leftNormal(a, b) : leftNormal(b, a)
  return {
    id: from.id,
    index,
    label: edgeLabel(index, count),
    fromVertexId: from.id,
    toVertexId: to.id,
    length,
    chord: arc ? arc.chordMm / 1000 : length,
    arc:
      arc && from.arc
        ? {
            sagitta: from.arc.sagittaMm / 1000,
            side: from.arc.side,
            radius: arc.radiusMm / 1000,
            theta: arc.thetaRad,
          }
        : null,
    inward,
    segments: arc
      ? [{ from: 0, to: length, height: ceilings.baseHeight }]
      : wallSegments(a, b, length, inward, ceilings),
  }
}

/**
 * Cuts the wall where level borders meet it and asks for the ceiling over each piece. Cuts are
 * shares of the wall: 0, 0.25, 0.75 and 1 on a 4 m wall give pieces from 0 to 1, 1 to 3 and 3 to 4
 * m.
 */
function wallSegments(
  a: PlanPoint,
  b: PlanPoint,
  length: number,
  inward: PlanPoint,
  { levels, baseHeight }: Ceilings,
): WallSegment[] {
  const borders = levels.flatMap((level) => polygonEdges(level.boundary))
  const cuts = uniqueSorted(borders.flatMap(([c, d]) => crossingParams(a, b, c, d)))
  const segments: WallSegment[] = []
  for (const [index, end] of cuts.slice(1).entries()) {
    const start = cuts[index] ?? 0
    // Asked just inside the room, as the wall's own line may also be a level's border, where the
    // answer would hang on rounding.
    const height = heightAt(levels, baseHeight, beside(lerp(a, b, (start + end) / 2), inward))
    const last = segments.at(-1)
    // Neighbouring pieces of equal height become one, so a cut without a change of height leaves
    // no seam.
    if (last && Math.abs(last.height - height) <= EPS) last.to = end * length
    else segments.push({ from: start * length, to: end * length, height })
  }
  return segments
}

function arcLine(arc: ArcGeometry): PlanPoint[] {
  // A turn of 60.5° gets 61 parts and so 62 points; a turn of 5° still gets 8 parts.
  const count = Math.max(MIN_ARC_PARTS, Math.ceil(arc.thetaRad / ARC_STEP_RAD))
  return Array.from({ length: count + 1 }, (_, k) => {
    const angle = arc.startAngle + (arc.direction * arc.thetaRad * k) / count
    return toPlan(pointOnCircle(arc.center, arc.radiusMm, angle))
  })
}

/**
 * The boxes rule out distant levels cheaply. After that any one sign is enough: a point of the arc
 * inside the level, a corner of the level on a chord, or two lines that cross.
 */
function levelTouchesArc({ boundary, orientation }: Level, line: readonly PlanPoint[]): boolean {
  if (!boxesOverlap(boxOf(boundary), boxOf(line), FAR_FROM_ARC)) return false
  const borders = polygonEdges(boundary)
  // The last edge would join the arc's two ends straight across, and a level meeting only that
  // line does not touch the wall.
  const chords = polygonEdges(line).slice(0, -1)
  return (
    line.some((point) => insideConvex(point, boundary, orientation, ARC_INSIDE_TOLERANCE)) ||
    chords.some(
      ([a, b]) =>
        boundary.some((point) => distanceToSegment(point, a, b) <= TOUCHES_ARC) ||
        borders.some(([c, d]) => segmentsCross(a, b, c, d)),
    )
  )
}
