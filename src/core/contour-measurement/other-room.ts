// Two distances leave two spots for a corner, and the drawing decides. Where the line between the points that it is
// measured from passes close by, a finger's error picks the wrong spot, and the room may still meet every number.
import type { SketchPoint } from '../contour-sketch/types.ts'
import { findContourFault, turnSigns } from './checks.ts'
import {
  collectFitConstraints,
  type FitConstraint,
  fitResiduals,
  flatCoordinates,
  toSolvedPoints,
  type XY,
} from './constraints.ts'
import { placeCorners } from './corner-places.ts'
import { type GiveUp, settle } from './least-squares.ts'
import { distance } from './placing.ts'
import { isRightAngleConfirmed, startingAt } from './record.ts'
import { fitWithinLimits } from './suspects.ts'
import type { ContourMeasurement } from './types.ts'
import { arrangeUnknowns } from './unknowns.ts'

/** Below this sine, about 20°, a finger may have bent a nearly straight corner the wrong way. */
export const CLEAR_BEND_SINE = 0.35

/** Rooms whose corners all lie nearer to each other are the same one. */
const OTHER_ROOM_MM = 100

/** The tape's errors add up from corner to corner; a guess that misses a length by more is another shape. */
const WORTH_FITTING_MM = 400

/** Another room is found early or never, and a hall of dozens of corners must not hold up a key press. */
const MOST_GUESSES = 100
const MOST_FITS = 8
const MOST_STEPS = 20

interface Guess {
  spots: XY[]
  /** Corners that no two distances reach. */
  unplaced: SketchPoint[]
}

export function turnsAsDrawn(
  points: readonly SketchPoint[],
  spots: readonly XY[],
  clearSine?: number,
): boolean {
  const drawn = turnSigns(points, clearSine)
  return turnSigns(spots, clearSine).every(
    (turn, index) => !turn || !drawn[index] || turn === drawn[index],
  )
}

/**
 * Puts one corner after another on its other side, until the room meets all numbers, turns as drawn and is not the
 * known one.
 */
export function findOtherRoom(
  points: readonly SketchPoint[],
  record: ContourMeasurement,
  known?: readonly XY[],
): Guess | null {
  const constraints = collectFitConstraints(points, record)
  const unknowns = arrangeUnknowns(points.length, constraints)
  const isKnown = (spots: readonly XY[]) => known !== undefined && isSameRoom(spots, known)
  const fitted: XY[][] = []
  for (const { spots, unplaced } of guessRooms(points, record)) {
    if (!isNear(spots, constraints) || isKnown(spots)) continue
    if (fitted.some((other) => isSameRoom(spots, other))) continue
    if (fitted.push(spots) > MOST_FITS) return null
    const fit = settle(spots, constraints, unknowns, stopAfter(MOST_STEPS))
    const isRoom =
      fitWithinLimits(fit, constraints) &&
      turnsAsDrawn(points, fit.points, CLEAR_BEND_SINE) &&
      !findContourFault(toSolvedPoints(points, fit.points))
    if (isRoom && !isKnown(fit.points)) return { spots: fit.points, unplaced }
  }
  return null
}

/** Begins at each run of walls in turn, since the first wall decides from which corners the others are placed. */
function* guessRooms(points: readonly SketchPoint[], record: ContourMeasurement): Generator<Guess> {
  let count = 0
  for (const [first, { id }] of points.entries()) {
    if (first > 0 && isRightAngleConfirmed(record, id)) continue
    const walk = startingAt(points, first)
    const constraints = collectFitConstraints(walk, record)
    // The first wall's end can't be misdrawn, since it holds the others: that guess is the room as drawn.
    for (let misdrawn = 1; misdrawn < walk.length; misdrawn++) {
      if (++count > MOST_GUESSES) return
      const start = placeCorners(walk, record, constraints, misdrawn)
      if ('status' in start) break
      const { placed, likely } = start
      yield {
        spots: startingAt(likely, points.length - first),
        unplaced: walk.filter((_, index) => !placed.has(index)),
      }
    }
  }
}

function isNear(spots: readonly XY[], constraints: readonly FitConstraint[]): boolean {
  const residuals = fitResiduals(flatCoordinates(spots), constraints)
  return constraints.every(
    ({ kind }, index) =>
      kind === 'angle' || Math.abs(residuals[index] as number) < WORTH_FITTING_MM,
  )
}

function stopAfter(steps: number): GiveUp {
  let stepsLeft = steps
  return () => --stepsLeft === 0
}

const isSameRoom = (room: readonly XY[], other: readonly XY[]) =>
  Math.max(...shiftsBetween(room, other)) < OTHER_ROOM_MM

/** How far each corner lies from where it is in the other room, once one is laid on the other. */
export function shiftsBetween(room: readonly XY[], other: readonly XY[]): number[] {
  const [from, to] = [centred(room), centred(other)]
  let [along, across] = [0, 0]
  for (const [index, { x, y }] of from.entries()) {
    const there = to[index] as XY
    along += x * there.x + y * there.y
    across += x * there.y - y * there.x
  }
  const turn = Math.atan2(across, along)
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
  return from.map(({ x, y }, index) =>
    distance({ x: x * cos - y * sin, y: x * sin + y * cos }, to[index] as XY),
  )
}

function centred(spots: readonly XY[]): XY[] {
  const x = spots.reduce((sum, spot) => sum + spot.x, 0) / spots.length
  const y = spots.reduce((sum, spot) => sum + spot.y, 0) / spots.length
  return spots.map((spot) => ({ x: spot.x - x, y: spot.y - y }))
}
