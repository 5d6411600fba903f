// Plays a planned tour of a room. It moves only by the time steps that it is given, so a pause never makes a jump.

import type { Point3 } from '../catalog-model/types.ts'
import { clamp } from '../numbers.ts'
import { dist } from '../room-spec/polygons.ts'
import { AT_CENTRE, distance, mix, type RoomTourPlan } from './plan.ts'

/** Seconds. */
const DURATION = 28
/**
 * Of the usual 28 s, 3 are spent standing and the last 6 on the panorama, which leaves 19 for the
 * walk. A duration must exceed 9 s to leave any.
 */
const STANDING_FIRST = 3
const PANORAMA = 6
const LONGEST_STEP = 0.1
/** Radians a second. */
const TURN_SPEED = 0.65
const PANORAMA_TURN = 0.65 * Math.PI
const LEAST_PITCH = 0.18
/** A shorter tour turns once round instead of walking. */
const ON_THE_SPOT = 0.15

export interface TourSnapshot {
  state: 'playing' | 'paused' | 'stopped' | 'finished'
  /** Seconds. */
  elapsed: number
  duration: number
  /** From 0 to 1. */
  progress: number
  position: Point3
  /** Radians about the vertical; 0 looks towards −z. */
  yaw: number
  /** Radians; positive looks up. */
  pitch: number
}

export interface RoomTour {
  advance(seconds: number): TourSnapshot
  snapshot(): TourSnapshot
  pause(): void
  resume(): void
  stop(): void
}

/**
 * The tour plays from the start, and only `advance` moves it. A pause can be resumed; a stopped or
 * finished tour cannot.
 */
export function createRoomTour(
  plan: RoomTourPlan,
  { yaw: firstYaw = 0, pitch: firstPitch = 0, duration = DURATION } = {},
): RoomTour {
  let state: TourSnapshot['state'] = 'playing'
  let elapsed = 0
  let position = positionAfter(plan, 0)
  let yaw = firstYaw
  let pitch = firstPitch

  const snapshot = (): TourSnapshot => {
    const progress = elapsed / duration
    // The position is copied, so a caller that changes its snapshot does not move the tour.
    return { state, elapsed, duration, progress, position: { ...position }, yaw, pitch }
  }

  function wantedYaw(): number {
    if (plan.length < ON_THE_SPOT) return firstYaw + ease(elapsed / duration) * 2 * Math.PI
    const centre = plan.centreFrom?.(position) ?? plan.centre
    // Zero until 6 s before the end, then growing evenly: at 25 of 28 s it is half of the 117°
    // turn.
    const panorama = Math.max(0, (elapsed - duration + PANORAMA) / PANORAMA) * PANORAMA_TURN
    // Taken from the centre to the camera, because yaw 0 looks towards −z.
    const toCentre = Math.atan2(position.x - centre.x, position.z - centre.z)
    return (dist(position, centre) > AT_CENTRE ? toCentre : yaw) + panorama
  }

  function wantedPitch(): number {
    // Rises from 0.18 to 0.53 at half time and sinks back by the end.
    const toCeiling = LEAST_PITCH + 0.35 * Math.sin((Math.PI * elapsed) / duration) ** 2
    if (elapsed >= STANDING_FIRST) return toCeiling
    return firstPitch + (toCeiling - firstPitch) * ease(elapsed / STANDING_FIRST)
  }

  function advance(seconds: number): TourSnapshot {
    if (state !== 'playing') return snapshot()
    const passed = Number.isFinite(seconds) ? clamp(seconds, 0, LONGEST_STEP) : 0
    elapsed = Math.min(duration, elapsed + passed)
    const walking = duration - STANDING_FIRST - PANORAMA
    // Must come before the yaw, which is worked out from the new position. At 12.5 of 28 s half
    // the route is covered.
    position = positionAfter(plan, clamp((elapsed - STANDING_FIRST) / walking, 0, 1) * plan.length)
    const turn = wantedYaw() - yaw
    // The yaw is never wrapped, so a difference of 350° is brought to −10° here, or the camera
    // would turn the long way round.
    const shortest = Math.atan2(Math.sin(turn), Math.cos(turn))
    yaw += clamp(shortest, -TURN_SPEED * passed, TURN_SPEED * passed)
    pitch = wantedPitch()
    if (elapsed >= duration) state = 'finished'
    return snapshot()
  }

  return {
    advance,
    snapshot,
    pause() {
      if (state === 'playing') state = 'paused'
    },
    resume() {
      if (state === 'paused') state = 'playing'
    },
    stop() {
      state = 'stopped'
    },
  }
}

/** Slow at every turn of the route. */
function positionAfter({ points }: RoomTourPlan, travelled: number): Point3 {
  let rest = travelled
  let from = points[0] as Point3
  for (const [index, to] of points.entries()) {
    const leg = distance(from, to)
    const isLast = index === points.length - 1
    // With legs of 2 and 3 m, 3 m travelled leaves 1 m for the second: a third of it, eased to
    // about 0.26. The last leg also takes any excess from rounding.
    if (leg > 0 && (rest <= leg || isLast)) return mix(from, to, ease(Math.min(1, rest / leg)))
    rest -= leg
    from = to
  }
  // Reached when the route has no leg to walk, as with a single point.
  return { ...from }
}

/**
 * Maps 0 to 0 and 1 to 1 with no speed at either end; shares must lie between them.
 */
const ease = (share: number) => share * share * (3 - 2 * share)
