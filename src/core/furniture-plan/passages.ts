// The way through every door, which furniture from photos must leave free.

import { itemCorners, type PlanItem, rotatedRectanglesOverlap } from '../plan-items.ts'
import type { PlanPoint } from '../room-spec/types.ts'
import { toDegrees } from '../vectors.ts'
import { wallFrame } from './plan.ts'
import type { AnalysisPlan } from './types.ts'
import { numberOf } from './values.ts'

export interface PassageZone extends Required<PlanItem> {
  wall: string
  /** Of a balcony door it is enough to leave a part free: it is as wide as a window. */
  kind: 'balcony' | 'door'
  u: PlanPoint
  /** The wall's first corner, from which `from` and `to` are measured. */
  origin: PlanPoint
  from: number
  to: number
}

const PASSAGE_TYPES = ['door', 'glass_door', 'glass_door_balcony']
const PASSAGE_DEPTH_M = 0.6
export const PASSAGE_MIN_FREE_M = 0.6
/** One walks under what hangs higher. */
const OVERHEAD_M = 2.1

export function passageZones({ openings, walls }: AnalysisPlan): PassageZone[] {
  return openings.flatMap(({ wall: label, type, from, width }) => {
    const wall = walls.find((one) => one.label === label)
    if (!wall || !PASSAGE_TYPES.includes(type) || !(width > 0)) return []
    const { from: origin, inward } = wall
    const { u } = wallFrame(wall)
    const middle = from + width / 2
    return {
      wall: label,
      kind: type === 'glass_door_balcony' ? 'balcony' : 'door',
      u,
      origin,
      from,
      to: from + width,
      x: origin.x + u.x * middle + (inward.x * PASSAGE_DEPTH_M) / 2,
      z: origin.z + u.z * middle + (inward.z * PASSAGE_DEPTH_M) / 2,
      width,
      depth: PASSAGE_DEPTH_M,
      rotationY: toDegrees(Math.atan2(-u.z, u.x)),
    }
  })
}

/** The widest stretch of the opening that all the items together leave free. */
export function balconyFreeGap(zone: PassageZone, items: readonly PlanItem[]): number {
  const { origin, u } = zone
  const blocked = items
    .filter((item) => rotatedRectanglesOverlap(item, zone))
    .map((item) => {
      const along = itemCorners(item).map(({ x, z }) => (x - origin.x) * u.x + (z - origin.z) * u.z)
      return [
        Math.max(zone.from, Math.min(...along)),
        Math.min(zone.to, Math.max(...along)),
      ] as const
    })
    .filter(([start, end]) => end > start)
    .sort(([one], [other]) => one - other)
  let gap = 0
  let cursor = zone.from
  for (const [start, end] of blocked) {
    gap = Math.max(gap, start - cursor)
    cursor = Math.max(cursor, end)
  }
  return Math.max(gap, zone.to - cursor)
}

/** Only the passages that the item itself stands in: what others block is not its fault. */
export const keepsZonesClear = (
  item: PlanItem,
  others: readonly PlanItem[],
  zones: readonly PassageZone[],
): boolean =>
  zones.every(
    (zone) =>
      !rotatedRectanglesOverlap(item, zone) ||
      (zone.kind === 'balcony' && balconyFreeGap(zone, [...others, item]) >= PASSAGE_MIN_FREE_M),
  )

type HungItem = PlanItem & { elevation?: unknown }

const hangsOverhead = ({ elevation }: HungItem) => numberOf(elevation) >= OVERHEAD_M

export function keepsPassagesClear(
  item: HungItem,
  others: readonly HungItem[] | null | undefined,
  plan: AnalysisPlan,
): boolean {
  if (hangsOverhead(item)) return true
  const standing = (others ?? []).filter((other) => !hangsOverhead(other))
  return keepsZonesClear(item, standing, passageZones(plan))
}
