// What the client's pictures must have in them: the ceiling with its lamps. The usual places and lenses show
// both in an ordinary room; a bathroom, a corridor or a hall asks for more.

import { MAX_FOV, projector, viewOf } from '../../../core/camera-solve/projection.ts'
import type { PlanPoint } from '../../../core/room-spec/types.ts'
import { ceilingAt, contourBounds, type ProjectRoom } from '../../../core/three-d-project/index.ts'
import type { PhotoCamera } from '../../../core/three-d-project/types.ts'
import { clearSight, middleInside } from './standing.ts'

interface ClientPicture {
  room: ProjectRoom
  /** Places of lamps and lines of light; without any, light runs along the walls. */
  lamps: readonly PlanPoint[]
  /** Width by height. */
  aspect: number
}

/** So many lamps in the picture are enough: one may be right above the visitor, two show how they hang. */
const ENOUGH = 2
/** Lamps stay within this share of the way from the picture's middle to its edge, so that their glow is in it, too. */
const INSIDE = 0.9

/** From the floor of the room, at the height of the eyes. */
export function generalClientView(picture: ClientPicture, height: number): PhotoCamera {
  const { contour } = picture.room
  const { minX, maxX, minZ, maxZ } = contourBounds(contour)
  const middle = middleInside(picture.room)
  const fromWall = Math.max(0.18, 0.04 * Math.max(maxX - minX, maxZ - minZ))
  const eye = Math.min(0.64 * height, height - 0.25)
  const lookFrom = (stand: PlanPoint, level: number): PhotoCamera => {
    const { from, to } = clearSight({ from: stand, to: middle }, picture.room)
    return { fov: 54, position: [from.x, eye, from.z], target: [to.x, level, to.z] }
  }
  const front = { x: middle.x, z: maxZ - fromWall }
  const usual = lookFrom(front, 0.56 * height)
  if (lensFor(usual, picture, ENOUGH) <= usual.fov) return usual
  // Looks along the room, and not down at its floor.
  const isWide = maxX - minX > maxZ - minZ
  return withLamps(
    lookFrom(isWide ? { x: maxX - fromWall, z: middle.z } : front, eye),
    picture,
    ENOUGH,
  )
}

/**
 * The orbit tilts a camera that looks nearly straight up by so much: nobody could tell its right from its left.
 */
export const STEEPEST_RAD = 0.03 * Math.PI

/** The same view through a lens that is as wide as it must be. */
export const withLamps = (
  camera: PhotoCamera,
  picture: ClientPicture,
  count = Number.POSITIVE_INFINITY,
): PhotoCamera => ({
  ...camera,
  fov: Math.min(MAX_FOV, Math.max(camera.fov, lensFor(camera, picture, count))),
})

/** All lamps: where no lens is wide enough for them, from below the floor, which hides nothing from there. */
export function farEnoughBelow(camera: PhotoCamera, picture: ClientPicture): PhotoCamera {
  const widest = withLamps(camera, picture)
  const { position, target, fov } = widest
  const farther = tanOfHalf(lensFor(widest, picture, Number.POSITIVE_INFINITY)) / tanOfHalf(fov)
  if (farther <= 1) return widest
  const [x, y, z] = position
  return { ...widest, position: [x, target[1] - farther * (target[1] - y), z] }
}

const tanOfHalf = (degrees: number) => Math.tan((degrees * Math.PI) / 360)

/** Degrees that show so many lamps. */
function lensFor(camera: PhotoCamera, { room, lamps, aspect }: ClientPicture, count: number) {
  const project = projector(viewOf(tilted(camera), aspect))
  const reaches = (lamps.length > 0 ? lamps : room.contour)
    .map(({ x, z }) => {
      const shown = project({ x, y: ceilingAt(room, { x, z }), z })
      return shown.visible
        ? Math.max(Math.abs(shown.x), Math.abs(shown.y))
        : Number.POSITIVE_INFINITY
    })
    .sort((one, other) => one - other)
  const reach = reaches[Math.min(count, reaches.length) - 1] ?? 0
  return (Math.atan((tanOfHalf(camera.fov) * reach) / INSIDE) * 360) / Math.PI
}

/** Moves the camera as the orbit will: it never looks straight up. */
export function tilted({ position, target, ...lens }: PhotoCamera): PhotoCamera {
  const [x, y, z] = position
  const aside = Math.hypot(x - target[0], z - target[2])
  const least = (target[1] - y) * Math.tan(STEEPEST_RAD)
  if (aside <= 0 || aside >= least) return { ...lens, position, target }
  const share = least / aside
  const along = (from: number, to: number) => to + (from - to) * share
  return { ...lens, target, position: [along(x, target[0]), y, along(z, target[2])] }
}
