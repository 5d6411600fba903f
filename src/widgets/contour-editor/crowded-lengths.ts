// Lengths stand beside their walls. Where one would cover another, as at the inner corner of a small drawing, that of
// the longer wall stands on it: a short one would vanish under its own length.

import type { Position } from '../../core/contour-sketch/index.ts'
import { type Mark, PILL_HEIGHT_PX, type Wall } from './pieces.ts'

/** A length takes as much room as round spots along its middle that lie so close together. */
const SPOT_PX = 8
/** On an upright wall stands the letter of its lower corner. */
const LETTER_PX = 25

/** Those that stand on their walls while the drawing is shown at this scale. */
export function lengthsOnWalls(marks: readonly Mark[], scale: number): Set<Mark> {
  const onWalls = new Set<Mark>()
  const taken: Position[] = []
  for (const mark of byRoom(marks, scale)) {
    const { wall } = mark
    if (!wall) continue
    const onWall = spotsOn(wall, scale)
    const { x: asideX, y: asideY } = mark.beside ?? { x: 0, y: 0 }
    const beside = onWall.map(({ x, y }) => ({ x: x + asideX, y: y + asideY }))
    const gapPx = gapBetween(beside, taken)
    const isMoved = gapPx < PILL_HEIGHT_PX && gapBetween(onWall, taken) > gapPx
    if (isMoved) onWalls.add(mark)
    taken.push(...(isMoved ? onWall : beside))
  }
  return onWalls
}

/** Those that may have to move come last, and so stand above the others. */
export const byRoom = (marks: readonly Mark[], scale: number): Mark[] =>
  marks.toSorted((one, other) => roomOn(one.wall, scale) - roomOn(other.wall, scale))

function roomOn(wall: Wall | undefined, scale: number): number {
  if (!wall) return 0
  const length = lengthOf(wall)
  return scale * length - (LETTER_PX * Math.abs(wall.to.y - wall.from.y)) / length
}

const lengthOf = ({ from, to }: Wall) => Math.hypot(to.x - from.x, to.y - from.y) || 1

function spotsOn(wall: Wall, scale: number): Position[] {
  const { from, to, pillPx } = wall
  const reachPx = pillPx - PILL_HEIGHT_PX
  const steps = Math.ceil(reachPx / SPOT_PX)
  return Array.from({ length: steps + 1 }, (_, step) => {
    const along = scale / 2 + (reachPx * (step / steps - 0.5)) / lengthOf(wall)
    return {
      x: scale * from.x + along * (to.x - from.x),
      y: scale * from.y + along * (to.y - from.y),
    }
  })
}

/** At most a pill's height: what stands farther apart is not in the way. */
function gapBetween(spots: Position[], taken: Position[]): number {
  let gap = PILL_HEIGHT_PX
  for (const one of spots)
    for (const other of taken) {
      const [x, y] = [Math.abs(other.x - one.x), Math.abs(other.y - one.y)]
      if (x < gap && y < gap) gap = Math.min(gap, Math.hypot(x, y))
    }
  return gap
}
