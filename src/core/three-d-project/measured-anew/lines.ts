// Lines of light in a room that was measured anew: one that runs into a wall now gets shorter, one that lies along
// a wall, and in it, moves aside.

import { toMillimetre } from '../../numbers.ts'
import { itemFitsPolygon, lightLineFootprint, pointInPolygon, turned } from '../../plan-items.ts'
import { polygonEdges } from '../../room-spec/polygons.ts'
import type { PlanPoint } from '../../room-spec/types.ts'
import type { ProjectRoom } from '../rules.ts'
import type { ProjectLightLine } from '../types.ts'
import { SHORTEST_LIGHT_LINE_M } from '../values.ts'
import { keepsForm } from './furniture.ts'

/** Rather than move aside by one metre a line loses so many of its length: at a slanted wall it gets shorter. */
const LENGTH_FOR_PLACE = 4
/** How far a line moves aside at most. */
const FARTHEST_ASIDE_M = 0.5
/** Places are kept to the millimetre. */
const ROUNDING_M = 0.001

type Lines = readonly ProjectLightLine[]
type Plan = Pick<ProjectRoom, 'contour'>

/** The lines that are left in the room of `after`. */
export const relaidLines = (lines: Lines, before: Plan, after: Plan): Lines =>
  keepsForm(before, after) ? lines : lines.flatMap((line) => relaid(line, after.contour) ?? [])

const fits = (line: ProjectLightLine, contour: PlanPoint[]) =>
  itemFitsPolygon(lightLineFootprint(line), contour)

function relaid(line: ProjectLightLine, contour: PlanPoint[]): ProjectLightLine | undefined {
  if (fits(line, contour)) return line
  // The walls by the line's own axes, from its middle.
  const walls = contour.map(({ x, z }) => turned({ x: x - line.x, z: z - line.z }, -line.angle))
  const half = lightLineFootprint(line).depth / 2 + ROUNDING_M
  const besideWalls = walls.flatMap(({ z }) => [z - half, z + half])
  const [best] = [0, ...besideWalls.filter((aside) => Math.abs(aside) <= FARTHEST_ASIDE_M)]
    .flatMap((aside) => stretchesOf(line.length, walls, { aside, half }))
    .map((stretch) => ({
      stretch,
      loss: Math.abs(stretch.aside) * LENGTH_FOR_PLACE + line.length - stretch.length,
    }))
    .sort((one, other) => one.loss - other.loss)
  if (!best) return undefined
  const { middle, aside, length } = best.stretch
  const place = turned({ x: middle, z: aside }, line.angle)
  const [x, z] = [toMillimetre(line.x + place.x), toMillimetre(line.z + place.z)]
  // Lengths are whole centimetres; at a slanted wall one more may have to go.
  return [0, 1]
    .map((less) => Math.min(line.length, (Math.floor(length * 100 + 0.001) - less) / 100))
    .filter((shorter) => shorter >= SHORTEST_LIGHT_LINE_M)
    .map((shorter) => ({ ...line, x, z, length: shorter }))
    .find((moved) => fits(moved, contour))
}

interface Stretch {
  middle: number
  aside: number
  length: number
}

/** The parts of the line that would lie in the room if it lay so far aside. */
function stretchesOf(
  length: number,
  walls: PlanPoint[],
  { aside, half }: { aside: number; half: number },
): Stretch[] {
  const met = polygonEdges(walls)
    .map(([a, b]) => withinBand(a, b, aside - half, aside + half))
    .filter((part) => part !== null)
    .sort(([one], [other]) => one - other)
  let from = -length / 2
  const stretches: Stretch[] = []
  for (const [start, end] of [...met, [length / 2, length / 2] as const]) {
    const to = Math.min(start, length / 2)
    const middle = (from + to) / 2
    if (to - from >= SHORTEST_LIGHT_LINE_M && pointInPolygon({ x: middle, z: aside }, walls))
      stretches.push({ middle, aside, length: to - from })
    from = Math.max(from, end)
  }
  return stretches
}

/** From where to where a wall lies in the band that the line takes. */
function withinBand(a: PlanPoint, b: PlanPoint, low: number, high: number) {
  if (Math.max(a.z, b.z) <= low || Math.min(a.z, b.z) >= high) return null
  const at = (z: number) => {
    const share = a.z === b.z ? 0 : (Math.min(high, Math.max(low, z)) - a.z) / (b.z - a.z)
    return a.x + (b.x - a.x) * share
  }
  const ends = a.z === b.z ? [a.x, b.x] : [at(a.z), at(b.z)]
  return [Math.min(...ends), Math.max(...ends)] as const
}
