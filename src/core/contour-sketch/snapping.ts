// Right angles under a finger: where a tapped point goes when the side must turn by 90°.

import type { SketchPoint } from './types.ts'

export type Position = Pick<SketchPoint, 'x' | 'y'>
export interface SnappedPosition {
  point: Position
  snapped: boolean
}

/** Sides shorter than this have no direction. */
export const NO_LENGTH = 1e-9
export const DEFAULT_SNAP_DEGREES = 6
export const FORCE_SNAP_DEGREES = 45

export function snapPerpendicular(
  prevPrev: Position | undefined,
  prev: Position | undefined,
  candidate: Position,
): SnappedPosition {
  if (!prevPrev || !prev) return { point: candidate, snapped: false }
  const previousLength = distance(prevPrev, prev)
  const length = distance(prev, candidate)
  if (previousLength < NO_LENGTH || length < NO_LENGTH) return { point: candidate, snapped: false }
  const normalX = -(prev.y - prevPrev.y) / previousLength
  const normalY = (prev.x - prevPrev.x) / previousLength
  const towardFinger = (candidate.x - prev.x) * normalX + (candidate.y - prev.y) * normalY
  const reach = towardFinger >= 0 ? length : -length
  return { point: { x: prev.x + normalX * reach, y: prev.y + normalY * reach }, snapped: true }
}

/** Turns are measured from the previous side, so a room may stand at any angle on the screen. */
export function snapRightAngle(
  prevPrev: Position | undefined,
  prev: Position | undefined,
  candidate: Position,
  thresholdDeg = DEFAULT_SNAP_DEGREES,
): SnappedPosition {
  if (!prevPrev || !prev) return { point: candidate, snapped: false }
  const length = distance(prev, candidate)
  if (distance(prevPrev, prev) < NO_LENGTH || length < NO_LENGTH)
    return { point: candidate, snapped: false }
  const previousDeg = directionDeg(prevPrev, prev)
  const turnDeg = normaliseTurnDeg(directionDeg(prev, candidate) - previousDeg)
  const rightDeg = Math.round(turnDeg / 90) * 90
  if (Math.abs(turnDeg - rightDeg) > thresholdDeg) return { point: candidate, snapped: false }
  return { point: pointToward(prev, previousDeg + rightDeg, length), snapped: true }
}

export function distance(a: Position, b: Position): number {
  return Math.hypot(b.x - a.x, b.y - a.y)
}

export function directionDeg(from: Position, to: Position): number {
  return (Math.atan2(to.y - from.y, to.x - from.x) * 180) / Math.PI
}

export function pointToward(from: Position, angleDeg: number, length: number): Position {
  const angleRad = (angleDeg * Math.PI) / 180
  return { x: from.x + Math.cos(angleRad) * length, y: from.y + Math.sin(angleRad) * length }
}

/** Into (−180, 180]; a reversal reads 180 whichever way its last binary digit falls. */
export function normaliseTurnDeg(differenceDeg: number): number {
  const turnDeg = differenceDeg > 180 ? differenceDeg - 360 : differenceDeg
  if (turnDeg > -180 + 1e-9) return turnDeg
  return Math.min(180, turnDeg + 360)
}
