// Where skirting, frames, sills, mullions, door leaves, handles and panes stand in a measured room.

import {
  type PlanPoint,
  pointOnWall,
  type RoomSpec,
  type SpecOpening,
  type SpecWall,
  wallPolyline,
} from '../../core/room-spec/index.ts'
import type { OpeningCovering } from '../../core/three-d-room/index.ts'
import type { DetailBar, DetailRole, RoomDetails } from './types.ts'

export const DETAIL = {
  skirting: { height: 0.07, depth: 0.014 },
  frame: { width: 0.06, depth: 0.11 },
  leaf: { depth: 0.04, gap: 0.012 },
  sillBoard: { height: 0.03, depth: 0.16 },
  /** One window leaf for about so many metres. */
  mullionEvery: 0.95,
}

/**
 * An opening of these types gets a pane and mullions, any other a leaf with a handle. The choice
 * of windows for daylight goes by the same list.
 */
export const GLAZED: readonly string[] = ['window', 'glass_door', 'glass_door_balcony']

const HALF_FRAME_M = DETAIL.frame.width / 2
const SHORTEST_SKIRTING_M = 0.02
/** An opening lower than this above the floor has no rail and no sill board. */
const ON_THE_FLOOR_M = 0.02
/** A narrower or lower opening is all frame. */
const SMALLEST_INSIDE_M = 0.05
const GLASS_DEPTH_M = 0.012
const MULLION = { width: 0.04, depth: 0.6 * DETAIL.frame.depth }
const HANDLE = { length: 0.12, height: 0.024, depth: 0.05, fromEdge: 0.09, fromFloor: 1 }

export const isGlazed = ({ type }: { type: string }) => GLAZED.includes(type)

/** As many as the project says; without a word of it, as many as the width asks for. */
export function openingLeafCount(
  { id, width }: { id?: string; width: number },
  settings: readonly OpeningCovering[] = [],
): number {
  const leaves = settings.find(({ openingId }) => openingId === id)?.leaves.length
  // `||` rather than `??`, so that an empty list of leaves also falls back to the width: 2.1 m
  // gives 2.04 / 0.95, rounded to 2 leaves, and a narrow opening still gets one.
  return leaves || Math.max(1, Math.round((width - DETAIL.frame.width) / DETAIL.mullionEvery))
}

export function describeRoomDetails(
  spec: RoomSpec,
  { openingCoverings = [] }: { openingCoverings?: readonly OpeningCovering[] } = {},
): RoomDetails {
  const bars = spec.walls.flatMap((wall) => {
    if (wall.arc) return roundSkirting(spec, wall)
    // Sorted because the skirting pairs the end of each door with the start of the next. `filter`
    // has made a new array, so the order in the spec stays as it is.
    const openings = spec.openings
      .filter(({ wallId }) => wallId === wall.id)
      .sort((one, other) => one.offset - other.offset)
    const bar = barsOn(spec, wall)
    return [
      ...skirtingBetween(wall, openings, bar),
      ...openings.flatMap((opening) => [
        ...frameOf(opening, bar),
        ...insideOf(opening, openingLeafCount(opening, openingCoverings), bar),
      ]),
    ]
  })
  // A role that is named in none of these calls would vanish from the result without an error.
  const of = (...roles: DetailRole[]) => bars.filter(({ role }) => roles.includes(role))
  return {
    skirting: of('skirting'),
    frames: of('frame', 'sill', 'mullion'),
    leaves: of('leaf', 'handle'),
    glass: of('glass'),
  }
}

const SKIRTING = {
  role: 'skirting',
  y0: 0,
  y1: DETAIL.skirting.height,
  depth: DETAIL.skirting.depth,
  inset: DETAIL.skirting.depth / 2,
} as const

/** Skirting along a curved wall, where no opening stands. */
function roundSkirting(spec: RoomSpec, { id, index, inward }: SpecWall): DetailBar[] {
  // Each point but the first is joined to the one before it, so n points give n - 1 bars.
  const line = wallPolyline(spec, index)
  return line.slice(1).map((b, at) => ({ ...SKIRTING, wallId: id, inward, a: line[at] ?? b, b }))
}

interface Place {
  role: DetailRole
  openingId?: string
  /** Along the wall; what reaches past its ends is cut off. */
  from: number
  to: number
  y0: number
  y1: number
  depth: number
  /**
   * From the wall's line to the middle of the bar's depth. Half the depth sets the bar's back
   * against the line; 0, the default, centres it there.
   */
  inset?: number
}
type BarOn = (place: Place) => DetailBar

function barsOn(spec: RoomSpec, wall: SpecWall): BarOn {
  // The clamp matters for frames at the very end of a wall, whose outer half would otherwise lie
  // beyond it.
  const at = (offset: number): PlanPoint =>
    pointOnWall(spec, wall.id, Math.max(0, Math.min(wall.length, offset))) ?? { x: 0, z: 0 }
  return ({ from, to, inset = 0, ...place }) => ({
    ...place,
    wallId: wall.id,
    inward: wall.inward,
    inset,
    a: at(from),
    b: at(to),
  })
}

/** Runs on under windows and stops at the frames of doors. */
function skirtingBetween(
  { length }: SpecWall,
  openings: readonly SpecOpening[],
  bar: BarOn,
): DetailBar[] {
  // Decided by the sill and not by the type: whatever opens lower than the skirting's upper edge
  // interrupts it, a glass door too.
  const doors = openings.filter(({ sill }) => sill <= DETAIL.skirting.height)
  // `starts` and `ends` are pairs of equal length. On a wall of 4 m with a door of 0.9 m at offset
  // 1, the skirting runs from 0 to 0.97 and from 1.93 to 4.
  const starts = [0, ...doors.map(({ offset, width }) => offset + width + HALF_FRAME_M)]
  const ends = [...doors.map(({ offset }) => offset - HALF_FRAME_M), length]
  return starts.flatMap((from, index) => {
    const to = ends[index] ?? length
    // Also drops the negative length before a door at offset 0, where the stretch would end at
    // -0.03.
    return to - from > SHORTEST_SKIRTING_M ? [bar({ ...SKIRTING, from, to })] : []
  })
}

function frameOf({ id, offset, width, sill, height }: SpecOpening, bar: BarOn): DetailBar[] {
  const [left, right, top] = [offset, offset + width, sill + height]
  const frame = { role: 'frame', openingId: id, depth: DETAIL.frame.depth } as const
  // The rails run between the jambs, while the jambs go up to the top rail's upper edge. So they
  // fill the corners and no faces overlap there.
  const inner = { from: left + HALF_FRAME_M, to: right - HALF_FRAME_M }
  const jambs = [left, right].map((middle) =>
    bar({
      ...frame,
      from: middle - HALF_FRAME_M,
      to: middle + HALF_FRAME_M,
      y0: sill,
      y1: top + HALF_FRAME_M,
    }),
  )
  // Frame parts are centred on the opening's edges: half their width covers the wall, the other
  // half narrows the opening.
  const rail = (y: number) =>
    bar({ ...frame, ...inner, y0: y - HALF_FRAME_M, y1: y + HALF_FRAME_M })
  if (sill <= ON_THE_FLOOR_M) return [...jambs, rail(top)]
  const { height: thickness, depth } = DETAIL.sillBoard
  const board = bar({
    role: 'sill',
    openingId: id,
    depth,
    inset: depth / 2,
    from: left - HALF_FRAME_M,
    to: right + HALF_FRAME_M,
    y0: sill - thickness,
    y1: sill,
  })
  return [...jambs, rail(top), rail(sill), board]
}

function insideOf(opening: SpecOpening, leafCount: number, bar: BarOn): DetailBar[] {
  const { id: openingId, offset, width, sill } = opening
  const from = offset + HALF_FRAME_M
  const to = offset + width - HALF_FRAME_M
  // Without a lower rail the inside begins at the sill itself.
  const y0 = sill <= ON_THE_FLOOR_M ? sill : sill + HALF_FRAME_M
  const y1 = sill + opening.height - HALF_FRAME_M
  // The frame takes 0.06 m of the width, so an opening narrower than 0.11 m has neither pane nor
  // leaf.
  if (to - from < SMALLEST_INSIDE_M || y1 - y0 < SMALLEST_INSIDE_M) return []
  if (!isGlazed(opening)) return leafOf(openingId, { from, to, y0, y1 }, bar)
  // Divides the full width and not the inside: three leaves in 2.1 m at offset 1 put the middles
  // at 1.7 and 2.4. A single leaf has no mullion.
  const mullions = Array.from({ length: leafCount - 1 }, (_, index) => {
    const middle = offset + (width * (index + 1)) / leafCount
    return bar({
      role: 'mullion',
      openingId,
      depth: MULLION.depth,
      y0,
      y1,
      from: middle - MULLION.width / 2,
      to: middle + MULLION.width / 2,
    })
  })
  // One pane spans all leaves; the mullions are deeper than the glass and stand out on both sides
  // of it.
  return [bar({ role: 'glass', openingId, from, to, y0, y1, depth: GLASS_DEPTH_M }), ...mullions]
}

function leafOf(
  openingId: string,
  inside: { from: number; to: number; y0: number; y1: number },
  bar: BarOn,
): DetailBar[] {
  const { depth, gap } = DETAIL.leaf
  // The handle sits near the end with the larger offset.
  const edge = inside.to - gap
  const middle = edge - HANDLE.fromEdge
  // Usually 1 m above the lower edge, but at least 0.2 m below the upper one: a door 2 m high from
  // the floor has it at 1 m, one of 0.8 m at 0.57.
  const height = Math.min(inside.y1 - 0.2, inside.y0 + HANDLE.fromFloor)
  return [
    bar({
      role: 'leaf',
      openingId,
      depth,
      from: inside.from + gap,
      to: edge,
      y0: inside.y0 + gap,
      y1: inside.y1 - gap,
    }),
    bar({
      role: 'handle',
      openingId,
      depth: HANDLE.depth,
      inset: depth / 2 + HANDLE.depth / 2,
      from: middle - HANDLE.length / 2,
      to: middle + HANDLE.length / 2,
      y0: height - HANDLE.height / 2,
      y1: height + HANDLE.height / 2,
    }),
  ]
}
