// Finds a place for a new item in a furnished room: on a grid first, then in the gaps that no grid
// point hits, where the item touches walls or neighbours. It must never freeze the button.

import type { PlanPoint } from '../room-spec/index.ts'
import { type Box, boxOf, centreOf, nearestFirst } from '../room-spec/polygons.ts'

export interface FreePlace extends PlanPoint {
  rotationY: number
}

interface Options {
  /** Whether the item may stand there. */
  fits: (place: FreePlace) => boolean
  target?: PlanPoint | null
  step?: number
  /** Degrees, multiples of 90, in order of preference. */
  turns?: readonly number[]
  /**
   * Upper limit for grid steps along each side of the room's bounding box; larger rooms get a
   * coarser grid.
   */
  maxCells?: number
  size?: { width: number; depth: number } | null
  /** The corners of what already stands in the room. */
  blocks?: readonly (readonly PlanPoint[])[]
  maxLines?: number
  maxSpots?: number
  /**
   * Shared by all turns, but checked only while trying touching places; the grid search does not
   * look at the clock.
   */
  budgetMs?: number
  now?: () => number
}

const NUDGE_M = 0.002
const NUDGES = [
  [0, 0],
  [1, 0],
  [-1, 0],
  [0, 1],
  [0, -1],
  [1, 1],
  [1, -1],
  [-1, 1],
  [-1, -1],
].map(([x = 0, z = 0]): PlanPoint => ({ x: x * NUDGE_M, z: z * NUDGE_M }))
/**
 * How much nearer a touching place must be to beat the grid's. A nudge of 2 mm on both axes moves
 * a spot by 2.83 mm, so it still ends up nearer.
 */
const CLOSER_M = 0.004
const SPOTS_BETWEEN_LOOKS = 50
const SHORTEST = 1e-9
const UPRIGHT = 1e-12

const isPoint = (point: Partial<PlanPoint> | null | undefined): point is PlanPoint =>
  Number.isFinite(point?.x) && Number.isFinite(point?.z)
const isPositive = (value: unknown) => Number.isFinite(value) && Number(value) > 0
const toStep = (value: number, perMetre: number) => Math.floor(value * perMetre + 0.5) / perMetre
const toMillimetre = ({ x, z }: PlanPoint) => ({ x: toStep(x, 1000), z: toStep(z, 1000) })

export function findFreePlace(
  outline: readonly PlanPoint[],
  {
    fits,
    target = null,
    step = 0.1,
    turns = [0, 90],
    maxCells = 120,
    size = null,
    blocks = [],
    maxLines = 400,
    maxSpots = 3000,
    budgetMs = 250,
    now = () => Date.now(),
  }: Options,
): FreePlace | null {
  if (!Array.isArray(outline) || outline.length < 3 || typeof fits !== 'function') return null
  const box = boxOf(outline)
  if (!Object.values(box).every(Number.isFinite)) return null
  const aim = isPoint(target) ? { x: target.x, z: target.z } : centreOf(box)
  const distance = ({ x, z }: PlanPoint) => Math.hypot(x - aim.x, z - aim.z)
  const grid = gridAround(aim, box, isPositive(step) ? step : 0.1, maxCells)
  const polygons = [outline, ...blocks].map((points) => points.filter(isPoint))
  const start = now()

  // The first turn with any place wins, even if a later one could stand nearer to the aim.
  for (const rotationY of turns) {
    const place = ({ x, z }: PlanPoint): FreePlace => ({ x, z, rotationY })
    let best = grid.find((point) => fits(place(point)))
    if (size && isPositive(size.width) && isPositive(size.depth)) {
      // A quarter turn swaps the sides; `Math.abs` covers -90, whose remainder is negative.
      const [width, depth] =
        Math.abs(rotationY % 180) === 90 ? [size.depth, size.width] : [size.width, size.depth]
      const lines = touchingLines(polygons, { x: width / 2, z: depth / 2 }, maxLines)
      const spots = spotsOn(lines, aim, box, maxSpots)
      for (const [index, spot] of spots.entries()) {
        // Spots come nearest first, so once one is not clearly nearer than the grid's place, the
        // rest are not either.
        if (best && distance(spot) >= distance(best) - CLOSER_M) break
        if (index % SPOTS_BETWEEN_LOOKS === 0 && now() - start > budgetMs) break
        // Rounding to millimetres can push a touching item into its neighbour, so the places
        // around the spot are tried after the spot itself.
        const found = NUDGES.map(({ x, z }) => toMillimetre({ x: spot.x + x, z: spot.z + z })).find(
          (point) => fits(place(point)),
        )
        if (!found) continue
        best = found
        break
      }
    }
    if (best) return place(best)
  }
  return null
}

/** The places of the grid, nearest first. */
function gridAround(aim: PlanPoint, box: Box, step: number, maxCells: number): PlanPoint[] {
  // A 30 m side with 120 cells needs 0.25 m, which replaces a step of 0.1; a 4 m side keeps 0.1.
  const cell = Math.max(step, (box.maxX - box.minX) / maxCells, (box.maxZ - box.minZ) / maxCells)
  const points = [aim]
  for (let x = box.minX; x <= box.maxX + SHORTEST; x += cell)
    for (let z = box.minZ; z <= box.maxZ + SHORTEST; z += cell) points.push({ x, z })
  return nearestFirst(
    points.map(({ x, z }) => ({ x: toStep(x, 100), z: toStep(z, 100) })),
    aim,
  )
}

/** All points p with nx·p.x + nz·p.z = offset. */
interface Line {
  nx: number
  nz: number
  offset: number
}

/** Where the item's centre may run while one of its corners or sides touches something. */
function touchingLines(polygons: PlanPoint[][], half: PlanPoint, maxLines: number): Line[] {
  const lines = new Map<string, Line>()
  const add = (point: PlanPoint, dx: number, dz: number) => {
    const length = Math.hypot(dx, dz)
    // Once the list is full, further lines are ignored. The outline comes first among the
    // polygons, so its lines go in before those of the blocks.
    if (length <= SHORTEST || lines.size >= maxLines) return
    let [nx, nz] = [-dz / length, dx / length]
    // Edges drawn in opposite directions have opposite normals; turning both the same way gives
    // one line one key.
    if (nx < -UPRIGHT || (Math.abs(nx) <= UPRIGHT && nz < 0)) [nx, nz] = [-nx, -nz]
    const offset = nx * point.x + nz * point.z
    const key = [nx * 1e5, nz * 1e5, offset * 1e4].map((value) => Math.floor(value + 0.5)).join()
    if (!lines.has(key)) lines.set(key, { nx, nz, offset })
  }
  for (const polygon of polygons) {
    if (polygon.length < 2) continue
    polygon.forEach((a, index) => {
      const b = polygon[(index + 1) % polygon.length] ?? a
      // Each corner of the item slides along the edge from `a` to `b`; subtracting the corner's
      // position relative to the centre gives the centre's line.
      for (const x of [half.x, -half.x])
        for (const z of [half.z, -half.z]) add({ x: a.x - x, z: a.z - z }, b.x - a.x, b.z - a.z)
      // Here a side of the item touches the point `a`: next to a block ending at x = 1.206, the
      // centre of an item 1.2 wide runs on x = 1.806.
      for (const x of [a.x - half.x, a.x + half.x]) add({ x, z: a.z }, 0, 1)
      for (const z of [a.z - half.z, a.z + half.z]) add({ x: a.x, z }, 1, 0)
    })
  }
  return [...lines.values()]
}

function spotsOn(lines: Line[], aim: PlanPoint, box: Box, maxSpots: number): PlanPoint[] {
  const seen = new Set<number>()
  const spots: PlanPoint[] = []
  // More than the number of different millimetres in z, so that two spots never share a key.
  const depthMm = Math.ceil((box.maxZ - box.minZ) * 1000) + 2
  const add = (x: number, z: number) => {
    if (!(x >= box.minX && x <= box.maxX && z >= box.minZ && z <= box.maxZ)) return
    const spot = toMillimetre({ x, z })
    const key = Math.round(spot.x * 1000) * depthMm + Math.round(spot.z * 1000)
    if (seen.has(key)) return
    seen.add(key)
    spots.push(spot)
  }
  for (const { nx, nz, offset } of lines) {
    // The normal has length 1, so this is the signed distance from the aim, and the added spot is
    // the line's nearest point to it.
    const away = offset - nx * aim.x - nz * aim.z
    add(aim.x + nx * away, aim.z + nz * away)
  }
  lines.forEach((one, index) => {
    for (let next = index + 1; next < lines.length; next += 1) {
      const other = lines[next] as Line
      const determinant = one.nx * other.nz - one.nz * other.nx
      if (Math.abs(determinant) < SHORTEST) continue
      add(
        (one.offset * other.nz - one.nz * other.offset) / determinant,
        (one.nx * other.offset - one.offset * other.nx) / determinant,
      )
    }
  })
  // Sorting comes before the cut, so the limit drops the farthest spots.
  return nearestFirst(spots, aim).slice(0, maxSpots)
}
