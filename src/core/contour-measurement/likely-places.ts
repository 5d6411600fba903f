// Where the corners of a room probably lie when its lengths do not settle that by themselves: the drawing and
// the right angles say it, so that the fit starts near enough.
import type { Turn } from './checks.ts'
import type { XY } from './constraints.ts'
import { distance, type KnownDistances, type Placed, placeByDistances } from './placing.ts'

/** Corners that right angles and typed sides tie to each other, placed in a frame of the run's own. */
type Run = ReadonlyMap<number, XY>

/** Parts the walls into runs, which end at each corner that is not marked as right or shows no clear turn. */
export function rightAngledRuns(
  turns: readonly (Turn | null)[],
  isRightAngle: readonly boolean[],
  distances: KnownDistances,
): Run[] {
  const count = turns.length
  const isTied = (index: number) => isRightAngle[index] && turns[index]
  const first = turns.findIndex((_, index) => !isTied(index))
  const runs: Map<number, XY>[] = []
  let [x, y, directionDeg] = [0, 0, 0]
  for (let step = 0; step < count; step++) {
    const index = (first + step) % count
    if (!isTied(index)) {
      ;[x, y, directionDeg] = [0, 0, 0]
      runs.push(new Map([[index, { x, y }]]))
    } else directionDeg += (turns[index] as Turn) * 90
    const next = (index + 1) % count
    const lengthMm = distances[index]?.get(next) ?? 0
    x += lengthMm * Math.cos((directionDeg * Math.PI) / 180)
    y += lengthMm * Math.sin((directionDeg * Math.PI) / 180)
    runs.at(-1)?.set(next, { x, y })
  }
  return runs
}

/**
 * Where the corners probably lie: for a fit to start from. Runs of right angles are placed as a whole, so that none is
 * folded over.
 */
export function placeLikely(
  alreadyPlaced: Placed,
  runs: readonly Run[],
  distances: KnownDistances,
  expected: readonly XY[],
  misdrawn?: number,
): XY[] {
  const placed = new Map(alreadyPlaced)
  const placeRuns = () => {
    for (const run of runs) placeRun(placed, run)
  }
  placeRuns()
  placeByDistances(placed, withDistancesOf(runs, distances), expected, {
    misdrawn,
    onPlaced: placeRuns,
  })
  return placeAsDrawn(placed, expected)
}

/** Adds the distances between all corners of a run, which follow from its sides and right angles. */
function withDistancesOf(runs: readonly Run[], distances: KnownDistances): KnownDistances {
  const all = distances.map((known) => new Map(known))
  for (const run of runs)
    for (const [from, a] of run)
      for (const [to, b] of run)
        if (from !== to && !all[from]?.has(to)) all[from]?.set(to, distance(a, b))
  return all
}

function placeRun(placed: Placed, run: Run) {
  const ends = Array.from(run).flatMap(([index, drawn]): End[] => {
    const spot = placed.get(index)
    return spot ? [{ drawn, placed: spot }] : []
  })
  const [first, last] = [ends[0], ends.at(-1)]
  if (!first || !last || first === last) return
  for (const [index, spot] of run)
    if (!placed.has(index)) placed.set(index, movedWith([first, last], spot))
}

/**
 * Where each corner lies. Those not placed yet stand between the placed ones before and after them as the
 * drawing shows it: it may be stretched, but each corner keeps its side. `expected` is the drawing.
 */
function placeAsDrawn(placed: Placed, expected: readonly XY[]): XY[] {
  const count = expected.length
  const nearest = (index: number, step: 1 | -1): number => {
    let at = index
    while (!placed.has(at)) at = (at + step + count) % count
    return at
  }
  return expected.map((spot, index) => {
    const ends = [nearest(index, -1), nearest(index, 1)].map((at) => ({
      drawn: expected[at] as XY,
      placed: placed.get(at) as XY,
    }))
    return placed.get(index) ?? movedWith(ends as [End, End], spot)
  })
}

interface End {
  drawn: XY
  placed: XY
}

/** The spot after the turn and the scaling that bring both ends from the drawing to their places. */
function movedWith([first, last]: [End, End], spot: XY): XY {
  const drawn = { x: last.drawn.x - first.drawn.x, y: last.drawn.y - first.drawn.y }
  const drawnSquared = drawn.x ** 2 + drawn.y ** 2
  if (drawnSquared === 0) return spot
  const dx = last.placed.x - first.placed.x
  const dy = last.placed.y - first.placed.y
  const along = (dx * drawn.x + dy * drawn.y) / drawnSquared
  const across = (dy * drawn.x - dx * drawn.y) / drawnSquared
  const { x, y } = { x: spot.x - first.drawn.x, y: spot.y - first.drawn.y }
  return {
    x: first.placed.x + x * along - y * across,
    y: first.placed.y + x * across + y * along,
  }
}
