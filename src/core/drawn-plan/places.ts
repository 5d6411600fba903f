// Places for the texts of a plan on paper: nobody can enlarge it, so none may cover a wall, a hole or another text.

import { distanceMm } from '../measurement-plan/contour.ts'
import type { Point } from '../measurement-plan/types.ts'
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
  shortestLine,
} from './cover.ts'

/** What a text names; its colour follows from that. */
export type PlanPart = 'corner' | 'wall' | 'arc' | 'diagonal' | 'cutout' | 'level'

export interface PlanText {
  of: PlanPart
  text: string
  /** Where it stands as long as it covers nothing there; the first one is the best. */
  usual: readonly Point[]
  /** The line whose length it is, and on which it may stand. */
  line?: readonly Point[]
  /** The corner or the outline of the hole that it names. */
  beside?: readonly Point[]
  /** Its best place is taken before other texts look for theirs. */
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
  /** The leader's length, and more for what it crosses. */
  cost?: number
}

interface PlanLine extends Line {
  /** The text that may stand on this line; null: none may. */
  owner: PlanText | null
}

export interface Taken {
  lines: readonly PlanLine[]
  boxes: readonly Box[]
  holes: readonly Hole[]
}

/** Widths in heights of letters, as in the widest typeface that plans are usually printed in. */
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
/** The white edge around a text on its line: were it narrower, the wall behind "412,3" would show above the comma. */
export const EDGE = 0.27
/** So much of a wall's ends stays visible beside its length, under which a short wall would vanish. */
const VISIBLE_END = 0.3
const STEP = 0.35
/** So far from any other line a diagonal's leader begins. */
const APART = 0.3
/** How much longer a leader may get (in letter heights) to avoid one crossed line, or one crossed text or hole. */
const DETOUR = { line: 1, text: 11 }
/** A text whose leader costs more is placed earlier at the next attempt. */
const FAR = 5
const ATTEMPTS = 4
/** Beyond this no place is looked for. */
const FARTHEST = 1000

/** Texts of short walls choose first, and before them those that found no place nearby at the last attempt. */
export function placeTexts(texts: readonly PlanText[], given: Taken, size: number): PlacedText[] {
  const lines = texts.flatMap((owner) =>
    linesAlong(owner.line ?? []).map((line) => ({ ...line, owner })),
  )
  const taken = { ...given, lines: [...given.lines, ...lines] }
  const lengths = new Map(texts.map((text) => [text, lengthOf(text.line)]))
  let order = texts.toSorted((one, other) => (lengths.get(one) ?? 0) - (lengths.get(other) ?? 0))
  let best: PlacedText[] = []
  let least = Number.POSITIVE_INFINITY
  for (let attempt = 0; attempt < ATTEMPTS; attempt += 1) {
    const placed = placeInTurn(order, taken, size)
    // One long leader is worse than several short ones.
    const cost = placed.reduce((sum, place) => sum + (place.cost ?? 0) ** 2, 0)
    if (cost < least) [best, least] = [placed, cost]
    const far = placed.filter((place) => isFar(place, size)).map(({ text }) => text)
    // With so many texts far from their places another order helps none, and takes a hall full of niches seconds.
    if (far.length === 0 || far.length > texts.length / 4) break
    order = [...far, ...order.filter((text) => !far.includes(text))]
  }
  return best
}

/** Each text at its best place, whatever it covers there. */
export const usualPlaces = (texts: readonly PlanText[], size: number): PlacedText[] =>
  texts.flatMap((text) => {
    const [middle] = text.usual
    return middle ? [{ text, middle, box: movedBy(inkOf(text, size), middle), isOnLine: true }] : []
  })

const isFar = ({ cost = 0 }: PlacedText, size: number) => cost > FAR * size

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

/** The settled texts that cover neither anything else nor each other. */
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
  const others = withEndsOnly(text, near, size)
  const edged = grownBy(ink, EDGE * size)
  const points = pointsFromMiddle(line, STEP * size)
  const middle = points.find((point) => isFree(movedBy(edged, point), others))
  if (middle) return { text, middle, box: movedBy(ink, middle), isOnLine: true }
  const visible = visiblePoints(text, points, near, size)
  const place = placeAside(text, ink, visible.slice(0, 1), taken, size)
  return isFar(place, size) ? placeAside(text, ink, visible, taken, size) : place
}

/** What is taken for a text that stands on its own line: of that line only the ends. */
function withEndsOnly(text: PlanText, taken: Taken, size: number): Taken {
  const { line = [] } = text
  const visible = Math.min(VISIBLE_END * size, lengthOf(line) / 2)
  const ends = [line, [...line].reverse()].flatMap((points) => {
    const [from] = points
    return from ? { from, to: pointAlong(points, visible), owner: null } : []
  })
  return { ...taken, lines: [...taken.lines.filter(({ owner }) => owner !== text), ...ends] }
}

/** The box that the text covers when its middle is at zero. */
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

/** Null where the text would cover something else than its own line. */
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
  if (isOnLine)
    return isFree(grownBy(box, EDGE * size), withEndsOnly(text, taken, size)) ? place : null
  if (!isFree(covered, taken)) return null
  if (!text.line) return place
  const points = pointsFromMiddle(text.line, STEP * size)
  const leader = shortestLine(visiblePoints(text, points, taken, size), covered)
  return detour(leader, text, taken) < DETOUR.text ? { ...place, leader } : null
}

const isFree = (box: Box, { lines, boxes, holes }: Taken) =>
  boxes.every((other) => areApart(box, other)) &&
  lines.every((line) => !isCrossed(box, line)) &&
  holes.every((hole) => !isOver(box, hole))

/** The nearest place where the text covers nothing at all. */
function placeAside(
  text: PlanText,
  ink: Box,
  named: readonly Point[],
  taken: Taken,
  size: number,
): PlacedText {
  const around = boundsOf(named)
  const { middle } = around
  const nowhere = { text, middle, box: movedBy(ink, middle), isOnLine: false }
  let best: PlacedText & { cost: number } = { ...nowhere, cost: FARTHEST * size }
  let reach = 0
  let near = taken
  for (let gap = STEP * size; gap < best.cost; gap = 1.15 * gap + STEP * size) {
    const aside = around.halfWidth + ink.halfWidth + gap
    const above = around.halfHeight + ink.halfHeight + gap
    if (gap > reach) {
      reach = gap + 4 * STEP * size
      near = takenWithin(grownBy(around, reach + 2 * ink.halfWidth + size), taken)
    }
    for (const [x, y] of WAYS) {
      const middle = { xMm: around.middle.xMm + x * aside, yMm: around.middle.yMm + y * above }
      const box = movedBy(ink, middle)
      const covered = grownBy(box, GAP * size)
      const leader = shortestLine(named, covered)
      const way = distanceMm(leader.from, leader.to)
      if (way >= best.cost || !isFree(covered, near)) continue
      const cost = way + size * detour(leader, text, near)
      if (cost < best.cost) best = { ...nowhere, middle, box, leader, cost }
    }
  }
  return best
}

/** Directions around a box, those straight above, below and beside it first. */
const WAYS = [0, 0.25, -0.25, 0.5, -0.5, 0.75, -0.75, 1, -1].flatMap((part) => [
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

function detour(leader: Line, text: PlanText, { lines, boxes, holes }: Taken): number {
  const crossed = count(lines, (line) => line.owner !== text && doCross(leader, line))
  // A corner's own dot is no obstacle.
  const texts = count(boxes, (box) => box.middle !== leader.from && isCrossed(box, leader))
  const others = count(holes, ({ lines }) => lines.some((line) => doCross(leader, line)))
  return DETOUR.line * crossed + DETOUR.text * (texts + others)
}

const count = <Each>(all: readonly Each[], isCounted: (each: Each) => boolean) =>
  all.reduce((sum, each) => (isCounted(each) ? sum + 1 : sum), 0)

/**
 * A leader that began in a pipe before the wall would seem to name the pipe; and where two diagonals cross, nobody
 * would know whose length it tells.
 */
function visiblePoints(
  text: PlanText,
  points: Point[],
  { lines, boxes, holes }: Taken,
  size: number,
): Point[] {
  const others = text.of === 'diagonal' ? lines.filter(({ owner }) => owner !== text) : []
  const visible = points.filter((middle) => {
    const spot = { middle, halfWidth: GAP * size, halfHeight: GAP * size }
    const around = grownBy(spot, (APART - GAP) * size)
    return (
      boxes.every((box) => areApart(spot, box)) &&
      holes.every((hole) => !isOver(spot, hole)) &&
      others.every((line) => !isCrossed(around, line))
    )
  })
  return visible.length > 0 ? visible : points.slice(0, 1)
}
