// A design in its room as it was measured anew, before anybody looks whether it fits there.

import { toHundredth, toMillimetre } from '../../numbers.ts'
import type { PlanPoint } from '../../room-spec/types.ts'
import { type ProjectRoom, wallsOfSides } from '../rules.ts'
import type { CurtainNiche, PhotoCamera, ProjectDesign, Vector3 } from '../types.ts'
import { renumberedClicks } from './photos.ts'
import { besideWalls } from './places.ts'
import { type Remeasured, remeasured } from './room.ts'
import { NO_TURN, type Turn, turnedAngle, turnedPlace } from './turn.ts'

type Lights = Pick<ProjectDesign, 'lightLines' | 'fixturePositions'>
type Placed = Lights & Pick<ProjectDesign, 'obstacles' | 'curtainNiche' | 'photoAlignments'>

/**
 * Takes the design as it was in the former room. What was carried over already would be moved a second time. All lists
 * keep their order.
 */
export function carriedOver(before: Readonly<Placed> & ProjectRoom, after: ProjectRoom): Placed {
  const room = remeasured(before, after)
  const { curtainNiche, photoAlignments } = before
  return {
    obstacles: besideWalls(before, after, room),
    ...turnedLights(before, room.turn),
    curtainNiche: curtainNiche && nicheNow(curtainNiche, room, after),
    photoAlignments: photoAlignments.map((photo) => ({
      ...photo,
      camera: turnedCamera(photo.camera, room.turn),
      ...(photo.referencePoints && {
        referencePoints: renumberedClicks(photo.referencePoints, before, after),
      }),
    })),
  }
}

// ---- With the room ----

function turnedLights({ lightLines, fixturePositions }: Lights, turn: Turn): Lights {
  if (turn === NO_TURN) return { lightLines, fixturePositions }
  return {
    lightLines: lightLines.map((line) => ({
      ...line,
      ...roundedPlace(line, turn, toMillimetre),
      angle: turnedAngle(line.angle, turn),
    })),
    fixturePositions: fixturePositions.map((lamp) => roundedPlace(lamp, turn, toHundredth)),
  }
}

function turnedCamera(camera: PhotoCamera, turn: Turn): PhotoCamera {
  if (turn === NO_TURN) return camera
  const turnedPoint = ([x, y, z]: Vector3): Vector3 => {
    const place = roundedPlace({ x, z }, turn, toMillimetre)
    return [place.x, y, place.z]
  }
  return {
    ...camera,
    position: turnedPoint(camera.position),
    target: turnedPoint(camera.target),
  }
}

function roundedPlace(place: PlanPoint, turn: Turn, round: (metres: number) => number): PlanPoint {
  const { x, z } = turnedPlace(place, turn)
  return { x: round(x), z: round(z) }
}

// ---- With its wall ----

/** A niche names its side of the contour by number; the wall may have got another one. Null: it is gone. */
function nicheNow(
  niche: CurtainNiche,
  { sides }: Remeasured,
  { roomSpec }: ProjectRoom,
): CurtainNiche | null {
  if (!roomSpec) return niche
  const names = wallsOfSides(roomSpec)
  const wall = sides[niche.wallIndex]
  const name = [wall, ...(wall?.now ?? [])].find((one) => one && names.includes(one.id))?.id
  if (name === undefined) return null
  return names[niche.wallIndex] === name ? niche : { ...niche, wallIndex: names.indexOf(name) }
}
