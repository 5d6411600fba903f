// A design in its room as it was measured anew, before anybody looks whether it fits there.

import { toHundredth, toMillimetre } from '../numbers.ts'
import type { PlanPoint } from '../room-spec/types.ts'
import { besideWalls } from './remeasured-places.ts'
import { NO_TURN, remeasured, turnedPlace } from './remeasured-room.ts'
import type { ProjectRoom } from './rules.ts'
import type { ProjectDesign, Vector3 } from './types.ts'
import { normaliseDegrees } from './values.ts'

type Placed = Pick<
  ProjectDesign,
  'obstacles' | 'lightLines' | 'fixturePositions' | 'photoAlignments'
>

/** The things of `before` as they stood in the former room, in their order: what has gone along already goes twice. */
export function carriedOver(before: Readonly<Placed> & ProjectRoom, after: ProjectRoom): Placed {
  const { lightLines, fixturePositions, photoAlignments } = before
  const room = remeasured(before, after)
  const obstacles = besideWalls(before, after, room)
  const { turn } = room
  if (turn === NO_TURN) return { obstacles, lightLines, fixturePositions, photoAlignments }
  const turned = (place: PlanPoint, round = toMillimetre) => {
    const { x, z } = turnedPlace(place, turn)
    return { x: round(x), z: round(z) }
  }
  const turnedVector = ([x, y, z]: Vector3): Vector3 => {
    const place = turned({ x, z })
    return [place.x, y, place.z]
  }
  const angle = (degrees: number) => normaliseDegrees(degrees + turn.degrees)
  return {
    obstacles,
    lightLines: lightLines.map((line) => ({
      ...line,
      ...turned(line),
      angle: angle(line.angle),
    })),
    fixturePositions: fixturePositions.map((lamp) => turned(lamp, toHundredth)),
    photoAlignments: photoAlignments.map(({ camera, ...photo }) => {
      const [position, target] = [turnedVector(camera.position), turnedVector(camera.target)]
      return { ...photo, camera: { ...camera, position, target } }
    }),
  }
}
