// Where a room is a little darker: along its joints and under its furniture. Flat see-through shapes do
// it, since a phone has no power left for an effect over the whole picture.

import type { PlanPoint, SpecOpening, SpecVertex, SpecWall } from '../../core/room-spec/index.ts'
import { dist, pointInPolygon } from '../../core/room-spec/polygons.ts'
import type { CeilingEdge } from '../../core/three-d-room/index.ts'

export type Corner = [x: number, y: number, z: number]

export interface ShadeStrip {
  kind: 'floor' | 'ceiling' | 'wall' | 'wallTop'
  /** Only for a strip along the top or the foot of a wall. */
  wallId?: string
  corners: [Corner, Corner, Corner, Corner]
  /** For each corner: 0 on the joint, where it is darkest, 1 where the shade ends. */
  v: [number, number, number, number]
}

export interface ShadePad extends PlanPoint {
  /** Above the floor. */
  y: number
  width: number
  depth: number
  /** Degrees. */
  rotationY: number
  /** The item's own share of the pad's width and depth. */
  inner: [number, number]
}

type Span = [from: number, to: number]

interface ShadeOptions {
  /** How far the new ceiling hangs below the existing one. */
  drop?: number
  /** From the joint to the end of the shade. */
  reach?: number
  /** From the surface into the room. */
  lift?: number
  openings?: readonly SpecOpening[]
  vertices?: readonly SpecVertex[]
  /** Kept free around each opening. */
  frame?: number
}

/** What a room has unless somebody asks for another shade. */
export const SHADE = { reach: 0.45, lift: 0.004, frame: 0.06 }
const SHORTEST_M = 0.02
const SHORTEST_EDGE_M = 0.01
const SAME_POINT_M = 0.01
const BESIDE_EDGE_M = 0.03
/** How far the next wall must turn into the room to make a corner with this one. */
const INTO_ROOM = 0.3
const HIGHEST_STANDING_M = 0.15

/** A piece of wall under one ceiling height. */
interface Piece extends Pick<CeilingEdge, 'a' | 'b' | 'wallId'> {
  /** Height of the new ceiling. */
  top: number
  length: number
  /** Unit vectors along the piece and into the room. */
  along: PlanPoint
  inward: PlanPoint
  /** Metres from the wall's start to `a` and to `b`; null where openings can't be told. */
  place: Span | null
}

export function shadeStrips(
  edges: readonly CeilingEdge[],
  walls: readonly SpecWall[],
  {
    drop = 0,
    reach = SHADE.reach,
    lift = SHADE.lift,
    openings = [],
    vertices = [],
    frame = SHADE.frame,
  }: ShadeOptions = {},
): ShadeStrip[] {
  const holesOf = (wallId: string, low: number, high: number): Span[] =>
    openings
      .filter(
        ({ sill, height, ...own }) => own.wallId === wallId && sill < high && sill + height > low,
      )
      .map(({ offset, width }) => [offset - frame, offset + width + frame])
  const pieces = piecesOf(edges, walls, { drop, vertices })

  function alongWalls(piece: Piece): ShadeStrip[] {
    const { a, b, top, inward } = piece
    const flat = (y: number, kind: 'floor' | 'ceiling') =>
      strip(kind, [
        at(a, y),
        at(b, y),
        at(moved(b, inward, reach), y),
        at(moved(a, inward, reach), y),
      ])
    const upright = (kind: 'wall' | 'wallTop', joint: number, end: number) => {
      const [low, high] = joint < end ? [joint, end] : [end, joint]
      const onWall = (s: number, y: number) => at(moved(pointAt(piece, s), inward, lift), y)
      const { wallId } = piece
      return spansOf(piece, holesOf(wallId, low, high)).map(([from, to]): ShadeStrip => {
        const joined = [onWall(from, joint), onWall(to, joint)] as const
        return { ...strip(kind, [...joined, onWall(to, end), onWall(from, end)]), wallId }
      })
    }
    return [
      flat(lift, 'floor'),
      flat(top - lift, 'ceiling'),
      ...upright('wall', 0, reach),
      ...upright('wallTop', top, top - reach),
    ]
  }

  /** The upright shades on both sides of the corner at the end of the piece. */
  function inCorner(piece: Piece, next: Piece): ShadeStrip[] {
    const isCorner =
      dist(piece.b, next.a) <= SAME_POINT_M &&
      piece.wallId !== next.wallId &&
      next.along.x * piece.inward.x + next.along.z * piece.inward.z > INTO_ROOM
    if (!isCorner) return []
    const height = Math.min(piece.top, next.top)
    const free = ({ wallId, place, length }: Piece, isStart: boolean) => {
      const limit = Math.min(reach, length)
      if (!place) return limit
      const [corner, end] = isStart ? place : [place[1], place[0]]
      return freeLength(corner, Math.sign(end - corner), holesOf(wallId, 0, height), limit)
    }
    const side = ({ along, inward }: Piece, corner: PlanPoint, length: number) => {
      const from = moved(corner, inward, lift)
      const to = moved(from, along, length)
      return Math.abs(length) > SHORTEST_M
        ? [strip('wall', [at(from, 0), at(from, height), at(to, height), at(to, 0)])]
        : []
    }
    return [...side(piece, piece.b, -free(piece, false)), ...side(next, next.a, free(next, true))]
  }

  return pieces.flatMap((piece, index) => {
    // Shades of floor and ceiling would meet.
    if (piece.top <= 2 * reach) return []
    const next = pieces[(index + 1) % pieces.length] ?? piece
    return [...alongWalls(piece), ...inCorner(piece, next)]
  })
}

function piecesOf(
  edges: readonly CeilingEdge[],
  walls: readonly SpecWall[],
  { drop, vertices }: { drop: number; vertices: readonly SpecVertex[] },
): Piece[] {
  const usable = edges.filter(
    ({ a, b, wallId }) => walls.some(({ id }) => id === wallId) && dist(a, b) > SHORTEST_EDGE_M,
  )
  const outline = usable.map(({ a }) => a)
  return usable.map(({ a, b, height, wallId }) => {
    const wall = walls.find(({ id }) => id === wallId)
    const start = wall?.arc ? undefined : vertices.find(({ id }) => id === wall?.fromVertexId)
    const length = dist(a, b)
    const along = { x: (b.x - a.x) / length, z: (b.z - a.z) / length }
    const normal = { x: -along.z, z: along.x }
    const middle = { x: (a.x + b.x) / 2, z: (a.z + b.z) / 2 }
    const leadsIn = (side: number) =>
      pointInPolygon(moved(middle, normal, side * BESIDE_EDGE_M), outline)
    const inward = leadsIn(1)
      ? normal
      : leadsIn(-1)
        ? { x: -normal.x, z: -normal.z }
        : (wall?.inward ?? normal)
    const place: Span | null = start ? [dist(start, a), dist(start, b)] : null
    return { a, b, wallId, top: height - drop, length, along, inward, place }
  })
}

/** The parts of a piece without holes: along the wall, or along the piece itself where its place is unknown. */
function spansOf({ place, length }: Piece, holes: readonly Span[]): Span[] {
  return place ? cutSpans(Math.min(...place), Math.max(...place), holes) : [[0, length]]
}

function pointAt({ a, along, place }: Piece, s: number): PlanPoint {
  return moved(a, along, place ? Math.abs(s - place[0]) : s)
}

/** What of the stretch no hole covers, without slivers. */
export function cutSpans(from: number, to: number, holes: readonly Span[]): Span[] {
  return holes
    .reduce<Span[]>(
      (spans, [left, right]) =>
        spans.flatMap(([a, b]): Span[] =>
          right <= a || left >= b
            ? [[a, b]]
            : [
                [a, Math.min(b, left)],
                [Math.max(a, right), b],
              ],
        ),
      [[from, to]],
    )
    .filter(([a, b]) => b - a > SHORTEST_M)
}

/** From a corner along its wall to the first hole. */
function freeLength(corner: number, direction: number, holes: readonly Span[], limit: number) {
  return holes.reduce((free, hole) => {
    const [near = 0, far = 0] = hole
      .map((edge) => (edge - corner) * direction)
      .sort((one, other) => one - other)
    return far > 0 ? Math.min(free, Math.max(0, near)) : free
  }, limit)
}

const moved = ({ x, z }: PlanPoint, by: PlanPoint, distance: number): PlanPoint => ({
  x: x + by.x * distance,
  z: z + by.z * distance,
})
const at = ({ x, z }: PlanPoint, y: number): Corner => [x, y, z]
const strip = (kind: ShadeStrip['kind'], corners: ShadeStrip['corners']): ShadeStrip => ({
  kind,
  corners,
  v: [0, 0, 1, 1],
})

/** All strips as the arrays of one geometry. */
export function stripBuffers(strips: readonly ShadeStrip[]) {
  return {
    position: strips.flatMap(({ corners }) => corners.flat()),
    uv: strips.flatMap(({ v }) => v.flatMap((value, corner) => [corner % 2, value])),
    index: strips.flatMap((_, strip) => [0, 1, 2, 0, 2, 3].map((corner) => 4 * strip + corner)),
  }
}

interface StandingItem extends PlanPoint {
  type: string
  width: number
  depth: number
  rotationY?: number
  elevation?: number
}

/** The soft shadows under furniture: without them it seems to float. */
export function shadePads(
  items: readonly StandingItem[],
  { spread = 0.22, lift = 0.006 } = {},
): ShadePad[] {
  return items.flatMap((item) => {
    const { type, x, z, width, depth, rotationY = 0, elevation = 0 } = item
    const isStanding = type !== 'box' && elevation <= HIGHEST_STANDING_M
    const isSized = [x, z, width, depth].every(Number.isFinite) && width > 0 && depth > 0
    if (!isStanding || !isSized) return []
    const pad = { width: width + 2 * spread, depth: depth + 2 * spread }
    const inner: ShadePad['inner'] = [width / pad.width, depth / pad.depth]
    return [{ x, z, y: lift, ...pad, rotationY, inner }]
  })
}
