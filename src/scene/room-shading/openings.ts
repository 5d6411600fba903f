// The shades along floor and ceiling stop at the openings in their way. The wall above a window, or below one, would be
// a pale patch with sharp edges: it gets its part of the shade here.

import {
  type PlanPoint,
  pointOnWall,
  type RoomSpec,
  type SpecOpening,
} from '../../core/room-spec/index.ts'
import { type Corner, SHADE, type ShadeStrip } from './index.ts'

const THINNEST_M = 0.01

/** `drop`: how far the new ceiling hangs below the existing one. */
export function shadesAtOpenings(spec: RoomSpec, drop: number): ShadeStrip[] {
  return spec.walls.flatMap(({ id, inward, segments }) => {
    const own = spec.openings.filter(({ wallId }) => wallId === id)
    return segments.flatMap(({ from, to, height }) =>
      columnsOf(own, from, to).flatMap(({ ends, openings }) => {
        const [a, b] = ends.map((offset) => pointOnWall(spec, id, offset))
        if (!a || !b) return []
        const top = height - drop
        const head = Math.max(...openings.map((one) => one.sill + one.height))
        const sill = Math.min(...openings.map((one) => one.sill))
        return [
          ...shade('wallTop', [a, b], { wallId: id, inward, joint: top, end: head }),
          ...shade('wall', [a, b], { wallId: id, inward, joint: 0, end: sill }),
        ]
      }),
    )
  })
}

/** Stretches of wall with the same openings: windows and balcony doors often stand side by side and share a frame. */
function columnsOf(openings: readonly SpecOpening[], from: number, to: number) {
  const spans = openings.map((opening) => ({
    opening,
    start: Math.max(from, opening.offset - SHADE.frame),
    end: Math.min(to, opening.offset + opening.width + SHADE.frame),
  }))
  const cuts = spans.flatMap(({ start, end }) => [start, end]).sort((one, other) => one - other)
  return cuts.slice(1).flatMap((end, index) => {
    const start = cuts[index] ?? end
    const middle = (start + end) / 2
    const covering = spans.filter((span) => span.start < middle && middle < span.end)
    return end - start > THINNEST_M && covering.length > 0
      ? [{ ends: [start, end], openings: covering.map(({ opening }) => opening) }]
      : []
  })
}

function shade(
  kind: ShadeStrip['kind'],
  [a, b]: [PlanPoint, PlanPoint],
  { wallId, inward, joint, end }: { wallId: string; inward: PlanPoint; joint: number; end: number },
): ShadeStrip[] {
  const away = kind === 'wallTop' ? joint - end : end - joint
  // An opening out of the shade's reach did not stop it.
  if (away < THINNEST_M || away >= SHADE.reach) return []
  const at = ({ x, z }: PlanPoint, y: number): Corner => [
    x + inward.x * SHADE.lift,
    y,
    z + inward.z * SHADE.lift,
  ]
  const faded = away / SHADE.reach
  const corners: ShadeStrip['corners'] = [at(a, joint), at(b, joint), at(b, end), at(a, end)]
  return [{ kind, wallId, corners, v: [0, 0, faded, faded] }]
}
