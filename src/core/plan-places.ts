// Places for the texts of a plan on paper: nobody can enlarge it, so none may cover a wall, a hole or another text.

import { distanceMm } from './measurement-plan/contour.ts'
import type { Point } from './measurement-plan/types.ts'
import {
  areApart,
  type Box,
  boundsOf,
  doCross,
  grownBy,
  type Hole,
  isCrossed,
  isOver,
  type Line,
  lengthOf,
  linesAlong,
  movedBy,
  pointAlong,
  pointsFromMiddle,
} from './plan-cover.ts'

/** What a text names: so it is coloured. */
export type PlanPart = 'corner' | 'wall' | 'arc' | 'diagonal' | 'cutout'

export interface PlanText {
  of: PlanPart
  text: string
  /** Where it stands as long as it covers nothing there; the first one is the best. */
  usual: readonly Point[]
  /** The line whose length it is, and on which it may stand. */
  line?: readonly Point[]
  /** The corner or the outline of the hole that it names. */
  beside?: readonly Point[]
  /** Its best place comes before all texts that look for one. */
  isSettled?: boolean
}

export interface PlacedText {
  text: PlanText
  middle: Point
  /** What the letters themselves cover. */
  box: Box
  /** Its line needs a gap there. */
  isOnLine: boolean
  /** From what it names to a text that had to step aside. */
  leader?: Line
  /** The leader crosses another text, or a hole. */
  isWalledIn?: boolean
}

interface PlanLine extends Line {
  /** Only its length may stand on it. */
  owner: PlanText | null
}

export interface Taken {
  lines: readonly PlanLine[]
  boxes: readonly Box[]
  holes: readonly Hole[]
}

/** Of signs, in heights of their letters, as in the widest typeface that plans are usually printed in. */
const SIGN_WIDTHS: readonly [signs: RegExp, width: number][] = [
  [/[,. ]/, 0.3],
  [/\d/, 0.62],
  [/[MW]/, 0.9],
]
const OTHER_WIDTH = 0.72
/** Half of a digit, and how far a comma hangs below it; in heights of letters, as all below. */
const HALF_HEIGHT = 0.37
const TAIL = 0.16
const GAP = 0.1
/** White, around a text on its line: narrower, the wall behind "412,3" would show above the comma. */
export const EDGE = 0.27
/** A wall's ends belong to its neighbours, too: a short one would vanish under its own length. */
const VISIBLE_END = 0.3
const STEP = 0.35
/** How much longer a leader may be for crossing no line, and for crossing no text or hole. */
const DETOUR = { line: 1, text: 16 }
const ATTEMPTS = 4
/** A broken contour may leave no place at all. */
const FARTHEST = 1000

/** Short walls choose first, and before them whom the others have walled in the time before. */
export function placeTexts(texts: readonly PlanText[], given: Taken, size: number): PlacedText[] {
  const lines = texts.flatMap((text) => ownLines(text, size))
  const taken = { ...given, lines: [...given.lines, ...lines] }
  const lengths = new Map(texts.map((text) => [text, lengthOf(text.line)]))
  let order = texts.toSorted((one, other) => (lengths.get(one) ?? 0) - (lengths.get(other) ?? 0))
  let best: PlacedText[] = []
  let fewest = Number.POSITIVE_INFINITY
  for (let attempt = 0; attempt < ATTEMPTS && fewest > 0; attempt += 1) {
    const placed = placeInTurn(order, taken, size)
    const walledIn = placed.filter((place) => place.isWalledIn).map(({ text }) => text)
    if (walledIn.length < fewest) [best, fewest] = [placed, walledIn.length]
    order = [...walledIn, ...order.filter((text) => !walledIn.includes(text))]
  }
  return best
}

function placeInTurn(texts: readonly PlanText[], given: Taken, size: number): PlacedText[] {
  const placed = settledPlaces(texts, given, size)
  const settled = new Set(placed.map(({ text }) => text))
  let taken = placed.reduce((before, place) => withText(before, place, size), given)
  for (const text of texts) {
    if (settled.has(text)) continue
    const place = placeOf(text, taken, size)
    placed.push(place)
    taken = withText(taken, place, size)
  }
  return placed
}

function withText(taken: Taken, { box, isOnLine, leader }: PlacedText, size: number): Taken {
  const covered = isOnLine ? grownBy(box, (EDGE - GAP) * size) : box
  const lines = leader ? [...taken.lines, { ...leader, owner: null }] : taken.lines
  return { ...taken, lines, boxes: [...taken.boxes, covered] }
}

/** Those that cover neither anything else nor each other. */
function settledPlaces(texts: readonly PlanText[], taken: Taken, size: number): PlacedText[] {
  const settled = texts.flatMap((text) => {
    const [middle] = text.usual
    const ink = inkOf(text, size)
    return text.isSettled && middle ? [{ text, middle, ink, box: movedBy(ink, middle) }] : []
  })
  return settled.flatMap(({ text, middle, ink }) => {
    const others = settled.flatMap((other) => (other.text === text ? [] : other.box))
    return placeAt(text, middle, ink, { ...taken, boxes: [...taken.boxes, ...others] }, size) ?? []
  })
}

function placeOf(text: PlanText, taken: Taken, size: number): PlacedText {
  const { usual, line, beside = [] } = text
  const ink = inkOf(text, size)
  const around = boundsOf([...usual, ...(line ?? beside)])
  const near = takenWithin(grownBy(around, ink.halfWidth + size), taken)
  for (const middle of usual) {
    const place = placeAt(text, middle, ink, near, size)
    if (place) return place
  }
  if (!line) return placeAside(text, ink, beside, taken, size)
  const others = withoutLineOf(text, near)
  const edged = grownBy(ink, EDGE * size)
  const points = pointsFromMiddle(line, STEP * size)
  const middle = points.find((point) => isFree(movedBy(edged, point), others))
  if (middle) return { text, middle, box: movedBy(ink, middle), isOnLine: true }
  const visible = visiblePoints(points, near, size)
  const place = placeAside(text, ink, visible.slice(0, 1), taken, size)
  return place.isWalledIn ? placeAside(text, ink, visible, taken, size) : place
}

const withoutLineOf = (text: PlanText, taken: Taken): Taken => ({
  ...taken,
  lines: taken.lines.filter(({ owner }) => owner !== text),
})

/** What it covers where its middle is at zero. */
function inkOf({ text }: PlanText, size: number): Box {
  const widths = Array.from(
    text,
    (sign) => SIGN_WIDTHS.find(([signs]) => signs.test(sign))?.[1] ?? OTHER_WIDTH,
  )
  const tail = text.includes(',') ? TAIL : 0
  return {
    middle: { xMm: 0, yMm: (size * tail) / 2 },
    halfWidth: (size * widths.reduce((sum, width) => sum + width, 0)) / 2,
    halfHeight: size * (HALF_HEIGHT + tail / 2),
  }
}

/** Answers nothing where the text would cover something else than its own line. */
function placeAt(
  text: PlanText,
  middle: Point,
  ink: Box,
  taken: Taken,
  size: number,
): PlacedText | null {
  const box = movedBy(ink, middle)
  const covered = grownBy(box, GAP * size)
  const isOnLine = taken.lines.some((line) => line.owner === text && isCrossed(covered, line))
  const place = { text, middle, box, isOnLine }
  if (isOnLine) return isFree(grownBy(box, EDGE * size), withoutLineOf(text, taken)) ? place : null
  if (!isFree(covered, taken)) return null
  if (!text.line) return place
  const points = pointsFromMiddle(text.line, STEP * size)
  const leader = leaderTo(covered, visiblePoints(points, taken, size))
  return detour(leader, text, taken) < DETOUR.text ? { ...place, leader } : null
}

const isFree = (box: Box, { lines, boxes, holes }: Taken) =>
  boxes.every((other) => areApart(box, other)) &&
  lines.every((line) => !isCrossed(box, line)) &&
  holes.every((hole) => !isOver(box, hole))

/** The nearest place where it covers nothing at all. */
function placeAside(
  text: PlanText,
  ink: Box,
  named: readonly Point[],
  taken: Taken,
  size: number,
): PlacedText {
  const around = boundsOf(named)
  let best: { cost: number; place: PlacedText } | undefined
  let reach = 0
  let near = taken
  const farthest = FARTHEST * size
  for (let gap = STEP * size; gap < (best?.cost ?? farthest); gap = 1.15 * gap + STEP * size) {
    const aside = around.halfWidth + ink.halfWidth + gap
    const above = around.halfHeight + ink.halfHeight + gap
    if (gap > reach) {
      reach = gap + 4 * STEP * size
      const [halfWidth, halfHeight] = [
        around.halfWidth + 2 * ink.halfWidth + reach,
        around.halfHeight + 2 * ink.halfHeight + reach,
      ]
      near = takenWithin(grownBy({ ...around, halfWidth, halfHeight }, GAP * size), taken)
    }
    for (const [x, y] of WAYS) {
      const middle = { xMm: around.middle.xMm + x * aside, yMm: around.middle.yMm + y * above }
      const box = movedBy(ink, middle)
      const covered = grownBy(box, GAP * size)
      if (!isFree(covered, near)) continue
      const leader = leaderTo(covered, named)
      const way = distanceMm(leader.from, leader.to)
      if (best && way >= best.cost) continue
      const crossed = detour(leader, text, near)
      const cost = way + size * crossed
      if (best && cost >= best.cost) continue
      const isWalledIn = crossed >= DETOUR.text
      best = { cost, place: { text, middle, box, isOnLine: false, leader, isWalledIn } }
    }
  }
  const { middle } = around
  return best?.place ?? { text, middle, box: movedBy(ink, middle), isOnLine: false }
}

/** Around a box, those straight above, below and beside it first. */
const WAYS = [0, 0.5, -0.5, 1, -1].flatMap((part) => [
  [part, -1] as const,
  [part, 1] as const,
  ...(Math.abs(part) < 1 ? [[-1, part] as const, [1, part] as const] : []),
])

const takenWithin = (area: Box, { lines, boxes, holes }: Taken): Taken => ({
  lines: lines.filter((line) => isCrossed(area, line)),
  boxes: boxes.filter((box) => !areApart(area, box)),
  holes: holes.filter(({ bounds }) => !areApart(area, bounds)),
})

// --- Leaders

function leaderTo({ middle, halfWidth, halfHeight }: Box, named: readonly Point[]): Line {
  const leaders = named.map((from) => {
    const to = {
      xMm: clamp(from.xMm, middle.xMm - halfWidth, middle.xMm + halfWidth),
      yMm: clamp(from.yMm, middle.yMm - halfHeight, middle.yMm + halfHeight),
    }
    return { from, to }
  })
  return leaders.reduce((best, each) =>
    distanceMm(each.from, each.to) < distanceMm(best.from, best.to) ? each : best,
  )
}

const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value))

function detour(leader: Line, text: PlanText, { lines, boxes, holes }: Taken): number {
  const crossed = lines.filter((line) => line.owner !== text && doCross(leader, line))
  // A corner's own dot is no obstacle.
  const texts = boxes.filter((box) => box.middle !== leader.from && isCrossed(box, leader))
  const others = holes.filter(({ lines }) => lines.some((line) => doCross(leader, line)))
  return DETOUR.line * crossed.length + DETOUR.text * (texts.length + others.length)
}

/** A leader that began in a pipe before the wall would seem to name the pipe. */
function visiblePoints(points: Point[], { boxes, holes }: Taken, size: number): Point[] {
  const visible = points.filter((middle) => {
    const spot = { middle, halfWidth: GAP * size, halfHeight: GAP * size }
    return boxes.every((box) => areApart(spot, box)) && holes.every((hole) => !isOver(spot, hole))
  })
  return visible.length > 0 ? visible : points.slice(0, 1)
}

function ownLines(text: PlanText, size: number): PlanLine[] {
  const { line } = text
  if (!line) return []
  const visible = Math.min(VISIBLE_END * size, lengthOf(line) / 2)
  const ends = [line, [...line].reverse()].map((points) => {
    return { from: pointAlong(points, 0), to: pointAlong(points, visible), owner: null }
  })
  return [...linesAlong(line).map((part) => ({ ...part, owner: text })), ...ends]
}
