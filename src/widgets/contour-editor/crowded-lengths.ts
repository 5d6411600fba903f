// Lengths stand beside their walls. Where one would cover another, as at the inner corner of a small drawing, that of
// the longer wall stands on it: a short one would vanish under its own length.

import type { Position } from '../../core/contour-sketch/index.ts'
import { type Mark, PILL_HEIGHT_PX, type Wall } from './pieces.ts'

/** A length takes as much room as round spots along its middle, this far apart. */
const SPOT_PX = 8
/** From a corner up to the middle of its letter, which may stand on another wall. */
const LETTER_UP_PX = 19
/** Nearer to a letter than this, middle to middle, a length would hide it. */
const LETTER_GAP_PX = 13

/** The marks as they stand at this scale. Lengths moved onto their walls come last, to lie above the corners' dots. */
export function partLengths(marks: readonly Mark[], scale: number): Mark[] {
  const lengths = marks.flatMap((mark) => placesOf(mark, scale))
  const letters = lengths.map(({ letter }) => [letter])
  const onWalls = new Set<Mark>()
  for (const length of lengths.sort((one, other) => other.wallPx - one.wallPx)) {
    const { mark, onWall, spots } = length
    const others = lengths.filter((other) => other !== length).map(({ spots }) => spots)
    const gapPx = gapBetween(spots, others)
    if (gapPx === PILL_HEIGHT_PX || gapBetween(onWall, others) <= gapPx) continue
    if (gapBetween(onWall, letters) < LETTER_GAP_PX) continue
    length.spots = onWall
    onWalls.add(mark)
  }
  const others = marks.filter((mark) => !onWalls.has(mark))
  return [...others, ...Array.from(onWalls, ({ beside, ...mark }) => mark)]
}

/** Where a wall's length stands, and where it would on the wall itself; empty for all other marks. */
function placesOf(mark: Mark, scale: number) {
  const { wall, beside } = mark
  if (!wall || !beside) return []
  const onWall = spotsOn(wall, scale)
  const spots = onWall.map(({ x, y }) => ({ x: x + beside.x, y: y + beside.y }))
  const letter = { x: scale * wall.from.x, y: scale * wall.from.y - LETTER_UP_PX }
  return [{ mark, wallPx: scale * lengthOf(wall), onWall, spots, letter }]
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

/** Answers at most a pill's height: what stands farther apart is not in the way. */
function gapBetween(spots: Position[], taken: Position[][]): number {
  let gap = PILL_HEIGHT_PX
  for (const others of taken)
    for (const other of others)
      for (const one of spots) {
        const [x, y] = [other.x - one.x, other.y - one.y]
        if (Math.abs(x) < gap && Math.abs(y) < gap) gap = Math.min(gap, Math.sqrt(x * x + y * y))
      }
  return gap
}
