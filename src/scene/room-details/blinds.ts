// Where the roller blinds of a room hang and how far they are lowered.

import { pointOnWall, type RoomSpec, type SpecOpening } from '../../core/room-spec/index.ts'
import { canBeCovered, type OpeningCovering } from '../../core/three-d-room/index.ts'
import { openingLeafCount } from './details.ts'
import type { RollerBlindPanel } from './types.ts'

interface BlindOptions {
  /** How far the new ceiling hangs below the existing one. */
  drop?: number
  /** For every window; without it each follows its own setting. */
  covering?: OpeningCovering['covering'] | undefined
  openingCoverings?: readonly OpeningCovering[]
}

const ABOVE_OPENING_M = 0.02
const BELOW_CEILING_M = 0.012
const BELOW_TOP_M = 0.04
const LOWEST_M = 0.08
/**
 * Has to agree with the limit of the same name where the meshes are built: if it were larger here,
 * a blind that is fully up would still get two rows of cloth.
 */
const ROLLED_UP_M = 0.05
/** How far a blind without a setting is lowered. */
const USUAL_LEVEL = 0.42
const SIDE_GAPS_M = 0.04
const NARROWEST_M = 0.02
const FROM_WALL_M = 0.045

export function describeRollerBlinds(
  spec: RoomSpec,
  { drop = 0, covering, openingCoverings = [] }: BlindOptions = {},
): RollerBlindPanel[] {
  return spec.openings.filter(canBeCovered).flatMap((opening) => {
    const setting = openingCoverings.find(({ openingId }) => openingId === opening.id)
    // A covering for all windows wins over the opening's own, but the levels below still come from
    // the opening's setting.
    if ((covering ?? setting?.covering) !== 'roller') return []
    const leaves = openingLeafCount(opening, openingCoverings)
    const levels = Array.from({ length: leaves }, (_, i) => setting?.leaves[i] ?? USUAL_LEVEL)
    return panelsOf(spec, opening, levels, drop)
  })
}

function panelsOf(
  spec: RoomSpec,
  { id: openingId, wallId, offset, width, sill, height }: SpecOpening,
  levels: readonly number[],
  drop: number,
): RollerBlindPanel[] {
  const wall = spec.walls.find((one) => one.id === wallId)
  const start = pointOnWall(spec, wallId, 0)
  const end = wall && pointOnWall(spec, wallId, wall.length)
  if (!start || !end) return []
  // Only the stretches of wall that overlap the opening count, and the lowest of them limits the
  // blind.
  const ceilings = wall.segments
    .filter((segment) => segment.to > offset && segment.from < offset + width)
    .map((segment) => segment.height - drop - BELOW_CEILING_M)
  // With a sill at 0.9, a height of 1.4 and a ceiling at 2.7 the top is 2.32. That leaves 1.38 m
  // to lower, and a level of 0.42 makes a blind of 0.58 m.
  const top = Math.min(sill + height + ABOVE_OPENING_M, ...ceilings)
  const available = Math.min(height, top - sill - BELOW_TOP_M)
  const each = width / levels.length
  if (available < LOWEST_M || each - SIDE_GAPS_M <= NARROWEST_M) return []
  // Negative because a positive turn about y swings the x axis towards negative z.
  const angle = -Math.atan2(end.z - start.z, end.x - start.x)
  return levels.flatMap((level, index) => {
    const middle = pointOnWall(spec, wallId, offset + each * (index + 0.5))
    if (!middle) return []
    const position = {
      x: middle.x + wall.inward.x * FROM_WALL_M,
      z: middle.z + wall.inward.z * FROM_WALL_M,
    }
    // Even at level 0 the cassette and the bar need this much.
    const lowered = Math.max(ROLLED_UP_M, available * level)
    const place = { top, position, a: middle, inward: wall.inward, angle }
    return [{ openingId, width: each - SIDE_GAPS_M, height: lowered, ...place }]
  })
}
